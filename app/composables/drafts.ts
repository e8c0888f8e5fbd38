import { effectScope, reactive, watch } from 'vue'
import { buildDraftKey } from '../services/session'
import { filesIn, releaseFile } from '../shell/files'
import { storage } from '../shell/storage'

/** What is being filled in or sent, by the name under which the phone keeps it. */
const drafts = new Map<string, object>()
/** The names of those that the backend has not answered yet. */
const underWay = new Set<string>()

/**
 * Whoever opens a form again while it is being sent writes another one. So a form can have several drafts, called
 * "form", "form~", "form~~" and so on. Those that are kept come back first, in this order.
 */
function nameFor(form: string): string {
  const kept = storage.keys().filter((name) => name.replaceAll('~', '') === form && !underWay.has(name))
  if (kept.length) return kept.sort()[0]
  let unused = form
  while (underWay.has(unused)) unused += '~'
  return unused
}

/** Keeps up with the values until the draft ends, also when the page has been left. */
function keep<Values extends object>(name: string, values: Values, isBegun: (values: Values) => boolean): void {
  drafts.set(name, values)
  effectScope(true).run(() =>
    watch(values, () => {
      if (drafts.get(name) !== values) return
      if (isBegun(values)) storage.trySet(name, values)
      else storage.remove(name)
    }),
  )
}

/** What was last written into a form and is not sent yet, past a way back, a reload or an expired sign-in; else `start`. */
export function openDraft<Values extends object>(form: string, start: Values, isBegun: (values: Values) => boolean) {
  const name = nameFor(buildDraftKey(form))
  const kept = storage.get<Values>(name)
  // The same object as before: a photo that was chosen then may still be on its way into it.
  const known = drafts.get(name) as Values | undefined
  const values = known ?? (reactive({ ...start, ...kept }) as Values)
  if (!kept || !isBegun(values)) Object.assign(values, start)
  if (!known) keep(name, values, isBegun)

  return {
    values,
    /** From now on, until the returned function is called, whoever opens the form begins another. */
    beginSending() {
      underWay.add(name)
      return () => void underWay.delete(name)
    },
    /** It is sent, or no longer wanted. */
    discard() {
      if (drafts.get(name) === values) {
        drafts.delete(name)
        storage.remove(name)
      }
      filesIn(values).forEach(releaseFile)
    },
  }
}
