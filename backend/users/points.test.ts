import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startBackend } from '../testing'

const SIGN_IN = '/app-api/member/sign-in/record'
const setDay = (day: string) => vi.setSystemTime(new Date(`${day}T09:00:00`))

let backend: Awaited<ReturnType<typeof startBackend>>
beforeAll(async () => void (backend = await startBackend()))
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  setDay('2026-03-01')
  return backend.callTestRoute('reset', {})
})
afterEach(() => void vi.useRealTimers())
afterAll(() => backend.stop())

async function signInUser(mobile: string) {
  const { accessToken: token } = await backend.signIn(mobile)
  const call = (path: string, body?: unknown) => backend.call(path, { token, body })
  const balance = async () => (await call('/app-api/member/user/get')).data.point
  const movements = async (query: string) => (await call(`/app-api/member/point/record/page?${query}`)).data
  return { call, balance, movements }
}

test('gives points once a day, more after seven days in a row, and counts again after a gap', async () => {
  // Signs in again each day, because access tokens expire after two hours.
  const signInOnDay = (day: number) => {
    setDay(`2026-03-0${day}`)
    return signInUser('13800000002')
  }
  const rewards: number[] = []
  for (let day = 1; day <= 7; day++) {
    const { call } = await signInOnDay(day)
    rewards.push((await call(`${SIGN_IN}/create`, {})).data.point)
    expect(await call(`${SIGN_IN}/create`, {})).toMatchObject({ msg: '今天已经签到过了', data: null })
  }
  expect(rewards).toEqual([10, 10, 10, 10, 10, 10, 30])

  for (const [day, continuousDay] of [
    [8, 7],
    [9, 0],
  ]) {
    const { call, balance } = await signInOnDay(day)
    const { data } = await call(`${SIGN_IN}/get-summary`)
    expect([data, await balance()]).toEqual([{ todaySignIn: false, continuousDay, totalDay: 7 }, 90])
  }
})

test('returns the sum of all earned and spent points as the balance', async () => {
  const { balance, movements } = await signInUser('13800000001')
  const sumOf = async (query: string) => {
    const { list, total } = await movements(`pageSize=100&${query}`)
    expect(list).toHaveLength(total)
    return list.reduce((sum: number, { point }: { point: number }) => sum + point, 0)
  }
  const [all, earned, spent] = await Promise.all(['', 'addStatus=true', 'addStatus=false'].map(sumOf))
  expect([all, earned + spent, spent]).toEqual([await balance(), all, -500])
})
