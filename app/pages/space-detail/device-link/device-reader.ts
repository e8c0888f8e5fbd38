import { computed, shallowReactive, shallowRef } from 'vue'
import {
  getLatestProperties,
  listDeviceStates,
  getDeviceState,
  type DeviceRecord,
  type DeviceState,
} from '../../../data/devices/device'
import { findCachedThingModel, loadThingModel, EMPTY_THING_MODEL } from '../../../data/devices/thing-model'
import { isTemporaryError, hasSucceeded } from '../../../services/reply'
import { log } from '../../../shell/log'
import type { DeviceValueStore } from './device-store'

/** After this time, a device is requested again although the previous request has no reply yet. */
const READ_TIMEOUT_MS = 10_000

/** Holds the devices of a space, and requests their values, states and thing models from the backend. */
export function createDeviceReader(store: DeviceValueStore) {
  const devices = shallowRef<readonly DeviceRecord[]>([])
  const findDevice = (deviceId: string) => devices.value.find(({ id }) => id === deviceId)
  /** Start time of each request for values that has no reply yet, by device id. */
  const pendingReads = new Map<string, number>()
  /** Whether a reply has contained new values since the last call of `hasNewValuesSinceLastCall`. */
  let hasChanged = false

  /** Requests the values of a device. Rejects with an error message for the user. */
  async function readDeviceValues(deviceId: string): Promise<void> {
    const requestTime = store.getRequestTime()
    pendingReads.set(deviceId, Date.now())
    const reply = await getLatestProperties(deviceId)
      .catch((failure: { statusCode?: number; code?: unknown }) => {
        log('warn', 'space-detail/device-reader', '读取设备属性失败:', deviceId, failure)
        const isSignedOut = [failure?.statusCode, failure?.code].includes(401)
        throw new Error(isSignedOut ? '登录已过期' : '数据加载失败')
      })
      .finally(() => pendingReads.delete(deviceId))
    if (!hasSucceeded(reply) || !Array.isArray(reply.data)) throw new Error('数据格式错误')
    // The device may have left the space in the meantime.
    if (findDevice(deviceId) && store.saveRequestedValues(deviceId, reply.data, requestTime)) hasChanged = true
  }

  /** Like `readDeviceValues()`, but never rejects. Resolves to false after an error. */
  const tryReadDeviceValues = (deviceId: string) =>
    readDeviceValues(deviceId).then(
      () => true,
      () => false,
    )

  /** Ids of products whose thing model can't be loaded, for example because there is none. */
  const productsWithoutModel = shallowReactive(new Set<string>())
  const unloadedProductIds = computed(() => {
    const productIds = new Set(devices.value.map(({ productId }) => productId))
    return [...productIds].filter((id) => id && !findCachedThingModel(id) && !productsWithoutModel.has(id))
  })
  const tryLoadThingModel = (productId: string) =>
    loadThingModel(productId).then(
      (model) => void (model ?? productsWithoutModel.add(productId)),
      (failure) => {
        log('warn', 'space-detail/device-reader', '加载产品物模型失败:', failure)
        if (!isTemporaryError(failure)) productsWithoutModel.add(productId)
      },
    )
  /** Loads the missing thing models. After a temporary error, the next refresh tries again. */
  const loadMissingThingModels = () => Promise.all(unloadedProductIds.value.map(tryLoadThingModel))

  /**
   * When the state of each device was reported or requested. `clock` counts these events, so that an older state never
   * replaces a newer one.
   */
  const stateTimes = new Map<string, number>()
  let clock = 0

  function setDeviceStates(states: ReadonlyMap<string, DeviceState>, reportTime = ++clock): void {
    const newerStates = new Map([...states].filter(([id]) => (stateTimes.get(id) ?? 0) <= reportTime))
    for (const id of newerStates.keys()) stateTimes.set(id, reportTime)
    const isStateOutdated = (device: DeviceRecord) =>
      newerStates.has(device.id) && newerStates.get(device.id) !== getDeviceState(device)
    if (!devices.value.some(isStateOutdated)) return
    // Creates new records instead of editing them, so that components notice the change.
    devices.value = devices.value.map((device) =>
      isStateOutdated(device) ? { ...device, state: newerStates.get(device.id)! } : device,
    )
  }

  async function loadDeviceStates(): Promise<void> {
    const requestTime = ++clock
    const reply = await listDeviceStates(devices.value.map(({ id }) => id)).catch(() => null)
    if (!hasSucceeded(reply) || !Array.isArray(reply.data)) return
    setDeviceStates(new Map(reply.data.flatMap(({ id, state }) => (state ? [[String(id), state]] : []))), requestTime)
  }

  return {
    devices,
    findDevice,
    getThingModel: (device: DeviceRecord | undefined) =>
      (device && findCachedThingModel(device.productId)) || EMPTY_THING_MODEL,
    readDeviceValues,
    tryReadDeviceValues,
    loadMissingThingModels,
    hasUnknownThingModels: computed(() => unloadedProductIds.value.length > 0),
    setDeviceStates,

    /**
     * Requests the values of the given devices, except for those that haven't replied to the last request yet, and the
     * states of all devices. Resolves when the states have arrived.
     */
    async refreshDevices(deviceIds: Iterable<string>): Promise<void> {
      if (!devices.value.length) return
      for (const id of new Set(deviceIds)) {
        if (findDevice(id) && Date.now() - (pendingReads.get(id) ?? 0) > READ_TIMEOUT_MS) void tryReadDeviceValues(id)
      }
      void loadMissingThingModels()
      await loadDeviceStates()
    },
    /** Returns whether replies have contained new values since the last call of this function. */
    hasNewValuesSinceLastCall(): boolean {
      const result = hasChanged
      hasChanged = false
      return result
    },
    /**
     * Forgets the requests that have no reply yet, because their replies may be lost. So the next refresh requests the
     * values of all devices again.
     */
    forgetUnansweredRequests: () => pendingReads.clear(),
  }
}

export type DeviceReader = ReturnType<typeof createDeviceReader>
