import { expect, it, vi } from 'vitest'
import { storage } from './storage'
import { createResponseCache } from '../services/response-cache'
import { startStorageBackup } from './storage-backup'

const restart = vi.fn()
/** Waits until the latest changes are backed up. */
const waitForBackup = () => new Promise((resolve) => setTimeout(resolve, 400))

it('restores lost values after the app was stopped, but no removed ones', async () => {
  storage.set('sent', 'a')
  await startStorageBackup(restart)
  await waitForBackup()
  const oldValues = { ...localStorage }

  storage.set('typed', { text: '它第一次上沙发' })
  storage.remove('sent')
  createResponseCache('posts').setCachedData([1])
  await waitForBackup()
  expect(restart).not.toHaveBeenCalled()

  // The phone stops the app, so the storage has the values of a minute ago.
  localStorage.clear()
  Object.assign(localStorage, oldValues)
  await startStorageBackup(restart)
  expect(restart).toHaveBeenCalledOnce()
  expect([storage.get('typed'), storage.get('sent')]).toEqual([{ text: '它第一次上沙发' }, undefined])
  await startStorageBackup(restart)
  expect(restart).toHaveBeenCalledOnce()
})
