import { afterEach, expect, test, vi } from 'vitest'
import { keepFile, noteSent, pathFor, releaseFile, whereIs } from './files'
import { simulatedPhone } from './simulated-phone'

afterEach(() => {
  simulatedPhone.savesFiles = null
  vi.restoreAllMocks()
})

/** Whether the browser asks before the page goes. */
const asks = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))

test('nobody loses a chosen file unasked where it cannot be put away', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(IDBObjectStore.prototype, 'add').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError')
  })
  simulatedPhone.savesFiles = false
  const [sent, unwanted] = await Promise.all([new Blob(['a']), new Blob(['b'])].map((file) => keepFile(pathFor(file))))
  expect(asks()).toBe(true)
  noteSent(sent)
  expect(asks()).toBe(true)
  releaseFile(unwanted)
  expect(asks()).toBe(false)
  expect([await whereIs(sent), await whereIs(unwanted)]).toEqual([sent, ''])
})
