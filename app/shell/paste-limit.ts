import { showToast } from './overlays'

/**
 * Shows a toast when a pasted text is too long for a field, because browsers cut it off at `maxlength` without a
 * message.
 */
function warnAboutTooLongPaste({ target, data, isComposing }: InputEvent): void {
  const { maxLength, value, selectionStart, selectionEnd } = target as HTMLInputElement
  const pasted = data?.trim().length ?? 0
  // Users who type single letters notice the limit themselves. Elements without `maxLength` have no limit.
  if (pasted < 2 || isComposing || !(maxLength > 0)) return
  const excess = value.length - (selectionEnd! - selectionStart!) + pasted - maxLength
  if (excess > 0) showToast({ title: `最多${maxLength}个字，末尾${excess}个字放不下`, duration: 3000 })
}
addEventListener('beforeinput', warnAboutTooLongPaste, true)
