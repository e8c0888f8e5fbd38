type Field = HTMLInputElement | HTMLTextAreaElement

/** Like a user: a chat may overlook what a script simply puts into its field. */
function type(field: Field, text: string) {
  Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!.set!.call(field, text)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

/**
 * Words that were typed into the chat and not sent outlive this page, which has no storage: the app around it keeps them,
 * and hands them back at the next visit.
 */
export function followDraft(): void {
  const app = window.parent
  if (app === window) return
  /** Of an earlier visit, until the chat has a place for it. */
  let kept = ''
  /** What the app knows. */
  let told = ''

  function look() {
    const field = document.querySelector<Field>('#chat :is(textarea, input:not([type=file]))')
    if (!field) return
    const text = kept
    kept = ''
    if (text && !field.value) type(field, text)
    if (field.value === told) return
    told = field.value
    app.postMessage({ draft: told }, '*')
  }
  addEventListener('message', ({ source, data }) => {
    if (source === app) kept = Object(data).draft ?? ''
  })
  for (const event of ['input', 'submit']) addEventListener(event, look)
  // The chat comes when it likes, and empties its field without a word.
  setInterval(look, 300)
}
