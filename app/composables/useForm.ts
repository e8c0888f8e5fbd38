import { computed, effectScope, nextTick, reactive, ref, watch } from 'vue'
import { oneAtATime } from '../services/one-at-a-time'
import { draftKey } from '../services/session'
import { filesIn, releaseFile } from '../shell/files'
import { storage } from '../shell/storage'

interface FormNeeds<Values extends object> {
  start: Values
  /** What is wrong with a value, in words; "" when nothing is. */
  rules?: { [Name in keyof Values]?: (value: Values[Name], values: Values) => string }
  /** Sends the form; true once the backend has agreed. */
  send: (values: Values) => Promise<boolean>
  /** What comes then, as a rule the end of the page. The form is busy until it is over, so nothing is sent twice. */
  done?: () => unknown
  /**
   * The name under which this phone keeps what the user has typed until it is sent, past a way back, a reload or an
   * expired sign-in. Not for codes and passwords.
   */
  draft?: string
  /** Whether there is anything in the form that would be a loss; without this every change counts. */
  isBegun?: (values: Values) => boolean
}

/**
 * What is being filled in, by the name under which the phone keeps it. A form that is opened again goes on with the same
 * values: a photo that was chosen before may still be on its way into them.
 */
const begun = new Map<string, object>()
/** The names of what the backend has not answered yet. */
const underWay = new Set<string>()

/**
 * Whoever opens a form again while it is being sent writes the next one, whose name has one more "~". What was kept
 * under any of these names comes back first, the oldest before the others.
 */
function nameOf(key: string): string {
  const kept = storage.keys().filter((name) => name.replaceAll('~', '') === key && !underWay.has(name))
  if (kept.length) return kept.sort()[0]
  while (underWay.has(key)) key += '~'
  return key
}

function takeDraft<Values extends object>(name: string, start: Values, isBegun: (values: Values) => boolean): Values {
  const kept = storage.get<Values>(name)
  const values = (begun.get(name) ?? reactive({ ...start, ...kept })) as Values
  if (!kept || !isBegun(values)) Object.assign(values, start)
  if (begun.has(name)) return values
  begun.set(name, values)
  // Also when the page has been left.
  effectScope(true).run(() =>
    watch(values, () => {
      if (begun.get(name) !== values) return
      if (isBegun(values)) storage.trySet(name, values)
      else storage.remove(name)
    }),
  )
  return values
}

/**
 * A form's values, what is wrong with them, and its one way out: `<form novalidate @submit.prevent="submit">`.
 * `FormField` shows the error at its field, `SubmitButton` that the form is on its way.
 */
export function useForm<Values extends object>({
  start,
  rules = {},
  send,
  done,
  draft,
  isBegun = () => true,
}: FormNeeds<Values>) {
  const name = draft && nameOf(draftKey(draft))
  const values = name ? takeDraft(name, start, isBegun) : (reactive(start) as Values)
  /** Nobody is told of an error before they have tried. */
  const wasTried = ref(false)

  const errors = computed(() => {
    const found: { [Name in keyof Values]?: string } = {}
    if (wasTried.value) for (const name in values) found[name] = rules[name]?.(values[name], values)
    return found
  })

  /** What was typed is sent, or no longer wanted. */
  function discard(): void {
    if (!name) return
    if (begun.get(name) === values) {
      begun.delete(name)
      storage.remove(name)
    }
    filesIn(values).forEach(releaseFile)
  }

  const { run: sendOnce, isRunning: isBusy } = oneAtATime(async () => {
    if (name) underWay.add(name)
    const isSent = await send(values).finally(() => name && underWay.delete(name))
    if (!isSent) return
    discard()
    await done?.()
  })
  /** The same for whoever leaves the page: what is on its way stays until the backend has answered. */
  const giveUp = (): void => void (isBusy.value || discard())

  async function submit(event: Event): Promise<void> {
    if (isBusy.value) return
    wasTried.value = true
    if (Object.values(errors.value).some(Boolean)) return showFirstError(event.target as HTMLElement)
    await sendOnce()
  }

  return { values, errors, isBusy, submit, discard, giveUp }
}

/** Leads the user to the first field that says what is wrong with it. */
export async function showFirstError(form: HTMLElement): Promise<void> {
  await nextTick()
  const field = form.querySelector('.form-field.wrong')
  field?.querySelector<HTMLElement>('input, textarea, button')?.focus({ preventScroll: true })
  field?.scrollIntoView({ block: 'center', behavior: 'smooth' })
}
