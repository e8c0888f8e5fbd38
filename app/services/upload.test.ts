import { afterEach, expect, test, vi } from 'vitest'
import { stubBackend, type RecordedCall } from '../testing/backend'
import { AUTH } from './endpoints/users'
import { saveLoginData } from './session'
import { uploadFile } from './upload'

afterEach(() => void vi.unstubAllGlobals())

test.each<[string, unknown, string, boolean]>([
  ['its address', { code: 0, data: 'https://pictures.test/1.png' }, 'https://pictures.test/1.png', true],
  ['a refusal', { code: 401, message: '请登录' }, '请登录', false],
  ['a page of a proxy', new Response('<html>'), '服务返回异常内容，请稍后重试', false],
  ['a slow server', new Response('', { status: 504 }), '服务响应超时，请稍后重试', false],
])('an upload gives %s', async (_, answer, text, works) => {
  const calls = stubBackend({ 'POST /app-api/infra/file/upload': answer })
  const filePath = URL.createObjectURL(new File(['cat'], 'cat.png'))
  const upload = uploadFile({ filePath, directory: 'pet/avatar' })
  if (works) expect(await upload).toBe(text)
  else await expect(upload).rejects.toThrow(text)
  const form = calls[0].body as FormData
  expect([calls[0].query.directory, form.get('directory')]).toEqual(['pet/avatar', 'pet/avatar'])
  expect(await (form.get('file') as File).text()).toBe('cat')
})

test('a photo is not lost when the sign-in has to be renewed on its way', async () => {
  saveLoginData({ userId: 1, accessToken: 'old', refreshToken: 'photo' })
  stubBackend({
    [`POST ${AUTH.REFRESH_TOKEN}`]: { code: 0, data: { accessToken: 'new', refreshToken: 'next' } },
    'POST /app-api/infra/file/upload': ({ headers }: RecordedCall) =>
      headers.authorization === 'new' ? { code: 0, data: 'its address' } : { code: 401 },
  })
  expect(await uploadFile({ filePath: URL.createObjectURL(new File(['cat'], 'cat.png')) })).toBe('its address')
})
