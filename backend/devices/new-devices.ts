import { createHmac, randomBytes } from 'node:crypto'
import { DEVICE } from '../../app/services/endpoints/devices'
import { type Area, NOT_POSSIBLE, ok, refuse } from '../core/area'
import { newDevice } from './device-simulation'
import { DEVICES, createSpaceAccess } from '../spaces/space-access'
import { AQUARIUM_KEEPER, HABITAT_LIGHT, productOf, SMART_FEEDER } from './products'
import { defineTable } from '../core/store'

/** The first letters of a device's Bluetooth name tell its model. */
const MODELS: Record<string, string> = {
  AQK601: AQUARIUM_KEEPER,
  LGT200: HABITAT_LIGHT,
  FDR300: SMART_FEEDER,
}

/** Devices fresh from the box. They stand beside every phone until somebody has bound them. */
const IN_THE_BOX = [
  { id: '1990412207518453761', name: 'DVAQK6011', address: '7C:2E:41:0A:5B:01' },
  { id: '1990412207518453762', name: 'DVAQK6012', address: '7C:2E:41:0A:5B:02' },
  { id: '1990415530072166401', name: 'DVFDR3001', address: '90:B1:D7:33:08:A1' },
  { id: '1990418894261338113', name: 'DVLGT2001', address: '90:B1:D7:33:0C:77', capabilities: ['thread_prov'] },
]
const productIdOf = (name: string) => MODELS[name.slice(2, 8)]!

/** The Wi-Fi networks around the simulated phone. */
export const HOME_WIFI = { name: '小林家', password: '12345678' }
const NETWORKS = [HOME_WIFI.name, '小林家-书房', '302室', '楼下咖啡馆']

/** Devices that are in the Wi-Fi and belong to nobody yet. */
const JOINED = defineTable<{ id: string }>('joined_devices')

/** Simulated devices sign with it. They go on doing so when the backend has been started anew. */
const FACTORY_KEY = 'known to devices and backend'
const sign = (...parts: unknown[]) => createHmac('sha256', FACTORY_KEY).update(JSON.stringify(parts)).digest('hex')

/** New devices: how they get into the Wi-Fi and whose they become. */
export const newDevices: Area = ({ api, site, store }) => {
  const devices = store.open(DEVICES)
  const access = createSpaceAccess(store)
  const joined = store.open(JOINED)

  const unbound = () => IN_THE_BOX.filter(({ id }) => !devices.get(id))
  const inReach = (address: string) =>
    unbound().find((one) => one.address === address) ?? refuse(NOT_POSSIBLE, 'no such device in reach')

  // ---- What the simulated phone learns by Bluetooth ----------------------------------------------------------------

  site.get('/nearby/devices', () =>
    unbound().map(({ name, address, capabilities = ['wifi_scan'] }) => ({ name, address, capabilities })),
  )

  site.get('/nearby/networks', () => NETWORKS.map((name) => ({ name })))

  site.post('/nearby/identity', ({ input }) => {
    const { id, name, address } = inReach(input.text('address'))
    const product_id = productIdOf(name)
    const timestamp = Math.floor(Date.now() / 1000)
    const bind_info = randomBytes(12).toString('hex')
    const signature = sign(id, product_id, bind_info, timestamp)
    return { device_id: id, product_id, bind_info, sign: signature, timestamp, mac_address: address }
  })

  site.post('/nearby/wifi', ({ input }) => {
    const { id } = inReach(input.text('address'))
    const isIn = input.text('ssid') === HOME_WIFI.name && input.text('password') === HOME_WIFI.password
    if (isIn) joined.add({ id })
    return { isIn }
  })

  // ---- What the app asks -------------------------------------------------------------------------------------------

  api.get(DEVICE.MODEL_NAMES, () =>
    ok(Object.fromEntries(Object.entries(MODELS).map(([model, productId]) => [model, productOf(productId)!.name]))),
  )

  api.get(DEVICE.ONLINE, ({ user, input }) => {
    const id = input.text('deviceId')
    return ok({ isOnline: !!joined.get(id) || access.findDevice(user.id, id)?.state === 'online' })
  })

  api.post(DEVICE.BIND, ({ user, input }) => {
    const id = input.text('deviceId')
    const productId = input.text('productId')
    const expected = sign(id, productId, input.text('bindInfo'), input.number('timestamp'))
    if (input.text('sign') !== expected) refuse(NOT_POSSIBLE, '设备信息校验失败，请重新配网')
    const known = devices.get(id)
    // The answer to an earlier call may have been lost.
    if (known?.owner === user.id) return ok(true)
    if (known) refuse(NOT_POSSIBLE, '该设备已被其他用户绑定')
    if (!joined.remove(id)) refuse(NOT_POSSIBLE, '设备尚未连接网络')
    const now = Date.now()
    devices.add({
      ...newDevice(productId, now),
      id,
      owner: user.id,
      name: productOf(productId)!.name,
      createTime: now,
    })
    return ok(true)
  })
}
