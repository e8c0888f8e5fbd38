import { afterEach, expect, test, vi } from 'vitest'
import { stubBackend, type RecordedRequest } from '../testing/backend'
import { AUTH } from './endpoints/users'
import { saveLoginData } from './session'
import { uploadFile } from './upload'

afterEach(() => void vi.unstubAllGlobals())

test.each<[string, unknown, string, boolean]>([
  ['a success', { code: 0, data: 'https://pictures.test/1.png' }, 'https://pictures.test/1.png', true],
  ['an error reply', { code: 401, message: '请登录' }, '请登录', false],
  ['an HTML page', new Response('<html>'), '服务返回异常内容，请稍后重试', false],
  ['a timeout of the server', new Response('', { status: 504 }), '服务响应超时，请稍后重试', false],
])('uploads a file and handles %s', async (_, answer, text, works) => {
  const calls = stubBackend({ 'POST /app-api/infra/file/upload': answer })
  const filePath = URL.createObjectURL(new File(['cat'], 'cat.png'))
  const upload = uploadFile({ filePath, directory: 'pet/avatar' })
  if (works) expect(await upload).toBe(text)
  else await expect(upload).rejects.toThrow(text)
  const form = calls[0].body as FormData
  expect([calls[0].query.directory, form.get('directory')]).toEqual(['pet/avatar', 'pet/avatar'])
  expect(await (form.get('file') as File).text()).toBe('cat')
})

test('renews an expired token during an upload, and sends the file again', async () => {
  saveLoginData({ userId: 1, accessToken: 'old', refreshToken: 'photo' })
  stubBackend({
    [`POST ${AUTH.REFRESH_TOKEN}`]: { code: 0, data: { accessToken: 'new', refreshToken: 'next' } },
    'POST /app-api/infra/file/upload': ({ headers }: RecordedRequest) =>
      headers.authorization === 'new' ? { code: 0, data: 'its address' } : { code: 401 },
  })
  expect(await uploadFile({ filePath: URL.createObjectURL(new File(['cat'], 'cat.png')) })).toBe('its address')
})
