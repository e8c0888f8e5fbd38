/*
 * Fires synthetic `beforeinput` events at an input and checks the resulting toast; importing
 * `./paste-limit` registers the window listener that reacts.
 */
import { expect, test } from 'vitest'
import './paste-limit'
import { hideToast, overlays } from './overlays'

// The limit is 5, so the first row exceeds it by 3 - 0 + 5 - 5 = 3, the second by 3 - 3 + 5 - 5 =
// 0.
test.each([
  ['shows how much of a pasted text is cut off', 'abc', 3, 'defgh', '最多5个字，末尾3个字放不下'],
  ['shows nothing if the pasted text replaces a selected one of the same size', 'abc', 0, 'defgh', undefined],
  ['shows nothing for a single letter', 'abcde', 5, 'f', undefined],
])('%s', (_, value, selectedFrom, data, toastText) => {
  // Toast state is shared, so one left by an earlier row would break rows expecting undefined.
  hideToast()
  const field = document.body.appendChild(document.createElement('input'))
  // `value` must precede the selection, whose offsets are clamped to the current text length.
  Object.assign(field, { maxLength: 5, value, selectionStart: selectedFrom, selectionEnd: value.length })
  field.dispatchEvent(new InputEvent('beforeinput', { data, bubbles: true }))
  expect(overlays.toast?.title).toBe(toastText)
  field.remove()
})
