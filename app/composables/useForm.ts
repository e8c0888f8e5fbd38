import { computed, nextTick, reactive, ref } from 'vue'
import { oneAtATime } from '../services/one-at-a-time'
import { openDraft } from './drafts'

interface FormOptions<Values extends object> {
  /** Values of the empty form, or of the record that is edited. */
  initialValues: Values
  /** Functions that check a value. They return an error message, or "" for a valid value. */
  rules?: { [Name in keyof Values]?: (value: Values[Name], values: Values) => string }
  /** Sends the form. Resolves to true if the backend has saved it. */
  send: (values: Values) => Promise<boolean>
  /** Called after the form was sent, usually closes the page. The form can't be sent again until this is finished. */
  onSent?: () => unknown
  /**
   * Name under which unsent values are stored on the phone. They survive leaving the page, a reload and an expired
   * session. Don't use it for codes and passwords.
   */
  draftName?: string
  /** Whether the values are worth storing. Without this function, every change is stored. */
  hasContent?: (values: Values) => boolean
}

/**
 * Validates and sends a form: `<form novalidate @submit.prevent="submit">`. Use it with `FormField`, which shows the
 * error of a field, and `SubmitButton`, which shows that the form is being sent.
 */
export function useForm<Values extends object>({
  initialValues,
  rules = {},
  send,
  onSent,
  draftName,
  hasContent = () => true,
}: FormOptions<Values>) {
  const draft = draftName ? openDraft(draftName, initialValues, hasContent) : null
  const values = draft?.values ?? (reactive(initialValues) as Values)
  /** Errors are shown only after the first attempt to submit. */
  const wasSubmitted = ref(false)

  const errors = computed(() => {
    const messages: { [Name in keyof Values]?: string } = {}
    if (wasSubmitted.value) for (const name in values) messages[name] = rules[name]?.(values[name], values)
    return messages
  })

  /** Removes the stored draft. */
  const discardDraft = (): void => draft?.discardDraft()

  const { run: sendForm, isRunning: isBusy } = oneAtATime(async () => {
    const endSending = draft?.markDraftAsBeingSent()
    const isSent = await send(values).finally(endSending)
    if (!isSent) return
    discardDraft()
    await onSent?.()
  })
  /**
   * Removes the stored draft when the user leaves the page. While the form is being sent, the draft stays, because
   * sending may fail.
   */
  const discardDraftUnlessSending = (): void => void (isBusy.value || discardDraft())

  async function submit(event: Event): Promise<void> {
    if (isBusy.value) return
    wasSubmitted.value = true
    if (Object.values(errors.value).some(Boolean)) return showFirstError(event.target as HTMLElement)
    await sendForm()
  }

  return { values, errors, isBusy, submit, discardDraft, discardDraftUnlessSending }
}

/** Scrolls to the first field with an error and focuses it. */
export async function showFirstError(form: HTMLElement): Promise<void> {
  await nextTick()
  const field = form.querySelector('.form-field.wrong')
  field?.querySelector<HTMLElement>('input, textarea, button')?.focus({ preventScroll: true })
  field?.scrollIntoView({ block: 'center', behavior: 'smooth' })
}
