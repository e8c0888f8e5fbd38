import { expect, it, vi } from 'vitest'
import { storage } from './storage'
import { createResponseCache } from '../services/response-cache'
import { keepStorageOnDisk } from './storage-on-disk'

const restart = vi.fn()
/** Longer than a change waits. */
const written = () => new Promise((resolve) => setTimeout(resolve, 400))

it('brings back what was written last when the phone has lost it, and nothing that was removed', async () => {
  storage.set('sent', 'a')
  await keepStorageOnDisk(restart)
  await written()
  const onDisk = { ...localStorage }

  storage.set('typed', { text: '它第一次上沙发' })
  storage.remove('sent')
  createResponseCache('posts').set([1])
  await written()
  expect(restart).not.toHaveBeenCalled()

  // The app is killed, and its storage is as it was a minute ago.
  localStorage.clear()
  Object.assign(localStorage, onDisk)
  await keepStorageOnDisk(restart)
  expect(restart).toHaveBeenCalledOnce()
  expect([storage.get('typed'), storage.get('sent')]).toEqual([{ text: '它第一次上沙发' }, undefined])
  await keepStorageOnDisk(restart)
  expect(restart).toHaveBeenCalledOnce()
})
