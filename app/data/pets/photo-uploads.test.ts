import { afterEach, expect, test, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { savedFilesPath } from '../../shell/files'
import { overlays } from '../../shell/overlays'
import { storage } from '../../shell/storage'
import { stubBackend } from '../../testing/backend'
import { dailyLimitMessage, removeUploads, queuePhotos, restoreUploads, sendPhotos, uploads } from './photo-uploads'

afterEach(() => {
  removeUploads([...uploads])
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('sends a photo again after a server error, and marks a refused photo as failed', async () => {
  saveLoginData({ userId: 1, accessToken: 'token' })
  await restoreUploads()
  let isUnavailable = true
  const calls = stubBackend({
    'POST /app-api/infra/file/upload': () =>
      isUnavailable ? new Response('', { status: 503 }) : { code: 0, data: 'its address' },
    'POST /app-api/pet/photos/create': () =>
      calls.filter(({ path }) => path.endsWith('/photos/create')).length === 1
        ? { code: 0, data: 9 }
        : { code: 1004, msg: '空间不足' },
  })
  await queuePhotos(
    ['a', 'b'].map((name) => URL.createObjectURL(new Blob([name]))),
    3,
    7,
  )
  vi.useFakeTimers()
  expect(await sendPhotos()).toEqual({ done: 0, failed: 0 })
  expect(uploads.map(({ state }) => state)).toEqual(['waiting', 'waiting'])

  isUnavailable = false
  await vi.advanceTimersByTimeAsync(5000)
  vi.useRealTimers()
  await vi.waitFor(() => expect(uploads.map(({ state }) => state)).toEqual(['done', 'failed']))
  expect(uploads[0]).toMatchObject({ albumId: 7, photoId: 9, photoUrl: 'its address' })
})

test('when the daily limit is reached, waits for the next day and does not send the other photos', async () => {
  saveLoginData({ userId: 3, accessToken: 'token' })
  await restoreUploads()
  let isNextDay = false
  const calls = stubBackend({
    'POST /app-api/infra/file/upload': () =>
      isNextDay ? { code: 0, data: 'its address' } : { code: 429, msg: '今天到上限了' },
    'POST /app-api/pet/photos/create': { code: 0, data: 9 },
  })
  await queuePhotos(
    ['a', 'b', 'c'].map((name) => URL.createObjectURL(new Blob([name]))),
    3,
    7,
  )
  vi.useFakeTimers()
  await sendPhotos()
  window.dispatchEvent(new Event('online'))
  await vi.advanceTimersByTimeAsync(600_000)
  expect(dailyLimitMessage.value).toBe('今天到上限了')
  expect(uploads.map(({ state }) => state)).toEqual(['waiting', 'waiting', 'waiting'])
  expect(calls).toHaveLength(1)

  isNextDay = true
  await vi.advanceTimersByTimeAsync(3_600_000)
  vi.useRealTimers()
  await vi.waitFor(() => expect(uploads.map(({ state }) => state)).toEqual(['done', 'done', 'done']))
  expect(dailyLimitMessage.value).toBe('')
})

test('sends photos that an earlier version has stored, and silently removes those without a file', async () => {
  const path = URL.createObjectURL(new Blob(['a']))
  const storedUpload = { petId: 3, albumId: 7, photoUrl: 'gone since', state: 'failed' }
  storage.set('photo_uploads_2', [
    { ...storedUpload, path: `${savedFilesPath}arrived` },
    { ...storedUpload, path },
  ])
  stubBackend({
    'POST /app-api/infra/file/upload': { code: 0, data: 'its address' },
    'POST /app-api/pet/photos/create': ({ body }: { body: { photoUrl: string } }) =>
      body.photoUrl === 'its address' ? { code: 0, data: 9 } : { code: 404, msg: '照片已经不在了，请重新上传' },
  })
  saveLoginData({ userId: 2, accessToken: 'token' })
  await vi.waitFor(() => expect(uploads).toMatchObject([{ state: 'done', albumId: 7, photoId: 9 }]))
  expect(overlays.toast).toBe(null)
  removeUploads([...uploads])
  expect(storage.get('photo_uploads_2')).toEqual([])
})

test('if the app is closed before photos are saved, the next start shows how many are missing', async () => {
  storage.set('photo_uploads_4', [])
  stubBackend({})
  saveLoginData({ userId: 4, accessToken: 'token' })
  await restoreUploads()
  const paths = ['a', 'b'].map((name) => URL.createObjectURL(new Blob([name])))
  const queuing = queuePhotos(paths, 3, 7)
  const storedUploads = storage.get('photo_uploads_4')
  await queuing
  // The temporary URLs of the photos become invalid when the app is closed.
  removeUploads([...uploads])

  storage.set('photo_uploads_5', storedUploads)
  saveLoginData({ userId: 5, accessToken: 'token' })
  await vi.waitFor(() => expect(overlays.toast?.title).toContain('有2个文件没能留在手机上'))
  expect(uploads).toEqual([])
})
