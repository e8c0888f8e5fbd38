import { afterEach, expect, it, vi } from 'vitest'
import { savedFilesPath } from '../shell/files'
import { overlays } from '../shell/overlays'
import { stubBackend } from '../testing/backend'
import { getUploadedUrl, findCurrentPaths, uploadFileOnce } from './uploaded-files'

const HOUR = 3_600_000

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('uploads a file once, and again after 20 hours, because the backend may soon delete it', async () => {
  const path = `${savedFilesPath}cat`
  let count = 0
  const calls = stubBackend({
    [`GET ${path}`]: () => new Response('cat'),
    'POST /app-api/infra/file/upload': () => ({ code: 0, data: `https://files/${++count}` }),
  })
  expect(await Promise.all([uploadFileOnce(path), uploadFileOnce(path)])).toEqual([
    'https://files/1',
    'https://files/1',
  ])
  vi.useFakeTimers({ now: Date.now() + 19 * HOUR, toFake: ['Date'] })
  expect(await uploadFileOnce(path)).toBe('https://files/1')
  vi.setSystemTime(Date.now() + 4 * HOUR)
  expect(getUploadedUrl(path)).toBe('')
  expect(await uploadFileOnce(path)).toBe('https://files/2')
  expect(calls.filter(({ method }) => method === 'POST')).toHaveLength(2)
})

it('returns the uploaded address of a file that is no longer on the phone, and shows a toast for lost files', async () => {
  const file = URL.createObjectURL(new Blob(['cat']))
  stubBackend({ 'POST /app-api/infra/file/upload': { code: 0, data: 'https://files/cat' } })
  expect(await uploadFileOnce(file)).toBe('https://files/cat')
  URL.revokeObjectURL(file)
  const getCurrentPath = await findCurrentPaths([file, 'blob:lost', 'https://files/dog'])
  expect([file, 'blob:lost', 'https://files/dog'].map(getCurrentPath)).toEqual([
    'https://files/cat',
    '',
    'https://files/dog',
  ])
  expect(overlays.toast?.title).toContain('有1个文件')
})
