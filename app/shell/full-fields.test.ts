/*
 * Sends `beforeinput` events to a field with room for 5 characters and compares the toast.
 */
import { expect, test } from 'vitest'
import './full-fields'
import { hideToast, overlays } from './overlays'

// First case: 3 - 0 selected + 5 pasted - 5 allowed = 3 too many. Second: 3 - 3 + 5 - 5 = 0.
test.each([
  ['the end of a pasted text has no room', 'abc', 3, 'defgh', '最多5个字，末尾3个字放不下'],
  ['it takes the place of what is selected', 'abc', 0, 'defgh', undefined],
  ['a single letter', 'abcde', 5, 'f', undefined],
])('%s', (_, value, selectedFrom, data, told) => {
  hideToast()
  const field = document.body.appendChild(document.createElement('input'))
  Object.assign(field, { maxLength: 5, value, selectionStart: selectedFrom, selectionEnd: value.length })
  field.dispatchEvent(new InputEvent('beforeinput', { data, bubbles: true }))
  expect(overlays.toast?.title).toBe(told)
  field.remove()
})
