/*
 * Tests the avatar with simulated load and error events, so that no real picture has to arrive,
 * and reads its cache directly from the storage. The long-press test replaces the timers and
 * restores them at its end.
 */
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { storage } from '../shell/storage'
import { mountComponent } from '../testing/mount'
import AvatarImage from './AvatarImage.vue'

const KEY = 'avatar_image_cache'
const DAY = 86_400_000
const network = 'https://pictures.test/cat.png'
const findPicture = (host: HTMLElement) => host.querySelector('img')!

test('caches the addresses of network pictures for 90 days', async () => {
  const old = { data: 'x', timestamp: Date.now() - 91 * DAY }
  const recent = { data: 'y', timestamp: Date.now() - 89 * DAY }
  // An entry that is `null` has no timestamp. It counts as saved at time 0 and is removed together
  // with the one from 91 days ago, even with `useCache: false`.
  storage.set(KEY, { old, recent, broken: null })
  mountComponent(AvatarImage, { useCache: false })
  expect(storage.get(KEY)).toEqual({ recent })

  // The cache that was just read stays in memory until a microtask clears it. After this wait the
  // avatars below read the storage again.
  await nextTick()
  // Two avatars save their addresses at the same time. Neither may overwrite the entry of the other.
  const hosts = [network, `${network}?2`, '/static/default.png'].map((src) => mountComponent(AvatarImage, { src }).host)
  for (const host of hosts) {
    findPicture(host).dispatchEvent(new Event('load'))
    await nextTick()
  }
  expect(storage.get(KEY)).toEqual({
    recent,
    [network]: { data: network, timestamp: expect.any(Number) },
    [`${network}?2`]: { data: `${network}?2`, timestamp: expect.any(Number) },
  })
})

test('shows the fallback when a picture fails to load, and emits the error once', async () => {
  const onError = vi.fn()
  const { host, props } = mountComponent(AvatarImage, { src: network, onError })
  findPicture(host).dispatchEvent(new Event('error'))
  await nextTick()
  expect(findPicture(host).getAttribute('src')).toBe('/static/user.png')
  // The fallback is shown now. If it fails, too, no second error is emitted, and when it loads,
  // nothing is cached.
  findPicture(host).dispatchEvent(new Event('error'))
  findPicture(host).dispatchEvent(new Event('load'))
  expect(onError.mock.calls).toEqual([[{ src: network }]])
  expect(storage.get(KEY)).toBeUndefined()
  props.src = '/static/default.png'
  await nextTick()
  expect(findPicture(host).getAttribute('src')).toBe('/static/default.png')
})

test('emits no click after a long press', async () => {
  vi.useFakeTimers()
  const listener = vi.fn()
  const { host } = mountComponent(AvatarImage, { onClick: () => listener('tap'), onLongpress: () => listener('long') })
  const avatar = host.querySelector('button')!
  // A press of 100 ms is a tap. After 400 ms the long press has been emitted, so the click that
  // follows the release is dropped.
  for (const time of [100, 400]) {
    avatar.dispatchEvent(new PointerEvent('pointerdown'))
    vi.advanceTimersByTime(time)
    avatar.dispatchEvent(new PointerEvent('pointerup'))
    avatar.click()
  }
  expect(listener.mock.calls).toEqual([['tap'], ['long']])
  vi.useRealTimers()
})
