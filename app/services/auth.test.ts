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

test('a sign-out takes effect within seconds on a network that never answers', async () => {
  vi.useFakeTimers()
  const never = () => new Promise(() => {})
  const calls = stubBackend({
    'POST /app-api/member/uni/unbind': never,
    'POST /app-api/member/auth/logout': never,
  })
  saveLoginData({ userId: 1, accessToken: 'mine' })
  storage.set('UNI_PUSH_CLIENT_ID', 'phone')
  const isTold = logout()
  await vi.advanceTimersByTimeAsync(2000)
  expect(await isTold).toBe(false)
  expect(isLoggedIn()).toBe(false)
  expect(calls.map(({ path, headers }) => [path.split('/').at(-1), headers.authorization])).toEqual([
    ['unbind', 'mine'],
    ['logout', 'mine'],
  ])
})

test('a phone gets no messages of a user who has left, even when its cache was cleared before', async () => {
  const calls = stubBackend({})
  saveLoginData({ userId: 1, accessToken: 'mine' })
  await fetchPushClientId()
  storage.remove('UNI_PUSH_CLIENT_ID')
  await logout()
  expect(calls.map(({ path }) => path.split('/').at(-1))).toContain('unbind')
})
