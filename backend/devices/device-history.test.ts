import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startBackend } from '../testing'

const TANK = '1965028713094516737'

let backend: Awaited<ReturnType<typeof startBackend>>
let xiaolin: string
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // A Wednesday.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 2, 10, 12, 30) })
  backend = await startBackend()
})
afterAll(async () => {
  await backend.stop()
  vi.useRealTimers()
})
/** A session does not last for days. */
async function itIs(day: number, hour: number, minute = 30) {
  vi.setSystemTime(new Date(2027, 2, day, hour, minute))
  xiaolin = (await backend.signIn('13800000001')).accessToken
}
beforeEach(async () => {
  vi.setSystemTime(new Date(2027, 2, 10, 12, 30))
  await backend.control('reset', {})
  await itIs(10, 12)
})

const ask = async (path: string, body: unknown, token = xiaolin) =>
  (await backend.call(`/app-api/iot/device/${TANK}/${path}`, { token, body })).data
const readings = (reqType: string, reqRang: string) =>
  ask('properties/agg/bytypemutil', { columns: ['temp', 'tds'], reqType, reqRang })

test('a day has 24 hours: measured, unreachable, or still to come', async () => {
  await backend.control('device', { id: TANK, online: false })
  await itIs(10, 15)
  await backend.control('device', { id: TANK, online: true, properties: { temp: 31 } })
  await itIs(10, 17)
  const { xAxis, series, temp } = await readings('day', '2027-03-10')
  expect([xAxis.length, xAxis[9]]).toEqual([24, '2027-03-10 09:00:00'])
  const measured = series.temp_avg.map((value: number | null) => value !== null)
  expect(measured).toEqual(xAxis.map((_: string, hour: number) => hour <= 12 || (hour >= 15 && hour <= 17)))
  expect(series.temp_avg[16]).toBeGreaterThan(30)
  expect(series.temp_avg[12]).toBeLessThan(28)
  expect(temp.max).toBe(Math.max(...series.temp_max))
})

test('a day is one of China, wherever this machine stands', async () => {
  vi.setSystemTime('2027-03-10T17:10:00Z')
  xiaolin = (await backend.signIn('13800000001')).accessToken
  const { timeZone, series } = await readings('day', '2027-03-11')
  expect(timeZone).toBe('Asia/Shanghai')
  expect(series.temp_avg.filter((value: number | null) => value !== null)).toHaveLength(2)
})

test.each([
  ['week', '2027-03-10', 7, '2027-03-08 00:00:00'],
  ['month', '2027-02', 28, '2027-02-01 00:00:00'],
])('a %s has all its days', async (kind, date, length, first) => {
  const { xAxis, series } = await readings(kind, date)
  expect([xAxis.length, xAxis[0], series.tds_min.length]).toEqual([length, first, length])
})

test('counts the functions called from Monday to Sunday', async () => {
  const count = async () =>
    (await ask('logs/aggquery', { reqType: 'week', reqDate: '2027-03-10' })).find(
      (one: { item: string }) => one.item === 'execute_feeding',
    )
  const { count: before, name } = await count()
  const feed = () =>
    backend.call(`/app-api/iot/device/instance/${TANK}/function/execute_feeding`, {
      token: xiaolin,
      body: { times: 1 },
    })
  await feed()
  await itIs(14, 23, 59)
  await feed()
  await itIs(15, 0, 0)
  await feed()
  expect([name, (await count()).count - before]).toEqual(['喂食', 2])
})

test('a part that was replaced begins a new cycle, for those who may see its device', async () => {
  const record = '/app-api/pet/app/consumable-record'
  const list = async () => (await backend.call(`${record}/device-list?deviceId=${TANK}`, { token: xiaolin })).data
  const [overdue] = (await list()).filter((one: { expired: boolean }) => one.expired)
  expect(overdue.remainDays).toBe(0)
  const complete = async (token: string) =>
    (
      await backend.call(`${record}/complete?id=${overdue.id}&lastTime=2027-03-10T12:30:00`, {
        token,
        method: 'PUT',
        body: {},
      })
    ).code
  expect(await complete((await backend.signIn('13800000002')).accessToken)).toBe(404)
  expect(await complete(xiaolin)).toBe(0)
  expect((await list()).find((one: { id: number }) => one.id === overdue.id)).toMatchObject({
    expired: false,
    remainDays: overdue.replaceDays,
    lastTime: Date.now(),
  })
})
