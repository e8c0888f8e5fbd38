/*
 * Checks that the browser's question before closing follows the files that would be lost. Both
 * ways of storing are made to fail, then each file leaves the unsaved set by a different route.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { saveChosenFile, markFileSent, createTempPath, removeLocalFile, findCurrentFilePath } from './files'
import { simulatedPhone } from './simulated-phone'

afterEach(() => {
  // Null lets `hasFileStorage()` decide again.
  simulatedPhone.savesFiles = null
  vi.restoreAllMocks()
})

/** Whether the browser asks the user before it closes the page. */
const asksBeforeLeaving = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))

test('asks before closing the app while a chosen file is neither stored, sent nor released', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(IDBObjectStore.prototype, 'add').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError')
  })
  simulatedPhone.savesFiles = false
  const [sent, unwanted] = await Promise.all(
    [new Blob(['a']), new Blob(['b'])].map((file) => saveChosenFile(createTempPath(file))),
  )
  expect(asksBeforeLeaving()).toBe(true)
  markFileSent(sent)
  expect(asksBeforeLeaving()).toBe(true)
  removeLocalFile(unwanted)
  expect(asksBeforeLeaving()).toBe(false)
  // Sending only ends the warning, so that file stays readable. The removed one is in neither
  // memory nor database, which gives an empty text.
  expect([await findCurrentFilePath(sent), await findCurrentFilePath(unwanted)]).toEqual([sent, ''])
})
