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
  /**
   * The name under which this phone keeps what the user has typed until it is sent, past a way back, a reload or an
   * expired sign-in. Not for codes and passwords.
   */
  draft?: string
  /** Whether there is anything in the form that would be a loss; without this every change counts. */
  isBegun?: (values: Values) => boolean
}

/** By draft the values of the form that was opened last: one that was left before no longer writes. */
const newest = new Map<string, object>()

/**
 * A form's values, what is wrong with them, and its one way out: `<form novalidate @submit.prevent="submit">`.
 * `FormField` shows the error at its field, `SubmitButton` that the form is on its way.
 */
export function useForm<Values extends object>({
  start,
  rules = {},
  send,
  draft,
  isBegun = () => true,
}: FormNeeds<Values>) {
  const values = reactive(start) as Values
  /** Nobody is told of an error before they have tried. */
  const wasTried = ref(false)

  const errors = computed(() => {
    const found: { [Name in keyof Values]?: string } = {}
    if (wasTried.value) for (const name in values) found[name] = rules[name]?.(values[name], values)
    return found
  })

  const key = draft && draftKey(draft)
  const keeping = effectScope(true)
  function keepDraft(name: string) {
    const kept = { ...start, ...storage.get<Values>(name) }
    if (isBegun(kept)) Object.assign(values, kept)
    newest.set(name, values)
    watch(values, () => {
      if (newest.get(name) !== values) return
      if (isBegun(values)) storage.trySet(name, values)
      else storage.remove(name)
    })
  }
  // Also when the page has been left: a photo that was chosen there may still be on its way into the form.
  if (key) keeping.run(() => keepDraft(key))
  /** What was typed is sent, or no longer wanted. */
  function discard(): void {
    keeping.stop()
    if (!key) return
    storage.remove(key)
    filesIn(values).forEach(releaseFile)
  }

  const { run: sendOnce, isRunning: isBusy } = oneAtATime(async () => {
    if (await send(values)) discard()
  })
  async function submit(event: Event): Promise<void> {
    if (isBusy.value) return
    wasTried.value = true
    if (Object.values(errors.value).some(Boolean)) return showFirstError(event.target as HTMLElement)
    await sendOnce()
  }

  return { values, errors, isBusy, submit, discard }
}

/** Leads the user to the first field that says what is wrong with it. */
export async function showFirstError(form: HTMLElement): Promise<void> {
  await nextTick()
  const field = form.querySelector('.form-field.wrong')
  field?.querySelector<HTMLElement>('input, textarea, button')?.focus({ preventScroll: true })
  field?.scrollIntoView({ block: 'center', behavior: 'smooth' })
}
