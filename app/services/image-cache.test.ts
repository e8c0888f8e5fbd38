import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { releaseFile, saveFile } from '../shell/files'
import { storage } from '../shell/storage'
import { stubBackend } from '../testing/backend'
import { cacheImage, getCachedImageUrl } from './image-cache'

// The real one needs the installed app's service worker.
vi.mock('../shell/files', () => ({
  canSaveFiles: () => true,
  saveFile: vi.fn(async () => '/saved-files/1'),
  releaseFile: vi.fn(),
}))

const picture = () => new Response('picture')
let now = Date.now()
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: (now += 3_600_000) }))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a picture is fetched once and then shown from the phone', async () => {
  const url = 'https://pictures.test/a.png'
  const calls = stubBackend({ 'GET /a.png': picture })
  expect(getCachedImageUrl(url)).toBe(url)
  expect(getCachedImageUrl(url)).toBe(url)
  await vi.waitFor(() => expect(getCachedImageUrl(url)).toBe('/saved-files/1'))
  expect(calls).toHaveLength(1)
  expect(storage.get('IMAGE_LOCAL_CACHE_MAP')).toEqual({ [url]: '/saved-files/1' })
})

test.each([
  ['b.png', 'a refused download', () => new Response('', { status: 404 })],
  [
    'c.png',
    'a full phone',
    () => {
      vi.mocked(saveFile).mockRejectedValueOnce(new Error('full'))
      return picture()
    },
  ],
])('%s: after %s ten minutes pass before the next try', async (name, _, answer) => {
  const url = `https://pictures.test/${name}`
  const calls = stubBackend({ [`GET /${name}`]: answer })
  const gaveUp = new Promise<void>((resolve) =>
    vi.mocked(releaseFile).mockImplementationOnce(() => void setTimeout(resolve)),
  )
  cacheImage(url)
  await gaveUp
  for (const [wait, count] of [
    [599_999, 1],
    [1, 2],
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
  vi.mocked(saveFile).mockResolvedValueOnce('/saved-files/gone')
  cacheImage(url)
  await vi.waitFor(() => expect(getCachedImageUrl(url)).toBe('/saved-files/gone'))
  const image = document.createElement('img')
  image.onerror = vi.fn()
  document.body.append(image)
  image.src = '/saved-files/gone'
  image.dispatchEvent(new Event('error'))
  expect(image.src).toBe(url)
  expect(image.onerror).not.toHaveBeenCalled()
  expect(storage.get('IMAGE_LOCAL_CACHE_MAP')).not.toHaveProperty([url])
})
