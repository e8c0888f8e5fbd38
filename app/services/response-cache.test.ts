import { expect, it, vi } from 'vitest'
import { storage } from '../shell/storage'
import { clearResponseCaches, createKeyedResponseCache, createResponseCache } from './response-cache'

it('keeps the values of the last keys until all caches are cleared', () => {
  let day = 1
  const cache = createKeyedResponseCache('readings', () => `day ${day}`, 2)
  for (day = 1; day <= 3; day++) cache.setCachedData(day * 10)
  const readAll = () => [1, 2, 3].map((number) => ((day = number), cache.getCachedData()))
  expect(readAll()).toEqual([undefined, 20, 30])
  clearResponseCaches()
  expect(readAll()).toEqual([undefined, undefined, undefined])
})

it('removes cached values if other data needs the space, but not for new cached values', () => {
  const { setItem } = Storage.prototype
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, value) {
    if (this.length >= 2 && this.getItem(key) === null) throw new DOMException('', 'QuotaExceededError')
    setItem.call(this, key, value)
  })
  localStorage.clear()
  const [photos, posts] = [createResponseCache('photos'), createResponseCache('posts')]
  photos.setCachedData(1)
  storage.set('typed', 'a')
  posts.setCachedData(2)
  expect([photos.getCachedData(), posts.getCachedData()]).toEqual([1, undefined])
  storage.set('typed too', 'b')
  expect([photos.getCachedData(), storage.get('typed'), storage.get('typed too')]).toEqual([undefined, 'a', 'b'])
  expect(() => storage.set('no room', 'c')).toThrow()
  full.mockRestore()
})
