import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { HOME_WIFI } from './new-devices'
import { startBackend } from '../testing'

let backend: Awaited<ReturnType<typeof startBackend>>
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  backend = await startBackend()
})
afterAll(() => backend.stop())
beforeEach(() => backend.callTestRoute('reset', {}))

const requestNearby = async (what: string, body?: object) => (await backend.send(`/nearby/${what}`, { body })).json()
const signIn = async (mobile: string) => (await backend.signIn(mobile)).accessToken

/** Returns the signed data of a device, in the form in which the app sends it. */
async function getIdentity(address: string) {
  const { device_id, product_id, bind_info, sign, timestamp } = await requestNearby('identity', { address })
  return { deviceId: device_id, productId: product_id, bindInfo: bind_info, sign, timestamp }
}

test('adds a new device to the first account that requests it, with a valid signature', async () => {
  const [xiaolin, friend] = [await signIn('13800000001'), await signIn('13800000003')]
  const [{ address }] = await requestNearby('devices')
  const identity = await getIdentity(address)
  const { deviceId } = identity
  const bind = async (token: string, changes = {}) =>
    (await backend.call('/app-api/iot/device/bind', { token, body: { ...identity, ...changes } })).code
  const isOnline = async () =>
    (await backend.call(`/app-api/iot/device/online?deviceId=${deviceId}`, { token: xiaolin })).data.isOnline

  expect(await requestNearby('wifi', { address, ssid: HOME_WIFI.name, password: 'wrong' })).toEqual({ isIn: false })
  expect(await isOnline()).toBe(false)
  expect(await bind(xiaolin)).not.toBe(0)
  await requestNearby('wifi', { address, ssid: HOME_WIFI.name, password: HOME_WIFI.password })
  await backend.stop()
  backend = await startBackend(backend.dataDir)
  expect(await isOnline()).toBe(true)
  expect(await bind(xiaolin, { deviceId: '1990415530072166401' })).not.toBe(0)
  expect(await bind(xiaolin)).toBe(0)
  // The app repeats the request if the reply was lost.
  expect(await bind(xiaolin)).toBe(0)
  expect(await bind(friend)).not.toBe(0)
  expect((await requestNearby('devices')).map((one: { address: string }) => one.address)).not.toContain(address)
})

test('removes logs and parts of a device when its owner gives it away', async () => {
  const [xiaolin, friend] = [await signIn('13800000001'), await signIn('13800000003')]
  const [{ address }] = await requestNearby('devices')
  const { deviceId } = await getIdentity(address)
  const bind = async (token: string) => {
    await requestNearby('wifi', { address, ssid: HOME_WIFI.name, password: HOME_WIFI.password })
    return (await backend.call('/app-api/iot/device/bind', { token, body: await getIdentity(address) })).code
  }
  const countOldRecords = async (token: string) => [
    (await backend.call('/app-api/iot/device/logs/query', { token, body: { deviceId } })).data.total,
    (await backend.call(`/app-api/pet/app/consumable-record/device-list?deviceId=${deviceId}`, { token })).data.length,
  ]
  expect(await bind(xiaolin)).toBe(0)
  const setting = { propertyId: 'light_on', value: true }
  await backend.call(`/app-api/iot/device/${deviceId}/property/set`, { token: xiaolin, body: setting })
  await backend.call('/app-api/pet/app/consumable-record/init-device-records', { token: xiaolin, body: { deviceId } })
  expect(await countOldRecords(xiaolin)).toEqual([1, 4])
  await backend.call(`/app-api/iot/device/delete/${deviceId}`, { method: 'POST', token: xiaolin, body: {} })
  expect(await bind(friend)).toBe(0)
  expect(await countOldRecords(friend)).toEqual([0, 0])
})

test('adds missing parts at the next start, for devices that earlier versions of the app have added', async () => {
  const [{ address }] = await requestNearby('devices')
  await requestNearby('wifi', { address, ssid: HOME_WIFI.name, password: HOME_WIFI.password })
  const body = await getIdentity(address)
  await backend.call('/app-api/iot/device/bind', { token: await signIn('13800000001'), body })
  await backend.stop()
  backend = await startBackend(backend.dataDir)
  const path = `/app-api/pet/app/consumable-record/device-list?deviceId=${body.deviceId}`
  expect((await backend.call(path, { token: await signIn('13800000001') })).data).toHaveLength(4)
})
