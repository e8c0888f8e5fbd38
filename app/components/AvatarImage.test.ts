import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { storage } from '../shell/storage'
import { mountComponent } from '../testing/mount'
import AvatarImage from './AvatarImage.vue'

const KEY = 'avatar_image_cache'
const DAY = 86_400_000
const network = 'https://pictures.test/cat.png'
const picture = (host: HTMLElement) => host.querySelector('img')!

test('keeps a record of network pictures for 90 days', async () => {
  const old = { data: 'x', timestamp: Date.now() - 91 * DAY }
  const young = { data: 'y', timestamp: Date.now() - 89 * DAY }
  storage.set(KEY, { old, young, broken: null })
  mountComponent(AvatarImage, { useCache: false })
  expect(storage.get(KEY)).toEqual({ young })

  await nextTick()
  // Two at once: neither may drop what the other notes.
  const hosts = [network, `${network}?2`, '/static/default.png'].map((src) => mountComponent(AvatarImage, { src }).host)
  for (const host of hosts) {
    picture(host).dispatchEvent(new Event('load'))
    await nextTick()
  }
  expect(storage.get(KEY)).toEqual({
    young,
    [network]: { data: network, timestamp: expect.any(Number) },
    [`${network}?2`]: { data: `${network}?2`, timestamp: expect.any(Number) },
  })
})

test('shows the fallback for a picture that fails, and says so once', async () => {
  const onError = vi.fn()
  const { host, props } = mountComponent(AvatarImage, { src: network, onError })
  picture(host).dispatchEvent(new Event('error'))
  await nextTick()
  expect(picture(host).getAttribute('src')).toBe('/static/user.png')
  picture(host).dispatchEvent(new Event('error'))
  picture(host).dispatchEvent(new Event('load'))
  expect(onError.mock.calls).toEqual([[{ src: network }]])
  expect(storage.get(KEY)).toBeUndefined()
  props.src = '/static/default.png'
  await nextTick()
  expect(picture(host).getAttribute('src')).toBe('/static/default.png')
})

test('a long press is no tap', async () => {
  vi.useFakeTimers()
  const told = vi.fn()
  const { host } = mountComponent(AvatarImage, { onClick: () => told('tap'), onLongpress: () => told('long') })
  const avatar = host.querySelector('button')!
  for (const time of [100, 400]) {
    avatar.dispatchEvent(new PointerEvent('pointerdown'))
    vi.advanceTimersByTime(time)
    avatar.dispatchEvent(new PointerEvent('pointerup'))
    avatar.click()
  }
  expect(told.mock.calls).toEqual([['tap'], ['long']])
  vi.useRealTimers()
})
