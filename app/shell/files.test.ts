import { afterEach, expect, test } from 'vitest'
import { isThere, keepFile, noteSent, pathFor, releaseFile } from './files'
import { simulatedPhone } from './simulated-phone'

afterEach(() => (simulatedPhone.savesFiles = null))

/** Whether the browser asks before the page goes. */
const asks = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))

test('nobody loses a chosen file unasked where it cannot be put away', async () => {
  simulatedPhone.savesFiles = false
  const [sent, unwanted] = await Promise.all([new Blob(['a']), new Blob(['b'])].map((file) => keepFile(pathFor(file))))
  expect(asks()).toBe(true)
  noteSent(sent)
  expect(asks()).toBe(true)
  releaseFile(unwanted)
  expect(asks()).toBe(false)
  expect([await isThere(sent), await isThere(unwanted)]).toEqual([true, false])
})
