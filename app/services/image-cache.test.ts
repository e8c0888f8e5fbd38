import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { simulatedPhone } from '../shell/simulated-phone'
import { storage } from '../shell/storage'
import { stubBackend } from '../testing/backend'
import { cacheImage, getCachedImageUrl } from './image-cache'

const picture = () => new Response('picture')
let now = Date.now()
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: (now += 3_600_000) })
  simulatedPhone.savesFiles = true
})
afterEach(() => {
  simulatedPhone.savesFiles = null
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/** Waits until a picture has been saved on the phone, and returns the path of the copy. */
const waitForCopy = (url: string) => vi.waitUntil(() => [getCachedImageUrl(url)].find((copy) => copy !== url))

test('downloads a picture once, and then returns the saved copy', async () => {
  const url = 'https://pictures.test/a.png'
  const calls = stubBackend({ 'GET /a.png': picture })
  expect(getCachedImageUrl(url)).toBe(url)
  expect(getCachedImageUrl(url)).toBe(url)
  const copy = await waitForCopy(url)
  expect(await (await caches.match(copy))!.text()).toBe('picture')
  expect(calls).toHaveLength(1)
  expect(storage.get('IMAGE_LOCAL_CACHE_MAP')).toEqual({ [url]: copy })
})

test.each([
  ['b.png', 'a failed download', () => new Response('', { status: 404 })],
  [
    'c.png',
    'a full storage',
    () => {
      vi.spyOn(caches, 'open').mockRejectedValue(new DOMException('full', 'QuotaExceededError'))
      return picture()
    },
  ],
])('%s: downloads again ten minutes after %s', async (name, _, answer) => {
  const url = `https://pictures.test/${name}`
  const calls = stubBackend({ [`GET /${name}`]: answer })
  const warned = vi.spyOn(console, 'warn')
  cacheImage(url)
  await vi.waitFor(() => expect(warned).toHaveBeenCalled())
  for (const [wait, count] of [
    [590_000, 1],
    [10_000, 2],
  ]) {
    vi.setSystemTime(Date.now() + wait)
    cacheImage(url)
    expect(calls).toHaveLength(count)
  }
})

test.each([['/static/cat/2.png'], ['blob:x'], ['_doc/1.png'], [''], [null], [undefined]])(
  'returns %s unchanged',
  (value) => {
    const calls = stubBackend({})
    expect(getCachedImageUrl(value)).toBe(value)
    expect(calls).toHaveLength(0)
  },
)

test('loads a picture from its original address if the saved copy is gone', async () => {
  const url = `${location.origin}/gone.png`
  stubBackend({ 'GET /gone.png': picture })
  const copy = await waitForCopy(url)
  const image = document.createElement('img')
  image.onerror = vi.fn()
  document.body.append(image)
  image.src = copy
  image.dispatchEvent(new Event('error'))
  expect(image.src).toBe(url)
  expect(image.onerror).not.toHaveBeenCalled()
  expect(storage.get('IMAGE_LOCAL_CACHE_MAP')).not.toHaveProperty([url])
})
