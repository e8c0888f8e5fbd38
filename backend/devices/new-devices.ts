import { createHmac, randomBytes } from 'node:crypto'
import { DEVICE } from '../../app/services/endpoints/devices'
import { type RouteModule, NOT_POSSIBLE, ok, refuse } from '../core/routes'
import { createSimulatedDevice } from './device-simulation'
import { DEVICES, createSpaceAccess } from '../spaces/space-access'
import { AQUARIUM_KEEPER, HABITAT_LIGHT, findProduct, SMART_FEEDER } from './products'
import { defineTable } from '../core/store'

/** Product ids by the model, which is part of a device's Bluetooth name. */
const PRODUCT_IDS_BY_MODEL: Record<string, string> = {
  AQK601: AQUARIUM_KEEPER,
  LGT200: HABITAT_LIGHT,
  FDR300: SMART_FEEDER,
}

/** New devices that nobody has added to their account. Every simulated phone finds them nearby. */
const NEW_DEVICES = [
  { id: '1990412207518453761', name: 'DVAQK6011', address: '7C:2E:41:0A:5B:01' },
  { id: '1990412207518453762', name: 'DVAQK6012', address: '7C:2E:41:0A:5B:02' },
  { id: '1990415530072166401', name: 'DVFDR3001', address: '90:B1:D7:33:08:A1' },
  { id: '1990418894261338113', name: 'DVLGT2001', address: '90:B1:D7:33:0C:77', capabilities: ['thread_prov'] },
]
const getProductId = (name: string) => PRODUCT_IDS_BY_MODEL[name.slice(2, 8)]!

/** The Wi-Fi network that new devices can join, and the other networks that the simulated phone finds. */
export const HOME_WIFI = { name: '小林家', password: '12345678' }
const WIFI_NETWORKS = [HOME_WIFI.name, '小林家-书房', '302室', '楼下咖啡馆']

/** Devices that have joined the Wi-Fi network but belong to nobody yet. */
const JOINED_DEVICES = defineTable<{ id: string }>('joined_devices')

/**
 * Key with which simulated devices sign their data. It is fixed, so that a signature is still valid after a restart.
 */
const FACTORY_KEY = 'known to devices and backend'
const createSignature = (...parts: unknown[]) =>
  createHmac('sha256', FACTORY_KEY).update(JSON.stringify(parts)).digest('hex')

/** Routes to connect a new device to the Wi-Fi network and to add it to an account. */
export const newDevices: RouteModule = ({ api, site, store }) => {
  const devices = store.open(DEVICES)
  const access = createSpaceAccess(store)
  const joinedDevices = store.open(JOINED_DEVICES)

  const getUnboundDevices = () => NEW_DEVICES.filter(({ id }) => !devices.get(id))
  const requireNearbyDevice = (address: string) =>
    getUnboundDevices().find((device) => device.address === address) ?? refuse(NOT_POSSIBLE, 'no such device in reach')

  // ---- What the simulated phone receives over Bluetooth ------------------------------------------------------------

  site.get('/nearby/devices', () =>
    getUnboundDevices().map(({ name, address, capabilities = ['wifi_scan'] }) => ({ name, address, capabilities })),
  )

  site.get('/nearby/networks', () => WIFI_NETWORKS.map((name) => ({ name })))

  site.post('/nearby/identity', ({ input }) => {
    const { id, name, address } = requireNearbyDevice(input.text('address'))
    const product_id = getProductId(name)
    const timestamp = Math.floor(Date.now() / 1000)
    const bind_info = randomBytes(12).toString('hex')
    const signature = createSignature(id, product_id, bind_info, timestamp)
    return { device_id: id, product_id, bind_info, sign: signature, timestamp, mac_address: address }
  })

  site.post('/nearby/wifi', ({ input }) => {
    const { id } = requireNearbyDevice(input.text('address'))
    const isIn = input.text('ssid') === HOME_WIFI.name && input.text('password') === HOME_WIFI.password
    if (isIn) joinedDevices.add({ id })
    return { isIn }
  })

  // ---- Requests of the app -----------------------------------------------------------------------------------------

  api.get(DEVICE.MODEL_NAMES, () =>
    ok(
      Object.fromEntries(
        Object.entries(PRODUCT_IDS_BY_MODEL).map(([model, productId]) => [model, findProduct(productId)!.name]),
      ),
    ),
  )

  api.get(DEVICE.ONLINE, ({ user, input }) => {
    const id = input.text('deviceId')
    return ok({ isOnline: !!joinedDevices.get(id) || access.findDevice(user.id, id)?.state === 'online' })
  })

  api.post(DEVICE.BIND, ({ user, input }) => {
    const id = input.text('deviceId')
    const productId = input.text('productId')
    const expected = createSignature(id, productId, input.text('bindInfo'), input.number('timestamp'))
    if (input.text('sign') !== expected) refuse(NOT_POSSIBLE, '设备信息校验失败，请重新配网')
    const existingDevice = devices.get(id)
    // The app repeats the request if the reply to the first one was lost.
    if (existingDevice?.owner === user.id) return ok(true)
    if (existingDevice) refuse(NOT_POSSIBLE, '该设备已被其他用户绑定')
    if (!joinedDevices.remove(id)) refuse(NOT_POSSIBLE, '设备尚未连接网络')
    const now = Date.now()
    devices.add({
      ...createSimulatedDevice(productId, now),
      id,
      owner: user.id,
      name: findProduct(productId)!.name,
      createTime: now,
    })
    return ok(true)
  })
}
