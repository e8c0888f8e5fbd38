import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startBackend } from '../testing'

const TANK = '1965028713094516737'

let backend: Awaited<ReturnType<typeof startBackend>>
let xiaolin: string
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // 2027-03-10 is a Wednesday.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 2, 10, 12, 30) })
  backend = await startBackend()
})
afterAll(async () => {
  await backend.stop()
  vi.useRealTimers()
})
/** Sets the time, then signs in again, because a session may have expired since the last time. */
async function setTimeAndSignIn(day: number, hour: number, minute = 30) {
  vi.setSystemTime(new Date(2027, 2, day, hour, minute))
  xiaolin = (await backend.signIn('13800000001')).accessToken
}
beforeEach(async () => {
  vi.setSystemTime(new Date(2027, 2, 10, 12, 30))
  await backend.callTestRoute('reset', {})
  await setTimeAndSignIn(10, 12)
})

const request = async (path: string, body: unknown, token = xiaolin) =>
  (await backend.call(`/app-api/iot/device/${TANK}/${path}`, { token, body })).data
const getReadings = (reqType: string, reqRang: string) =>
  request('properties/agg/bytypemutil', { columns: ['temp', 'tds'], reqType, reqRang })

test('returns 24 hours for a day, without values while the device was offline and for the future', async () => {
  await backend.callTestRoute('device', { id: TANK, online: false })
  await setTimeAndSignIn(10, 15)
  await backend.callTestRoute('device', { id: TANK, online: true, properties: { temp: 31 } })
  await setTimeAndSignIn(10, 17)
  const { xAxis, series, temp } = await getReadings('day', '2027-03-10')
  expect([xAxis.length, xAxis[9]]).toEqual([24, '2027-03-10 09:00:00'])
  const measured = series.temp_avg.map((value: number | null) => value !== null)
  expect(measured).toEqual(xAxis.map((_: string, hour: number) => hour <= 12 || (hour >= 15 && hour <= 17)))
  expect(series.temp_avg[16]).toBeGreaterThan(30)
  expect(series.temp_avg[12]).toBeLessThan(28)
  expect(temp.max).toBe(Math.max(...series.temp_max))
})

test('uses days in the time zone of China, no matter where the backend runs', async () => {
  vi.setSystemTime('2027-03-10T17:10:00Z')
  xiaolin = (await backend.signIn('13800000001')).accessToken
  const { timeZone, series } = await getReadings('day', '2027-03-11')
  expect(timeZone).toBe('Asia/Shanghai')
  expect(series.temp_avg.filter((value: number | null) => value !== null)).toHaveLength(2)
})

test.each([
  ['week', '2027-03-10', 7, '2027-03-08 00:00:00'],
  ['month', '2027-02', 28, '2027-02-01 00:00:00'],
])('returns all days of a %s', async (kind, date, length, firstLabel) => {
  const { xAxis, series } = await getReadings(kind, date)
  expect([xAxis.length, xAxis[0], series.tds_min.length]).toEqual([length, firstLabel, length])
})

test('counts function calls from Monday to Sunday', async () => {
  const getFeedingCount = async () =>
    (await request('logs/aggquery', { reqType: 'week', reqDate: '2027-03-10' })).find(
      (entry: { item: string }) => entry.item === 'execute_feeding',
    )
  const { count: countBefore, name } = await getFeedingCount()
  const feed = () =>
    backend.call(`/app-api/iot/device/instance/${TANK}/function/execute_feeding`, {
      token: xiaolin,
      body: { times: 1 },
    })
  await feed()
  await setTimeAndSignIn(14, 23, 59)
  await feed()
  await setTimeAndSignIn(15, 0, 0)
  await feed()
  expect([name, (await getFeedingCount()).count - countBefore]).toEqual(['喂食', 2])
})

test('starts a new cycle when a part was replaced, and refuses users who can’t see the device', async () => {
  const record = '/app-api/pet/app/consumable-record'
  const list = async () => (await backend.call(`${record}/device-list?deviceId=${TANK}`, { token: xiaolin })).data
  const [overduePart] = (await list()).filter((part: { expired: boolean }) => part.expired)
  expect(overduePart.remainDays).toBe(0)
  const markAsDone = async (token: string) =>
    (
      await backend.call(`${record}/complete?id=${overduePart.id}&lastTime=2027-03-10T12:30:00`, {
        token,
        method: 'PUT',
        body: {},
      })
    ).code
  expect(await markAsDone((await backend.signIn('13800000002')).accessToken)).toBe(404)
  expect(await markAsDone(xiaolin)).toBe(0)
  expect((await list()).find((part: { id: number }) => part.id === overduePart.id)).toMatchObject({
    expired: false,
    remainDays: overduePart.replaceDays,
    lastTime: Date.now(),
  })
})
