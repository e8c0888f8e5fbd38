import { showToast } from './overlays'

/** A field takes no more than its `maxlength`. Of a pasted text the browser leaves out the rest without a word. */
addEventListener(
  'beforeinput',
  ({ target, data, isComposing }) => {
    const { maxLength, value, selectionStart, selectionEnd } = target as HTMLInputElement
    const pasted = data?.trim().length ?? 0
    // Whoever types letter by letter sees where it ends. Other fields than these have no such limit.
    if (pasted < 2 || isComposing || !(maxLength > 0)) return
    const excess = value.length - (selectionEnd! - selectionStart!) + pasted - maxLength
    if (excess > 0) showToast({ title: `最多${maxLength}个字，末尾${excess}个字放不下`, duration: 3000 })
  },
  true,
)
