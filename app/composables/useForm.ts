import { computed, nextTick, reactive, ref } from 'vue'
import { oneAtATime } from '../services/one-at-a-time'
import { openDraft } from './drafts'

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
 * A form's values, what is wrong with them, and its one way out: `<form novalidate @submit.prevent="submit">`.
 * `FormField` shows the error at its field, `SubmitButton` that the form is on its way.
 */
export function useForm<Values extends object>({
  start,
  rules = {},
  send,
  done,
  draft: draftName,
  isBegun = () => true,
}: FormNeeds<Values>) {
  const draft = draftName ? openDraft(draftName, start, isBegun) : null
  const values = draft?.values ?? (reactive(start) as Values)
  /** Nobody is told of an error before they have tried. */
  const wasTried = ref(false)

  const errors = computed(() => {
    const found: { [Name in keyof Values]?: string } = {}
    if (wasTried.value) for (const name in values) found[name] = rules[name]?.(values[name], values)
    return found
  })

  /** What was typed is no longer wanted. */
  const discard = (): void => draft?.discard()

  const { run: sendOnce, isRunning: isBusy } = oneAtATime(async () => {
    const endSending = draft?.beginSending()
    const isSent = await send(values).finally(endSending)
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
