import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newDataDir, startBackend } from '../testing'

const HOUR = 3_600_000
const dataDir = newDataDir()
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
const isIn = async (token: string) => (await backend.call('/app-api/member/user/get', { token })).code === 0
const pass = (time: number) => vi.setSystemTime(Date.now() + time)

test('a renewal whose answer was lost can be asked for again until it has arrived, and a minute longer', async () => {
  const old = await backend.signIn('13800000001')
  pass(3 * HOUR)
  const lost = await refresh(old.refreshToken)
  pass(10 * HOUR)
  await backend.stop()
  backend = await startBackend(dataDir)
  const renewed = await refresh(old.refreshToken)
  expect(renewed).toMatchObject({ accessToken: lost.accessToken, refreshToken: lost.refreshToken })
  pass(HOUR)
  expect(await isIn(renewed.accessToken)).toBe(true)

  pass(50_000)
  // Another window.
  expect((await refresh(old.refreshToken)).accessToken).toBe(renewed.accessToken)
  pass(20_000)
  expect(await refresh(old.refreshToken)).toBeNull()
  expect(await isIn(renewed.accessToken)).toBe(true)
  expect(await refresh(renewed.refreshToken)).not.toBeNull()
})

test.each(['undefined', 'null', ''])('"%s" in place of a refresh token signs nobody in', async (refreshToken) => {
  await backend.signIn('13800000001')
  expect((await backend.call('/app-api/member/auth/refresh-token', { body: { refreshToken } })).code).toBe(401)
})

test('a clock that is a year ahead for a moment signs nobody else out, and codes go on coming', async () => {
  const sendCode = async () =>
    (await backend.call('/app-api/member/auth/send-sms-code', { body: { mobile: '13800000003', scene: 1 } })).msg
  const other = await backend.signIn('13800000002')
  pass(365 * 24 * HOUR)
  await backend.signIn('13800000001')
  expect([await sendCode(), await sendCode()]).toEqual(['', '验证码发送过于频繁，请稍后再试'])
  pass(-365 * 24 * HOUR)
  expect(await isIn(other.accessToken)).toBe(true)
  expect(await sendCode()).toBe('')
})
