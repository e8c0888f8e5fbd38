import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { registerNativeModule } from '../../shell/native'
import type { PluginEvent } from '../../shell/provisioning'
import { simulatedPhone } from '../../shell/simulated-phone'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import AddDevicePage from './AddDevicePage.vue'

const BIND = '/app-api/iot/device/bind'
const ONLINE = '/app-api/iot/device/online'
const SPACE_BIND = '/app-api/pet/space/createBind'
const CONSUMABLES = '/app-api/pet/app/consumable-record/init-device-records'
const feeder = { name: 'DVFDR3001', address: 'A1' }

/** A plugin that answers when the test says so: `heard.provision({ opt: '…' })`. */
function fakePlugin() {
  const heard: Record<string, (answer: PluginEvent) => void> = {}
  const calls: string[] = []
  const known = {
    getBuildVersion: { version: 34 },
    isProviderEnabled: { enabled: true },
    isBluetoothEnable: { enabled: true },
  }
  const plugin = new Proxy(
    {},
    {
      get:
        (_, name: string) =>
        (...given: unknown[]) => {
          calls.push(name)
          const hear = given.find((one) => typeof one === 'function') as (answer: unknown) => void
          if (name in known) hear(known[name as keyof typeof known])
          else heard[name] = hear
        },
    },
  )
  registerNativeModule('PavProvision', plugin)
  return { heard, count: (name: string) => calls.filter((one) => one === name).length }
}

const secrets = new Map<string, string>()
beforeEach(() => {
  secrets.clear()
  registerNativeModule('secrets', {
    get: async (name: string) => secrets.get(name),
    set: async (name: string, secret: string) => void secrets.set(name, secret),
    clear: async () => secrets.clear(),
  })
  saveLoginData({ userId: 1, accessToken: 'a' })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
const shown = () => document.body.textContent!
/** What follows from an answer of the backend comes when it comes. */
const sees = (text: string) => vi.waitFor(() => expect(shown()).toContain(text), 5000)

async function open(answers: Record<string, unknown> = {}, query = '') {
  const plugin = fakePlugin()
  const calls = stubBackend({
    'GET /app-api/pet/product-model/get-all-map': { code: 0, data: { FDR300: '智能喂食器' } },
    [`POST ${BIND}`]: { code: 0 },
    [`POST ${CONSUMABLES}`]: { code: 0 },
    ...answers,
  })
  mountPage(AddDevicePage, `/pages/test/test${query}`)
  await vi.waitUntil(() => plugin.count('startScan'), 10_000)
  const sent = (path: string) => calls.filter((call) => call.path === path)
  return { ...plugin, sent }
}

/** Up to the list of networks of the device that was tapped. */
async function connect({ heard }: ReturnType<typeof fakePlugin>, device = feeder) {
  heard.startScan({ opt: 'onDeviceFound', device })
  await sees('智能喂食器')
  await tapButton('智能喂食器')
  heard.onSetCallback({ opt: 'onEvent', eventType: 1 })
  heard.scanNetworks({ opt: 'onWifiListReceived', wifiList: [{ name: '家' }] })
  await pass(400)
}

async function enter(password: string, button: string) {
  const field = document.querySelector<HTMLInputElement>('input[type=password]')!
  field.value = password
  field.dispatchEvent(new Event('input'))
  await tapButton(button)
}

/** Up to the moment at which the device tries to join the network. */
async function join(plugin: ReturnType<typeof fakePlugin>, deviceId = '77') {
  await tapButton('家')
  await pass(10)
  await enter('12345678', '连接')
  const returnData = JSON.stringify({ device_id: deviceId, product_id: '5', sign: 's', timestamp: '12' })
  plugin.heard.sendDataToCustomEndPoint({ opt: 'onSuccess', returnData })
  await pass(10)
}

test('with the missing permission granted in the settings, the search begins at the return', async () => {
  simulatedPhone.permissions.location = false
  const searching = open()
  await sees('【位置】权限已被永久拒绝')
  await tapButton('取消')
  simulatedPhone.hide()
  simulatedPhone.permissions.location = true
  simulatedPhone.show()
  expect((await searching).count('startScan')).toBe(1)
})

test('a search without a find starts over ten times; one with a find ends by itself', async () => {
  const { heard, count } = await open()
  await pass(130_000)
  expect(count('startScan')).toBe(11)
  expect(shown()).toContain('未发现设备')
  await tapButton('重新搜索')
  await pass(9500)
  heard.startScan({ opt: 'onDeviceFound', device: { name: 'TV', address: 'T' } })
  heard.startScan({ opt: 'onDeviceFound', device: { name: 'TV', address: 'T' } })
  await pass(9900)
  expect(shown()).toContain('正在搜索设备')
  await pass(20_000)
  expect(shown()).toContain('已过滤1个设备')
  expect(count('startScan')).toBe(12)
})

test('a device that answers after its time was up is let go, not set up', async () => {
  const plugin = await open()
  plugin.heard.startScan({ opt: 'onDeviceFound', device: feeder })
  await sees('智能喂食器')
  await tapButton('智能喂食器')
  const before = plugin.count('disconnectDevice')
  await pass(30_000)
  expect(plugin.count('disconnectDevice')).toBe(before + 1)
  plugin.heard.onSetCallback({ opt: 'onEvent', eventType: 1 })
  await pass(1000)
  expect(plugin.count('scanNetworks')).toBe(0)
  expect(shown()).toContain('搜索完成')
})

test('after a wrong password the next one goes out on the same connection, and the device is bound once', async () => {
  const plugin = await open({ [`GET ${ONLINE}`]: { code: 0, data: { isOnline: 1 } } })
  await connect(plugin)
  await join(plugin)
  const late = plugin.heard.provision
  late({ opt: 'wifiConfigApplied' })
  late({ opt: 'wifiConfigApplyFailed' })
  await pass(10)
  expect(shown()).toContain('WiFi密码错误')
  await enter('87654321', '重新连接')
  expect(plugin.count('sendDataToCustomEndPoint')).toBe(1)

  // The phone is put away; the backend and the plugin both tell that the device is in.
  simulatedPhone.hide()
  await pass(120_000)
  expect(shown()).toContain('设备配网中')
  simulatedPhone.show()
  await pass(1500)
  plugin.heard.provision({ opt: 'deviceProvisioningSuccess' })
  late({ opt: 'onProvisioningFailed' })
  await pass(60_000)
  expect(plugin.sent(BIND).map(({ body }) => body)).toEqual([
    { deviceId: '77', productId: '5', bindInfo: '', sign: 's', timestamp: 12 },
  ])
  await sees('稍后配置，返回列表')
  expect(plugin.sent(CONSUMABLES).map(({ body }) => body)).toEqual([{ deviceId: '77', productId: '5' }])
  expect(localStorage.getItem('lastUsedWifiSSID')).toBe('"家"')
  expect(secrets.get('lastUsedWifiPassword')).toBe('87654321')
  expect(JSON.stringify(localStorage)).not.toContain('87654321')
})

test('a device that joins after the time was up is still bound, unless the user has turned to another', async () => {
  const plugin = await open()
  await connect(plugin)
  await join(plugin)
  const late = plugin.heard.provision
  await pass(60_000)
  expect(shown()).toContain('WiFi配网超时')
  await tapButton('返回搜索设备')
  late({ opt: 'deviceProvisioningSuccess' })
  await pass(1000)
  expect(plugin.sent(BIND)).toEqual([])

  await connect(plugin)
  await join(plugin, '78')
  await pass(60_000)
  plugin.heard.provision({ opt: 'deviceProvisioningSuccess' })
  await pass(1000)
  expect(plugin.sent(BIND)).toMatchObject([{ body: { deviceId: '78' } }])
})

test.each([
  ['refused by the account', { [`POST ${BIND}`]: { code: 1004, msg: '已被绑定' } }, '稍后绑定', '已连接: 家'],
  ['refused by the space', { [`POST ${SPACE_BIND}`]: { code: 1004, msg: '空间已满' } }, '知道了', '返回列表'],
  ['taken in by both', { [`POST ${SPACE_BIND}`]: { code: 0 } }, '', '返回空间'],
])('the last view claims no more than is true: %s', async (_, answers, button, said) => {
  const plugin = await open(answers, '?spaceId=4')
  await connect(plugin)
  await join(plugin)
  plugin.heard.provision({ opt: 'deviceProvisioningSuccess' })
  await pass(1000)
  if (button) {
    await sees(button)
    await tapButton(button)
  }
  await sees(said)
})

test('a device whose binding was put off is bound from the last view', async () => {
  let code = 1004
  const plugin = await open({ [`POST ${BIND}`]: () => ({ code }) })
  await connect(plugin)
  await join(plugin)
  plugin.heard.provision({ opt: 'deviceProvisioningSuccess' })
  await pass(1000)
  await tapButton('稍后绑定')
  await sees('设备还没有绑定到您的账号')
  code = 0
  await tapButton('重试绑定')
  await sees('稍后配置，返回列表')
})
