type Field = HTMLInputElement | HTMLTextAreaElement

/** Enters a text in the way a user would. The chat may not notice a text that a script just assigns to `value`. */
function enterText(field: Field, text: string) {
  Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!.set!.call(field, text)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

/**
 * Saves the message that the user has typed but not sent. This page has no storage, so it sends the draft to the app
 * around it. The app returns the draft at the next visit.
 */
export function syncDraftWithApp(): void {
  const app = window.parent
  if (app === window) return
  /** Draft of an earlier visit. It is emptied when it has been entered into the chat. */
  let savedDraft = ''
  let lastSentDraft = ''

  function restoreAndSaveDraft() {
    const field = document.querySelector<Field>('#chat :is(textarea, input:not([type=file]))')
    if (!field) return
    const text = savedDraft
    savedDraft = ''
    if (text && !field.value) enterText(field, text)
    if (field.value === lastSentDraft) return
    lastSentDraft = field.value
    app.postMessage({ draft: lastSentDraft }, '*')
  }
  function receiveSavedDraft({ source, data }: MessageEvent) {
    if (source === app) savedDraft = Object(data).draft ?? ''
  }
  addEventListener('message', receiveSavedDraft)
  for (const event of ['input', 'submit']) addEventListener(event, restoreAndSaveDraft)
  // Checks the chat regularly, because it fires no event when it appears or when it empties its field.
  setInterval(restoreAndSaveDraft, 300)
}
