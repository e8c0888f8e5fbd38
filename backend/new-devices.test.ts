import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { HOME_WIFI } from './new-devices'
import { startBackend } from './testing'

let backend: Awaited<ReturnType<typeof startBackend>>
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  backend = await startBackend()
})
afterAll(() => backend.stop())
beforeEach(() => backend.control('reset', {}))

const nearby = async (what: string, body?: object) => (await backend.send(`/nearby/${what}`, { body })).json()
const token = async (mobile: string) => (await backend.signIn(mobile)).accessToken

test('a device goes to the first who brings it into the network, and only with its own signature', async () => {
  const [xiaolin, friend] = [await token('13800000001'), await token('13800000003')]
  const [{ address }] = await nearby('devices')
  const {
    device_id: deviceId,
    product_id: productId,
    bind_info: bindInfo,
    sign,
    timestamp,
  } = await nearby('identity', {
    address,
  })
  const answer = { deviceId, productId, bindInfo, sign, timestamp }
  const bind = async (token: string, changes = {}) =>
    (await backend.call('/app-api/iot/device/bind', { token, body: { ...answer, ...changes } })).code
  const isOnline = async () =>
    (await backend.call(`/app-api/iot/device/online?deviceId=${deviceId}`, { token: xiaolin })).data.isOnline

  expect(await nearby('wifi', { address, ssid: HOME_WIFI.name, password: 'wrong' })).toEqual({ isIn: false })
  expect(await isOnline()).toBe(false)
  expect(await bind(xiaolin)).not.toBe(0)
  await nearby('wifi', { address, ssid: HOME_WIFI.name, password: HOME_WIFI.password })
  await backend.stop()
  backend = await startBackend(backend.dataDir)
  expect(await isOnline()).toBe(true)
  expect(await bind(xiaolin, { deviceId: '1990415530072166401' })).not.toBe(0)
  expect(await bind(xiaolin)).toBe(0)
  // The answer was lost.
  expect(await bind(xiaolin)).toBe(0)
  expect(await bind(friend)).not.toBe(0)
  expect((await nearby('devices')).map((one: { address: string }) => one.address)).not.toContain(address)
})
