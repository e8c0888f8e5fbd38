import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDataDir, startBackend } from '../testing'

const HOUR = 3_600_000
const dataDir = createDataDir()
let backend: Awaited<ReturnType<typeof startBackend>>
beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.useFakeTimers({ toFake: ['Date'] })
  backend = await startBackend(dataDir)
})
afterEach(async () => {
  await backend.stop()
  vi.useRealTimers()
})

const refresh = async (token: string) =>
  (await backend.call(`/app-api/member/auth/refresh-token?refreshToken=${token}`, { body: {} })).data
const isSignedIn = async (token: string) => (await backend.call('/app-api/member/user/get', { token })).code === 0
const advanceTime = (time: number) => vi.setSystemTime(Date.now() + time)

test('returns the same tokens for a repeated renewal, until a minute after they were first used', async () => {
  const old = await backend.signIn('13800000001')
  advanceTime(3 * HOUR)
  const lost = await refresh(old.refreshToken)
  advanceTime(10 * HOUR)
  await backend.stop()
  backend = await startBackend(dataDir)
  const renewed = await refresh(old.refreshToken)
  expect(renewed).toMatchObject({ accessToken: lost.accessToken, refreshToken: lost.refreshToken })
  advanceTime(HOUR)
  expect(await isSignedIn(renewed.accessToken)).toBe(true)

  advanceTime(50_000)
  // Another browser window uses the old refresh token.
  expect((await refresh(old.refreshToken)).accessToken).toBe(renewed.accessToken)
  advanceTime(20_000)
  expect(await refresh(old.refreshToken)).toBeNull()
  expect(await isSignedIn(renewed.accessToken)).toBe(true)
  expect(await refresh(renewed.refreshToken)).not.toBeNull()
})

test.each(['undefined', 'null', ''])('refuses "%s" as a refresh token', async (refreshToken) => {
  await backend.signIn('13800000001')
  expect((await backend.call('/app-api/member/auth/refresh-token', { body: { refreshToken } })).code).toBe(401)
})

test('keeps other users signed in, and sends SMS codes, after the clock was a year ahead', async () => {
  const sendCode = async () =>
    (await backend.call('/app-api/member/auth/send-sms-code', { body: { mobile: '13800000003', scene: 1 } })).msg
  const other = await backend.signIn('13800000002')
  advanceTime(365 * 24 * HOUR)
  await backend.signIn('13800000001')
  expect([await sendCode(), await sendCode()]).toEqual(['', '验证码发送过于频繁，请稍后再试'])
  advanceTime(-365 * 24 * HOUR)
  expect(await isSignedIn(other.accessToken)).toBe(true)
  expect(await sendCode()).toBe('')
})
