import { afterEach, expect, test, vi } from 'vitest'
import { storage } from '../shell/storage'
import { stubBackend } from '../testing/backend'
import { logout } from './auth'
import { fetchPushClientId } from './push-client'
import { isLoggedIn, saveLoginData } from './session'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('signs out within two seconds if the backend never replies', async () => {
  vi.useFakeTimers()
  const never = () => new Promise(() => {})
  const calls = stubBackend({
    'POST /app-api/member/uni/unbind': never,
    'POST /app-api/member/auth/logout': never,
  })
  saveLoginData({ userId: 1, accessToken: 'mine' })
  storage.set('UNI_PUSH_CLIENT_ID', 'phone')
  const isReported = logout()
  await vi.advanceTimersByTimeAsync(2000)
  expect(await isReported).toBe(false)
  expect(isLoggedIn()).toBe(false)
  expect(calls.map(({ path, headers }) => [path.split('/').at(-1), headers.authorization])).toEqual([
    ['unbind', 'mine'],
    ['logout', 'mine'],
  ])
})

test('stops push messages at sign-out, even if the stored push id was removed before', async () => {
  const calls = stubBackend({})
  saveLoginData({ userId: 1, accessToken: 'mine' })
  await fetchPushClientId()
  storage.remove('UNI_PUSH_CLIENT_ID')
  await logout()
  expect(calls.map(({ path }) => path.split('/').at(-1))).toContain('unbind')
})
