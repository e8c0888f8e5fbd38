import { afterEach, expect, test, vi } from 'vitest'
import { clearAuthData, getUserInfo, saveLoginData } from '../../services/session'
import { simulatedPhone } from '../../shell/simulated-phone'
import { stubBackend } from '../../testing/backend'
import { createPhotoFile } from '../../testing/photo'
import { addPendingPicture, pendingPictures, uploadPendingPicture } from './pending-pictures'

afterEach(() => {
  simulatedPhone.network = null
  vi.unstubAllGlobals()
})

test('uploads a waiting cover and avatar when their user signs in again', async () => {
  const user = { id: 1, nickname: '', avatar: '', mobile: '' }
  saveLoginData({ userId: 1, accessToken: 'a', userInfo: user })
  const failedCalls = stubBackend({ 'POST /app-api/infra/file/upload': () => new Response('', { status: 503 }) })
  for (const place of ['avatar', 7] as const)
    await addPendingPicture(place, URL.createObjectURL(createPhotoFile('a.jpg')))
  await expect(uploadPendingPicture(7)).rejects.toThrow()
  expect(failedCalls).toHaveLength(1)

  const calls = stubBackend({
    'POST /app-api/infra/file/upload': { code: 0, data: '/api/files/new.jpg' },
    'GET /app-api/pet/space/get': { code: 0, data: { id: 7, name: '书房', catatoryId: 3 } },
    'PUT /app-api/pet/space/update': { code: 0 },
    'PUT /app-api/member/user/update': { code: 0 },
  })
  clearAuthData()
  expect(pendingPictures.size).toBe(0)
  saveLoginData({ userId: 1, accessToken: 'a', userInfo: user })
  expect(pendingPictures.size).toBe(2)
  const url = new URL('/api/files/new.jpg', location.href).href
  await vi.waitFor(() => expect(pendingPictures.size).toBe(0))
  const changes = calls.filter(({ method }) => method === 'PUT').map(({ body }) => body)
  expect(changes).toHaveLength(2)
  expect(changes).toContainEqual({ avatar: url })
  expect(changes).toContainEqual({ id: 7, name: '书房', catatoryId: 3, spaceImag: url })
  expect(getUserInfo()).toMatchObject({ avatar: url })
})
