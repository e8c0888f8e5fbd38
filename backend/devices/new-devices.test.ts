import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { HOME_WIFI } from './new-devices'
import { startBackend } from '../testing'

let backend: Awaited<ReturnType<typeof startBackend>>
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  backend = await startBackend()
})
afterAll(() => backend.stop())
beforeEach(() => backend.control('reset', {}))

const nearby = async (what: string, body?: object) => (await backend.send(`/nearby/${what}`, { body })).json()
const token = async (mobile: string) => (await backend.signIn(mobile)).accessToken

/** What a device says of itself, as the app passes it on. */
async function identityOf(address: string) {
  const { device_id, product_id, bind_info, sign, timestamp } = await nearby('identity', { address })
  return { deviceId: device_id, productId: product_id, bindInfo: bind_info, sign, timestamp }
}

test('a device goes to the first who brings it into the network, and only with its own signature', async () => {
  const [xiaolin, friend] = [await token('13800000001'), await token('13800000003')]
  const [{ address }] = await nearby('devices')
  const answer = await identityOf(address)
  const { deviceId } = answer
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

test('who binds a device that somebody has given away learns nothing of the time before', async () => {
  const [xiaolin, friend] = [await token('13800000001'), await token('13800000003')]
  const [{ address }] = await nearby('devices')
  const { deviceId } = await identityOf(address)
  const bind = async (token: string) => {
    await nearby('wifi', { address, ssid: HOME_WIFI.name, password: HOME_WIFI.password })
    return (await backend.call('/app-api/iot/device/bind', { token, body: await identityOf(address) })).code
  }
  const known = async (token: string) => [
    (await backend.call('/app-api/iot/device/logs/query', { token, body: { deviceId } })).data.total,
    (await backend.call(`/app-api/pet/app/consumable-record/device-list?deviceId=${deviceId}`, { token })).data.length,
  ]
  expect(await bind(xiaolin)).toBe(0)
  const setting = { propertyId: 'light_on', value: true }
  await backend.call(`/app-api/iot/device/${deviceId}/property/set`, { token: xiaolin, body: setting })
  await backend.call('/app-api/pet/app/consumable-record/init-device-records', { token: xiaolin, body: { deviceId } })
  expect(await known(xiaolin)).toEqual([1, 4])
  await backend.call(`/app-api/iot/device/delete/${deviceId}`, { method: 'POST', token: xiaolin, body: {} })
  expect(await bind(friend)).toBe(0)
  expect(await known(friend)).toEqual([0, 0])
})

test('a device that an older app has added has its consumables after the next start', async () => {
  const [{ address }] = await nearby('devices')
  await nearby('wifi', { address, ssid: HOME_WIFI.name, password: HOME_WIFI.password })
  const body = await identityOf(address)
  await backend.call('/app-api/iot/device/bind', { token: await token('13800000001'), body })
  await backend.stop()
  backend = await startBackend(backend.dataDir)
  const path = `/app-api/pet/app/consumable-record/device-list?deviceId=${body.deviceId}`
  expect((await backend.call(path, { token: await token('13800000001') })).data).toHaveLength(4)
})
