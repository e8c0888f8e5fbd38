import { expect, it, vi } from 'vitest'
import { storage } from '../shell/storage'
import { clearResponseCaches, createResponseCacheByKey, createResponseCache } from './response-cache'

it('keeps a copy for each of the last choices, and none for the next user', () => {
  let day = 1
  const copies = createResponseCacheByKey('readings', () => `day ${day}`, 2)
  for (day = 1; day <= 3; day++) copies.set(day * 10)
  const known = () => [1, 2, 3].map((one) => ((day = one), copies.get()))
  expect(known()).toEqual([undefined, 20, 30])
  clearResponseCaches()
  expect(known()).toEqual([undefined, undefined, undefined])
})

it('copies make room for what only the phone has, and not for each other', () => {
  const { setItem } = Storage.prototype
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, value) {
    if (this.length >= 2 && this.getItem(key) === null) throw new DOMException('', 'QuotaExceededError')
    setItem.call(this, key, value)
  })
  localStorage.clear()
  const [photos, posts] = [createResponseCache('photos'), createResponseCache('posts')]
  photos.set(1)
  storage.set('typed', 'a')
  posts.set(2)
  expect([photos.get(), posts.get()]).toEqual([1, undefined])
  storage.set('typed too', 'b')
  expect([photos.get(), storage.get('typed'), storage.get('typed too')]).toEqual([undefined, 'a', 'b'])
  expect(() => storage.set('no room', 'c')).toThrow()
  full.mockRestore()
})
