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

/** The address under which the phone keeps a picture, once it does. */
const savedCopy = (url: string) => vi.waitUntil(() => [getCachedImageUrl(url)].find((copy) => copy !== url))

test('a picture is fetched once and then shown from the phone', async () => {
  const url = 'https://pictures.test/a.png'
  const calls = stubBackend({ 'GET /a.png': picture })
  expect(getCachedImageUrl(url)).toBe(url)
  expect(getCachedImageUrl(url)).toBe(url)
  const copy = await savedCopy(url)
  expect(await (await caches.match(copy))!.text()).toBe('picture')
  expect(calls).toHaveLength(1)
  expect(storage.get('IMAGE_LOCAL_CACHE_MAP')).toEqual({ [url]: copy })
})

test.each([
  ['b.png', 'a refused download', () => new Response('', { status: 404 })],
  [
    'c.png',
    'a full phone',
    () => {
      vi.spyOn(caches, 'open').mockRejectedValue(new DOMException('full', 'QuotaExceededError'))
      return picture()
    },
  ],
])('%s: after %s ten minutes pass before the next try', async (name, _, answer) => {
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
  '%s is shown as it is',
  (value) => {
    const calls = stubBackend({})
    expect(getCachedImageUrl(value)).toBe(value)
    expect(calls).toHaveLength(0)
  },
)

test('a picture whose saved copy is gone shows its address', async () => {
  const url = `${location.origin}/gone.png`
  stubBackend({ 'GET /gone.png': picture })
  const copy = await savedCopy(url)
  const image = document.createElement('img')
  image.onerror = vi.fn()
  document.body.append(image)
  image.src = copy
  image.dispatchEvent(new Event('error'))
  expect(image.src).toBe(url)
  expect(image.onerror).not.toHaveBeenCalled()
  expect(storage.get('IMAGE_LOCAL_CACHE_MAP')).not.toHaveProperty([url])
})
