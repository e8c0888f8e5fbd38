import { computed, shallowReactive, shallowRef } from 'vue'
import {
  getLatestProperties,
  listDeviceStates,
  stateOf,
  type DeviceRecord,
  type DeviceState,
} from '../../../data/devices/device'
import { findCachedThingModel, loadThingModel, EMPTY_THING_MODEL } from '../../../data/devices/thing-model'
import { isTemporaryError, hasSucceeded } from '../../../services/reply'
import { log } from '../../../shell/log'
import type { DeviceStore } from './device-store'

/** ms; an answer that takes longer may never come. */
const PATIENCE = 10_000

/** The space's devices, and what they answer when they are asked: their values, and whether they are online. */
export function createDeviceReader(store: DeviceStore) {
  const devices = shallowRef<readonly DeviceRecord[]>([])
  const findDevice = (deviceId: string) => devices.value.find(({ id }) => id === deviceId)
  /** Device → when a reading was asked for that is not answered yet. */
  const underWay = new Map<string, number>()
  let hasNews = false

  /** Fails with a text for the user. */
  async function read(deviceId: string): Promise<void> {
    const take = store.beginReading(deviceId)
    underWay.set(deviceId, Date.now())
    const reply = await getLatestProperties(deviceId)
      .catch((failure: { statusCode?: number; code?: unknown }) => {
        log('warn', 'space-detail/device-reader', '读取设备属性失败:', deviceId, failure)
        const isSignedOut = [failure?.statusCode, failure?.code].includes(401)
        throw new Error(isSignedOut ? '登录已过期' : '数据加载失败')
      })
      .finally(() => underWay.delete(deviceId))
    if (!hasSucceeded(reply) || !Array.isArray(reply.data)) throw new Error('数据格式错误')
    // A device that left the space meanwhile has no say any more.
    if (findDevice(deviceId) && take(reply.data)) hasNews = true
  }

  /** True when it worked. */
  const readQuietly = (deviceId: string) =>
    read(deviceId).then(
      () => true,
      () => false,
    )

  /** Products that do not tell what they can do. */
  const silent = shallowReactive(new Set<string>())
  const unreadProducts = computed(() => {
    const products = new Set(devices.value.map(({ productId }) => productId))
    return [...products].filter((id) => id && !findCachedThingModel(id) && !silent.has(id))
  })
  const readModel = (productId: string) =>
    loadThingModel(productId).then(
      (model) => void (model ?? silent.add(productId)),
      (failure) => {
        log('warn', 'space-detail/device-reader', '加载产品物模型失败:', failure)
        if (!isTemporaryError(failure)) silent.add(productId)
      },
    )
  /** What the devices can do. What could not be read is asked for at the next refresh. */
  const readModels = () => Promise.all(unreadProducts.value.map(readModel))

  /** When each state was told or asked for, by a clock that counts both: an older one never replaces a newer. */
  const stateTimes = new Map<string, number>()
  let clock = 0

  function setStates(states: ReadonlyMap<string, DeviceState>, time = ++clock): void {
    const told = new Map([...states].filter(([id]) => (stateTimes.get(id) ?? 0) <= time))
    for (const id of told.keys()) stateTimes.set(id, time)
    const isNews = (one: DeviceRecord) => told.has(one.id) && told.get(one.id) !== stateOf(one)
    if (!devices.value.some(isNews)) return
    // Records are replaced, never edited: whoever shows one sees the change.
    devices.value = devices.value.map((one) => (isNews(one) ? { ...one, state: told.get(one.id)! } : one))
  }

  async function readStates(): Promise<void> {
    const askedAt = ++clock
    const reply = await listDeviceStates(devices.value.map(({ id }) => id)).catch(() => null)
    if (!hasSucceeded(reply) || !Array.isArray(reply.data)) return
    setStates(new Map(reply.data.flatMap(({ id, state }) => (state ? [[String(id), state]] : []))), askedAt)
  }

  return {
    devices,
    findDevice,
    modelOf: (device: DeviceRecord | undefined) =>
      (device && findCachedThingModel(device.productId)) || EMPTY_THING_MODEL,
    read,
    readQuietly,
    readModels,
    isComing: computed(() => unreadProducts.value.length > 0),
    setStates,

    /** Asks these devices anew, but none that still owes an answer, and all for their state. Settles with that. */
    async refresh(wanted: Iterable<string>): Promise<void> {
      if (!devices.value.length) return
      for (const id of new Set(wanted)) {
        if (findDevice(id) && Date.now() - (underWay.get(id) ?? 0) > PATIENCE) void readQuietly(id)
      }
      void readModels()
      await readStates()
    },
    /** Whether readings have told something new since this was last asked. */
    takeNews(): boolean {
      const hadNews = hasNews
      hasNews = false
      return hadNews
    },
    /** What was asked before may never be answered. */
    expectNothing: () => underWay.clear(),
  }
}

export type DeviceReader = ReturnType<typeof createDeviceReader>
