import type { DeviceRecord } from '../../../data/device'
import { createDeviceSocket } from '../../../services/device-socket'
import { log } from '../../../shell/log'
import * as autoRefresh from './auto-refresh'
import { createCore } from './core'
import { createEventReader, deviceOfTopic, propertiesOf, type DeviceFrame } from './frames'
import { chooseDevices, devicesThat, keyOf, MODULE_NAMES, saveComponentDeviceSelections } from './modules'
import { createMainDevice } from './main-device'
import { createOperating } from './operating'
import { loadDevicePropertiesFromCache } from './property-cache'
import { createReading } from './reading'
import type { BusyFlags, DeviceLink, LinkHost, ModuleName } from './types'

/** Controls in whose work a reading would only interfere. */
const NO_READING_WHILE: (keyof BusyFlags)[] = [
  'isSelectingFanGear',
  'isSelectingFilterGear',
  'isSelectingWaveGear',
  'isTogglingLight',
  'isSelectingLightMode',
  'isAdjustingBrightness',
  'isSettingCustomColor',
  'isTogglingPump',
]

/** So many readings in a row may bring news that the socket kept to itself. */
const PATIENCE = 2

export function createDeviceLink(host: LinkHost): DeviceLink {
  const core = createCore(host, (deviceId) => isShown && readAll([deviceId]))
  const { devices, busy, guard, values } = core
  const reading = createReading(core, noticeNews)
  const operating = createOperating(core, pauseAutoRefresh)
  const noticeOf = createEventReader(host.getEventConfig, (id) => core.findDevice(id)?.name ?? '')
  const socket = createDeviceSocket({ open: followSelected, message: handleWebSocketMessage })
  const mainDevice = createMainDevice(core, reading, { follow: followSelected, isOperating })

  let isShown = false
  /** Whatever happened since it was hidden is unknown. */
  let wasHidden = false
  let autoRefreshPausedUntil = 0
  /** Counts the lists of devices that were taken: an older one gives way to a newer. */
  let newestList = 0
  /** Readings with news since the socket last reported values; null while it never did. */
  let unreported: number | null = null

  autoRefresh.stopAutoRefresh()

  // ---- The socket ----

  function followSelected(): void {
    const selected = core.findDevice(devices.selectedDeviceId)
    if (selected) socket.subscribeDevice(selected)
  }

  function handleWebSocketMessage(text: string): void {
    let frame: DeviceFrame
    try {
      frame = JSON.parse(text) as DeviceFrame
    } catch {
      return log('warn', 'space-detail/device-link', '无法解析的设备消息')
    }
    const topic = typeof frame?.topic === 'string' ? frame.topic : ''
    const deviceId = deviceOfTopic(topic)
    if (topic.includes('/event/')) {
      const notice = noticeOf(frame)
      if (notice) host.showMessagePopup(notice)
    } else if (deviceId && /\/(online|offline)/.test(topic)) {
      reading.setState(deviceId, topic.includes('/online') ? 'online' : 'offline')
    } else if (topic.includes('/properties/') && deviceId === devices.selectedDeviceId) {
      const properties = propertiesOf(frame)
      if (!properties) return
      unreported = 0
      values.report(deviceId, properties)
    }
  }

  /**
   * A socket that used to report values and now leaves them for the readings to find only claims to be open.
   * One that never reports any proves nothing by its silence.
   */
  function noticeNews(deviceId: string): void {
    if (deviceId !== devices.selectedDeviceId || unreported === null || !socket.isOpen()) return
    if (++unreported > PATIENCE) void connectWebSocket()
  }

  async function connectWebSocket(): Promise<void> {
    if (!isShown) return
    unreported = null
    await socket.connect()
  }

  // ---- The refresh ----

  function pauseAutoRefresh(ms = 1000): void {
    autoRefreshPausedUntil = Date.now() + ms
  }

  function isOperating(): boolean {
    return NO_READING_WHILE.some((flag) => busy[flag])
  }

  function tick(hasSlept: boolean): void {
    if (hasSlept) {
      catchUp()
      if (devices.spaceDevices.length) void connectWebSocket()
      return
    }
    if (Date.now() < autoRefreshPausedUntil || isOperating() || mainDevice.isRefreshing()) return
    readAll(devicesThat('isTicked', devices))
    reading.loadDeviceStates()
  }

  function readAll(deviceIds: Iterable<string>): void {
    for (const deviceId of deviceIds) {
      if (core.findDevice(deviceId)) void reading.loadDevicePropertiesForComponent(deviceId)
    }
  }

  /** The truth by the shortest way, whatever was missed and whatever the user did before. */
  function catchUp(): void {
    guard.endGuard()
    readAll(devicesInUse())
    reading.loadDeviceStates()
  }

  const devicesInUse = () => new Set([devices.selectedDeviceId, ...MODULE_NAMES.map(core.deviceOf)].filter(Boolean))

  // ---- Which device each card works on ----

  async function takeDevices(list: readonly DeviceRecord[]): Promise<void> {
    const number = ++newestList
    devices.spaceDevices = list
    if (!list.length) return

    for (const id of Object.keys(values.map)) if (!core.findDevice(id)) values.forget(id)
    const wasRestored = chooseDevices(host.place(), devices)
    followSelected()

    const inUse = [...devicesInUse()]
    for (const deviceId of inUse) {
      const known = loadDevicePropertiesFromCache(deviceId)
      if (known) values.restore(deviceId, known)
      core.syncDeviceParametersToUI(deviceId, values.map[deviceId] ?? {})
    }

    const selected = core.findDevice(devices.selectedDeviceId)!
    await Promise.all([
      core.loadModelOf(selected),
      reading.loadDeviceProperties(selected.id),
      ...inUse.filter((id) => id !== selected.id).map(reading.loadDevicePropertiesForComponent),
    ])
    if (wasRestored && number === newestList) for (const module of MODULE_NAMES) core.showModule('restore', module)
  }

  async function handleComponentDeviceSelect(device: DeviceRecord, module: ModuleName): Promise<void> {
    devices.isDeviceSwitching = true
    try {
      if (!(await reading.loadSpecificDeviceData(device.id))) return
      devices[keyOf(module)] = device.id
      core.showModule('choice', module)
      saveComponentDeviceSelections(host.place(), devices)
    } finally {
      devices.isDeviceSwitching = false
    }
  }

  return {
    ...core,
    ...reading,
    ...operating,
    ...mainDevice,
    ...guard,
    devicePropertiesMap: values.map,
    pauseAutoRefresh,
    takeDevices,
    handleComponentDeviceSelect,
    connectWebSocket,
    startAutoRefresh: () => void (isShown && autoRefresh.startAutoRefresh(tick)),
    stopAutoRefresh: autoRefresh.stopAutoRefresh,

    resume() {
      isShown = true
      if (wasHidden) catchUp()
    },

    suspend() {
      isShown = false
      wasHidden = true
      autoRefresh.stopAutoRefresh()
      values.saveAll()
    },

    close() {
      isShown = false
      newestList++
      autoRefresh.stopAutoRefresh()
      socket.disconnect()
      guard.stop()
      values.close()
    },
  }
}
