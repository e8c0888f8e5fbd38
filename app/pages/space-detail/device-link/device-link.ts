import { computed, ref, shallowReactive, shallowRef } from 'vue'
import { askUnbidden } from '../../../composables/useUpkeep'
import {
  callDeviceFunction,
  getLatestProperties,
  isOnline,
  listDeviceStates,
  setDeviceProperty,
  stateOf,
  type DeviceRecord,
  type DeviceState,
} from '../../../data/devices/device'
import { cachedThingModel, loadThingModel, NO_MODEL, type ThingLists } from '../../../data/devices/thing-model'
import { createDeviceSocket } from '../../../services/device-socket'
import { isOutcomeUnknown, messageOf, succeeded } from '../../../services/reply'
import { currentSession } from '../../../services/session'
import { createTurns } from '../../../services/turns'
import { log } from '../../../shell/log'
import { recallChoices, saveChoices, type Place } from './choices'
import { createDeviceStore } from './device-store'
import { createEventReader, deviceOfTopic, propertiesOf, type DeviceFrame, type DeviceNotice } from './frames'
import { createCardDevice, type CardDevice } from './card-device'
import { showToast } from '../../../shell/overlays'

const PLACE = 'space-detail/device-link'
const REFRESH = 3000
/** ms; an answer that takes longer may never come. */
const PATIENCE = 10_000
/** So many refreshes in a row may bring news that the socket kept to itself. */
const UNREPORTED = 2

export interface LinkHost {
  /** Whose choices are remembered. */
  place: () => Place
  /** Devices whose readings stand beside the space. */
  readings: () => readonly string[]
  showMessagePopup: (notice: DeviceNotice) => void
}

/** What a card is made for. */
export interface CardNeeds {
  id: string
  /** Whether a device of this product is one for the card. */
  fits: (model: ThingLists) => boolean
}

type WriteReply = Awaited<ReturnType<typeof setDeviceProperty>>

/**
 * The space page's connection to its devices. It reads them every three seconds while the page is shown, hears what all
 * of them report, and hands each card the device that it works on (`deviceFor`).
 */
export function createDeviceLink(host: LinkHost) {
  const session = currentSession()
  const devices = shallowRef<readonly DeviceRecord[]>([])
  const store = createDeviceStore()
  const findDevice = (deviceId: string) => devices.value.find(({ id }) => id === deviceId)
  const modelOf = (device: DeviceRecord | undefined) => (device && cachedThingModel(device.productId)) || NO_MODEL

  let isShown = false
  let timer: ReturnType<typeof setInterval> | undefined

  // ---- What devices say ----

  /** Device → when a reading was asked for that is not answered yet. */
  const underWay = new Map<string, number>()

  /** Fails with a text for the user. */
  async function read(deviceId: string): Promise<void> {
    const take = store.beginReading(deviceId)
    underWay.set(deviceId, Date.now())
    const reply = await getLatestProperties(deviceId)
      .catch((failure: { statusCode?: number; code?: unknown }) => {
        log('warn', PLACE, '读取设备属性失败:', deviceId, failure)
        const isSignedOut = [failure?.statusCode, failure?.code].includes(401)
        throw new Error(isSignedOut ? '登录已过期' : '数据加载失败')
      })
      .finally(() => underWay.delete(deviceId))
    if (!succeeded(reply) || !Array.isArray(reply.data)) throw new Error('数据格式错误')
    // A device that left the space meanwhile has no say any more.
    if (findDevice(deviceId) && take(reply.data)) hasRead = true
  }

  /** True when it worked. */
  const readQuietly = (deviceId: string) =>
    read(deviceId).then(
      () => true,
      () => false,
    )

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
    if (!succeeded(reply) || !Array.isArray(reply.data)) return
    setStates(new Map(reply.data.flatMap(({ id, state }) => (state ? [[String(id), state]] : []))), askedAt)
  }

  /** Everything that is on the screen, anew. */
  function refresh(): void {
    if (!devices.value.length) return
    for (const id of new Set([...[...cards.values()].map((one) => one.id), ...host.readings()])) {
      if (findDevice(id) && Date.now() - (underWay.get(id) ?? 0) > PATIENCE) void readQuietly(id)
    }
    void readStates()
  }

  // ---- The socket ----

  const noticeOf = createEventReader((deviceId) => {
    const device = findDevice(deviceId)
    return { name: device?.name ?? '', events: modelOf(device).events }
  })
  const socket = createDeviceSocket({ message: handleWebSocketMessage })
  /** What brought news since the last refresh. */
  let hasRead = false
  let hasReported = false
  /** Refreshes in which only readings did; null while the socket never reported any values. */
  let unreported: number | null = null

  function handleWebSocketMessage(text: string): void {
    let frame: DeviceFrame
    try {
      frame = JSON.parse(text) as DeviceFrame
    } catch {
      return log('warn', PLACE, '无法解析的设备消息')
    }
    const topic = typeof frame?.topic === 'string' ? frame.topic : ''
    const deviceId = deviceOfTopic(topic)
    if (topic.includes('/event/')) {
      const notice = noticeOf(frame)
      if (notice) host.showMessagePopup(notice)
    } else if (!deviceId || !findDevice(deviceId)) return
    else if (/\/(online|offline)/.test(topic)) {
      setStates(new Map([[deviceId, topic.includes('/online') ? 'online' : 'offline']]))
    } else if (topic.includes('/properties/')) {
      const properties = propertiesOf(frame)
      if (!properties) return
      hasReported = true
      store.report(deviceId, properties)
    }
  }

  /**
   * A socket that used to report values and now leaves them for the readings to find only claims to be open.
   * One that never reports any proves nothing by its silence.
   */
  function checkSocket(): void {
    if (hasReported) unreported = 0
    else if (hasRead && unreported !== null && ++unreported > UNREPORTED) connect()
    hasRead = hasReported = false
  }

  function connect(): void {
    unreported = null
    if (isShown && devices.value.length) void socket.connect()
  }

  // ---- Orders ----

  const inTurn = createTurns<WriteReply>()

  /** Shown at once, and taken back when the device refuses. Fails with a text that may be shown, or an empty one. */
  async function writeDeviceProperty(
    propertyId: string,
    value: unknown,
    deviceId: string,
    follows?: Record<string, unknown>,
  ): Promise<WriteReply> {
    if (!deviceId) throw new Error('未选中设备')
    if (!findDevice(deviceId)) throw new Error('设备不存在')
    if (!isOnline(findDevice(deviceId))) throw new Error('设备离线，无法控制')
    const order = store.order(deviceId, propertyId, value, follows)
    try {
      const reply = await inTurn(`${deviceId} ${propertyId}`, () => setDeviceProperty(deviceId, propertyId, value))
      if (!succeeded(reply)) throw new Error(reply.msg ?? '')
      order.taken(reply.data?.[0])
      // One setting may change others: another lamp shines in a colour of its own.
      if (!reply.data?.[0]) void readQuietly(deviceId)
      return reply
    } catch (failure) {
      // It may have reached the device all the same: the device's own word counts.
      const reading = isOutcomeUnknown(failure) && readQuietly(deviceId)
      if ((await reading) && order.isObeyed()) {
        order.taken()
        return { code: 0 }
      }
      order.refused()
      if (!reading) void readQuietly(deviceId)
      throw failure
    }
  }

  /** Fails like a write. */
  async function callFunction(functionId: string, inputs: Record<string, unknown>, deviceId: string) {
    if (!deviceId) throw new Error('请先选择设备')
    const reply = await callDeviceFunction(deviceId, functionId, inputs)
    if (!succeeded(reply)) throw new Error(reply.msg ?? '')
    void readQuietly(deviceId)
    return reply
  }

  // ---- Which device each card works on ----

  const cards = new Map<string, CardDevice>()
  /** Card → device, as it was chosen by the user or by itself. It stays as long as the device is there. */
  const chosen = shallowReactive<Record<string, string>>({})
  /** The user's choices of this and of earlier visits. */
  let remembered: Record<string, string> = {}
  /** A card goes to a device of which nothing is known yet. */
  const isDeviceSwitching = ref(false)

  function deviceFor({ id: card, fits }: CardNeeds): CardDevice {
    const choices = computed(() => devices.value.filter((one) => fits(modelOf(one))))
    const current = computed(() => {
      const find = (wanted: string) => choices.value.find(({ id }) => id === wanted)
      const last = find(remembered[card])
      return (
        find(chosen[card]) ?? (isOnline(last) ? last : undefined) ?? choices.value.find(isOnline) ?? choices.value[0]
      )
    })

    async function choose(deviceId: string): Promise<void> {
      const reading = read(deviceId).catch((failure) =>
        showToast({ title: messageOf(failure, ''), type: 'error', simple: true }),
      )
      if (!store.hasSpoken(deviceId)) {
        isDeviceSwitching.value = true
        await reading
        isDeviceSwitching.value = false
      }
      chosen[card] = deviceId
      remembered = { ...remembered, [card]: deviceId }
      saveChoices(host.place(), remembered)
    }

    const device = createCardDevice({
      current: () => current.value,
      model: () => modelOf(current.value),
      choices: () => choices.value,
      choose,
      refresh: readQuietly,
      store,
      write: writeDeviceProperty,
      call: callFunction,
    })
    cards.set(card, device)
    return device
  }

  /** From here on no card leaves its device by itself. */
  function settleCards(): void {
    for (const [card, { id }] of cards) chosen[card] = id
  }

  return {
    devices,
    isDeviceSwitching,
    findDevice,
    modelOf,
    deviceFor,
    /** Card → its device, for a card that must know what another does. */
    cards: cards as ReadonlyMap<string, CardDevice>,
    refresh,

    /** What a device last said of itself; undefined while that is not known. Reactive. */
    latest: store.told,

    /**
     * Takes the space's devices. Settles when their models and values have come; true when all of them did. While the
     * list is only remembered, cards may still go to another device.
     */
    async takeDevices(list: readonly DeviceRecord[], isRemembered = false): Promise<boolean> {
      const isFirst = !devices.value.length
      for (const { id } of devices.value) if (!list.some((one) => one.id === id)) store.forget(id)
      const unread = list.filter(({ id }) => !findDevice(id))
      remembered = recallChoices(host.place())
      for (const { id } of unread) store.restore(id)
      devices.value = list
      socket.follow(list)
      if (isFirst) connect()

      const models = [...new Set(list.map(({ productId }) => productId))].filter(Boolean).map((id) =>
        loadThingModel(id).then(
          () => true,
          (failure) => void log('warn', PLACE, '加载产品物模型失败:', failure),
        ),
      )
      const readings = unread.map(({ id }) => readQuietly(id))
      const hasModels = await Promise.all(models)
      if (!isRemembered) settleCards()
      return [...hasModels, ...(await Promise.all(readings))].every(Boolean)
    },

    /** On every show: the truth by the shortest way, whatever was missed, and a socket that surely works. */
    resume(): void {
      isShown = true
      // What was asked before may never be answered.
      underWay.clear()
      refresh()
      connect()
      clearInterval(timer)
      let last = Date.now()
      timer = setInterval(() => {
        const now = Date.now()
        // Time jumps while the phone sleeps, and connections die.
        if (now - last > 3 * REFRESH) connect()
        else checkSocket()
        last = now
        askUnbidden(refresh)
      }, REFRESH)
    },

    /** On hide: ends the refresh; the socket stays, so that alarms still arrive. */
    suspend(): void {
      isShown = false
      clearInterval(timer)
      // The page is also hidden because its user has signed out.
      if (session === currentSession()) store.save()
    },

    /** On unload. */
    close(): void {
      isShown = false
      clearInterval(timer)
      socket.disconnect()
      store.close()
    },
  }
}

export type DeviceLink = ReturnType<typeof createDeviceLink>
