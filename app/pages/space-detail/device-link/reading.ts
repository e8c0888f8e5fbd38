import { getDevice, getDeviceState, getLatestProperties, stateOf, type DeviceRecord } from '../../../data/device'
import { succeeded } from '../../../services/reply'
import { log } from '../../../shell/log'
import type { LinkCore } from './core'
import { devicesThat } from './modules'

const isSignedOut = (failure: unknown) =>
  [(failure as { statusCode?: number })?.statusCode, (failure as { code?: unknown })?.code].includes(401)

/** Asks the backend for what devices are and say. `onNews` hears of a device that had more to say than was known. */
export function createReading(core: LinkCore, onNews: (deviceId: string) => void) {
  const { devices, values, host } = core
  /** When the state that counts was told by the socket, or asked for: an answer to an older question is older. */
  const toldStates = new Map<string, number>()
  const askedForState = new Set<string>()
  let clock = 0

  const warn = (message: string, type: 'error' | 'warning' = 'error') =>
    host.feedback.show({ message, type, simple: true })

  /** Reads a device's values; on failure the text that a user may be told, and how loud. */
  async function readProperties(deviceId: string): Promise<true | Parameters<typeof warn>> {
    const take = values.beginReading(deviceId)
    try {
      const reply = await getLatestProperties(deviceId)
      if (!succeeded(reply) || !Array.isArray(reply.data)) return ['数据格式错误']
      // A device that left the space meanwhile has no say any more.
      if (core.findDevice(deviceId) && take(reply.data)) onNews(deviceId)
      return true
    } catch (failure) {
      log('warn', 'space-detail/device-link', '读取设备属性失败:', deviceId, failure)
      return isSignedOut(failure) ? ['登录已过期', 'warning'] : ['数据加载失败']
    }
  }

  async function loadAloud(deviceId: string, isWanted: () => boolean): Promise<boolean> {
    const outcome = await readProperties(deviceId)
    if (!isWanted()) return false
    if (outcome !== true) warn(...outcome)
    return outcome === true
  }

  function setState(deviceId: string, state: DeviceRecord['state'], since = ++clock): void {
    const device = core.findDevice(deviceId)
    if (!device || (toldStates.get(deviceId) ?? 0) > since) return
    toldStates.set(deviceId, since)
    if (stateOf(device) !== stateOf({ state })) replace(deviceId, { state })
  }

  /** Asks silently whether devices can be reached: the socket tells it of the selected one only. */
  function loadDeviceStates(): void {
    for (const { id } of devices.spaceDevices) {
      if (askedForState.has(id)) continue
      askedForState.add(id)
      const askedAt = ++clock
      getDeviceState(id)
        .then((reply) => void (succeeded(reply) && reply.data && setState(id, reply.data, askedAt)))
        .catch(() => {}) // The next refresh asks again.
        .finally(() => askedForState.delete(id))
    }
  }

  /** Records are replaced, never edited: whoever shows one sees the change. */
  function replace(deviceId: string, changes: Partial<DeviceRecord>): void {
    devices.spaceDevices = devices.spaceDevices.map((one) => (one.id === deviceId ? { ...one, ...changes } : one))
  }

  async function loadDeviceDetail(deviceId: string): Promise<DeviceRecord | null> {
    const askedAt = ++clock
    try {
      const reply = await getDevice(deviceId)
      if (!succeeded(reply) || !reply.data) return null
      const { state, ...detail } = reply.data
      replace(deviceId, detail)
      setState(deviceId, state, askedAt)
      return reply.data
    } catch (failure) {
      log('warn', 'space-detail/device-link', '获取设备详情失败:', deviceId, failure)
      warn('获取设备详情失败')
      return null
    }
  }

  const loadDevicePropertiesForComponent = async (deviceId: string) => (await readProperties(deviceId)) === true

  return {
    setState,
    loadDeviceStates,
    loadDeviceDetail,
    loadDevicePropertiesForComponent,

    async loadDeviceProperties(deviceId: string): Promise<boolean> {
      const isSelected = () => devices.selectedDeviceId === deviceId
      return isSelected() && loadAloud(deviceId, isSelected)
    },

    /** Detail and values of any device, with the messages that go with them. */
    async loadSpecificDeviceData(deviceId: string): Promise<boolean> {
      if (!core.findDevice(deviceId)) {
        if (deviceId) warn('设备不存在', 'warning')
        return false
      }
      await Promise.all([loadDeviceDetail(deviceId), loadAloud(deviceId, () => true)])
      return !!core.findDevice(deviceId)
    },

    async reloadAllComponentDevices(): Promise<boolean> {
      const all = new Set([...devicesThat('isReloaded', devices), devices.selectedDeviceId].filter(Boolean))
      const outcomes = await Promise.all(
        [...all].map(async (deviceId) => {
          const both = await Promise.all([loadDeviceDetail(deviceId), loadDevicePropertiesForComponent(deviceId)])
          if (both[0]?.productId) await core.loadProductMetadata(both[0].productId)
          return both.every(Boolean)
        }),
      )
      return outcomes.every(Boolean)
    },
  }
}
