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

/**
 * Registers a fake plugin that connects devices to a Wi-Fi network. It never replies by itself. A test sends its events
 * with `callbacks.provision({ opt: '…' })`.
 */
function createFakePlugin() {
  const callbacks: Record<string, (event: PluginEvent) => void> = {}
  const calls: string[] = []
  const replies = {
    getBuildVersion: { version: 34 },
    isProviderEnabled: { enabled: true },
    isBluetoothEnable: { enabled: true },
  }
  const plugin = new Proxy(
    {},
    {
      get:
        (_, name: string) =>
        (...args: unknown[]) => {
          calls.push(name)
          const callback = args.find((argument) => typeof argument === 'function') as (reply: unknown) => void
          if (name in replies) callback(replies[name as keyof typeof replies])
          else callbacks[name] = callback
        },
    },
  )
  registerNativeModule('PavProvision', plugin)
  return { callbacks, countCalls: (name: string) => calls.filter((call) => call === name).length }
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

const advanceTime = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
const getPageText = () => document.body.textContent!
/** Waits until the page contains a text. The replies of the fake backend need real time, not only the fake timers. */
const expectText = (text: string) => vi.waitFor(() => expect(getPageText()).toContain(text), 5000)

async function openPage(replies: Record<string, unknown> = {}, query = '') {
  const plugin = createFakePlugin()
  const calls = stubBackend({
    'GET /app-api/pet/product-model/get-all-map': { code: 0, data: { FDR300: '智能喂食器' } },
    [`POST ${BIND}`]: { code: 0 },
    [`POST ${CONSUMABLES}`]: { code: 0 },
    ...replies,
  })
  mountPage(AddDevicePage, `/pages/test/test${query}`)
  await vi.waitUntil(() => plugin.countCalls('startScan'), 10_000)
  const getRequests = (path: string) => calls.filter((call) => call.path === path)
  return { ...plugin, getRequests }
}

/** Selects a device that the scan has found, and continues until the page shows the Wi-Fi networks. */
async function connectDevice({ callbacks }: ReturnType<typeof createFakePlugin>, device = feeder) {
  callbacks.startScan({ opt: 'onDeviceFound', device })
  await expectText('智能喂食器')
  await tapButton('智能喂食器')
  callbacks.onSetCallback({ opt: 'onEvent', eventType: 1 })
  callbacks.scanNetworks({ opt: 'onWifiListReceived', wifiList: [{ name: '家' }] })
  await advanceTime(400)
}

async function enterPassword(password: string, button: string) {
  const field = document.querySelector<HTMLInputElement>('input[type=password]')!
  field.value = password
  field.dispatchEvent(new Event('input'))
  await tapButton(button)
}

/** Selects a network and sends its password to the device, which then tries to join the network. */
async function sendPassword(plugin: ReturnType<typeof createFakePlugin>, deviceId = '77') {
  await tapButton('家')
  await advanceTime(10)
  await enterPassword('12345678', '连接')
  const returnData = JSON.stringify({ device_id: deviceId, product_id: '5', sign: 's', timestamp: '12' })
  plugin.callbacks.sendDataToCustomEndPoint({ opt: 'onSuccess', returnData })
  await advanceTime(10)
}

test('starts the search when the user returns from the settings with the missing permission', async () => {
  simulatedPhone.permissions.location = false
  const searching = openPage()
  await expectText('【位置】权限已被永久拒绝')
  await tapButton('取消')
  simulatedPhone.hideApp()
  simulatedPhone.permissions.location = true
  simulatedPhone.showApp()
  expect((await searching).countCalls('startScan')).toBe(1)
})

test('repeats a search ten times if it finds no device, and ends it if it finds one', async () => {
  const { callbacks, countCalls } = await openPage()
  await advanceTime(130_000)
  expect(countCalls('startScan')).toBe(11)
  expect(getPageText()).toContain('未发现设备')
  await tapButton('重新搜索')
  await advanceTime(9500)
  callbacks.startScan({ opt: 'onDeviceFound', device: { name: 'TV', address: 'T' } })
  callbacks.startScan({ opt: 'onDeviceFound', device: { name: 'TV', address: 'T' } })
  await advanceTime(9900)
  expect(getPageText()).toContain('正在搜索设备')
  await advanceTime(20_000)
  expect(getPageText()).toContain('已过滤1个设备')
  expect(countCalls('startScan')).toBe(12)
})

test('ignores a device that connects after the timeout', async () => {
  const plugin = await openPage()
  plugin.callbacks.startScan({ opt: 'onDeviceFound', device: feeder })
  await expectText('智能喂食器')
  await tapButton('智能喂食器')
  const before = plugin.countCalls('disconnectDevice')
  await advanceTime(30_000)
  expect(plugin.countCalls('disconnectDevice')).toBe(before + 1)
  plugin.callbacks.onSetCallback({ opt: 'onEvent', eventType: 1 })
  await advanceTime(1000)
  expect(plugin.countCalls('scanNetworks')).toBe(0)
  expect(getPageText()).toContain('搜索完成')
})

test('sends the next password on the same connection after a wrong one, and binds the device only once', async () => {
  const plugin = await openPage({ [`GET ${ONLINE}`]: { code: 0, data: { isOnline: 1 } } })
  await connectDevice(plugin)
  await sendPassword(plugin)
  const firstCallback = plugin.callbacks.provision
  firstCallback({ opt: 'wifiConfigApplied' })
  firstCallback({ opt: 'wifiConfigApplyFailed' })
  await advanceTime(10)
  expect(getPageText()).toContain('WiFi密码错误')
  await enterPassword('87654321', '重新连接')
  expect(plugin.countCalls('sendDataToCustomEndPoint')).toBe(1)

  // The app goes to the background. Later both the backend and the plugin report that the device has joined the
  // network.
  simulatedPhone.hideApp()
  await advanceTime(120_000)
  expect(getPageText()).toContain('设备配网中')
  simulatedPhone.showApp()
  await advanceTime(1500)
  plugin.callbacks.provision({ opt: 'deviceProvisioningSuccess' })
  firstCallback({ opt: 'onProvisioningFailed' })
  await advanceTime(60_000)
  expect(plugin.getRequests(BIND).map(({ body }) => body)).toEqual([
    { deviceId: '77', productId: '5', bindInfo: '', sign: 's', timestamp: 12 },
  ])
  await expectText('稍后配置，返回列表')
  expect(plugin.getRequests(CONSUMABLES).map(({ body }) => body)).toEqual([{ deviceId: '77', productId: '5' }])
  expect(localStorage.getItem('lastUsedWifiSSID')).toBe('"家"')
  expect(secrets.get('lastUsedWifiPassword')).toBe('87654321')
  expect(JSON.stringify(localStorage)).not.toContain('87654321')
})

test('binds a device that joins the network after the timeout, unless the user has selected another one', async () => {
  const plugin = await openPage()
  await connectDevice(plugin)
  await sendPassword(plugin)
  const firstCallback = plugin.callbacks.provision
  await advanceTime(60_000)
  expect(getPageText()).toContain('WiFi配网超时')
  await tapButton('返回搜索设备')
  firstCallback({ opt: 'deviceProvisioningSuccess' })
  await advanceTime(1000)
  expect(plugin.getRequests(BIND)).toEqual([])

  await connectDevice(plugin)
  await sendPassword(plugin, '78')
  await advanceTime(60_000)
  plugin.callbacks.provision({ opt: 'deviceProvisioningSuccess' })
  await advanceTime(1000)
  expect(plugin.getRequests(BIND)).toMatchObject([{ body: { deviceId: '78' } }])
})

test.each([
  [
    'the backend refuses to add it to the account',
    { [`POST ${BIND}`]: { code: 1004, msg: '已被绑定' } },
    '稍后绑定',
    '已连接: 家',
  ],
  [
    'the backend refuses to add it to the space',
    { [`POST ${SPACE_BIND}`]: { code: 1004, msg: '空间已满' } },
    '知道了',
    '返回列表',
  ],
  ['both succeed', { [`POST ${SPACE_BIND}`]: { code: 0 } }, '', '返回空间'],
])('shows on the last view to what the device is bound: %s', async (_, replies, button, expectedText) => {
  const plugin = await openPage(replies, '?spaceId=4')
  await connectDevice(plugin)
  await sendPassword(plugin)
  plugin.callbacks.provision({ opt: 'deviceProvisioningSuccess' })
  await advanceTime(1000)
  if (button) {
    await expectText(button)
    await tapButton(button)
  }
  await expectText(expectedText)
})

test('binds a device from the last view if the user has postponed it', async () => {
  let code = 1004
  const plugin = await openPage({ [`POST ${BIND}`]: () => ({ code }) })
  await connectDevice(plugin)
  await sendPassword(plugin)
  plugin.callbacks.provision({ opt: 'deviceProvisioningSuccess' })
  await advanceTime(1000)
  await tapButton('稍后绑定')
  await expectText('设备还没有绑定到您的账号')
  code = 0
  await tapButton('重试绑定')
  await expectText('稍后配置，返回列表')
})
