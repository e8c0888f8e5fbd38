import { computed, nextTick, reactive, ref, watch } from 'vue'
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
}

/**
 * A form's values, what is wrong with them, and its one way out: `<form novalidate @submit.prevent="submit">`.
 * `FormField` shows the error at its field, `SubmitButton` that the form is on its way.
 */
export function useForm<Values extends object>({ start, rules = {}, send, draft }: FormNeeds<Values>) {
  const values = reactive(start) as Values
  const isBusy = ref(false)
  /** Nobody is told of an error before they have tried. */
  const wasTried = ref(false)

  const errors = computed(() => {
    const found: { [Name in keyof Values]?: string } = {}
    if (wasTried.value) for (const name in values) found[name] = rules[name]?.(values[name], values)
    return found
  })

  // The next user of this phone does not find it.
  const key = draft && `form_draft_${storage.get('user_id') ?? ''}_${draft}`
  if (key) Object.assign(values, storage.get(key))
  const stopKeeping = key ? watch(values, () => storage.trySet(key, values)) : () => {}
  /** What was typed is sent, or no longer wanted. */
  function discard(): void {
    stopKeeping()
    if (key) storage.remove(key)
  }

  /** A tap while the form is on its way sends nothing. */
  async function submit(event: Event): Promise<void> {
    if (isBusy.value) return
    wasTried.value = true
    if (Object.values(errors.value).some(Boolean)) return showFirstError(event.target as HTMLElement)
    isBusy.value = true
    try {
      if (await send(values)) discard()
    } finally {
      isBusy.value = false
    }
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
