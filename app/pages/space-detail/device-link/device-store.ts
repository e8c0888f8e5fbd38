import { shallowReactive } from 'vue'
import type { DeviceProperty } from '../../../data/devices/device'
import { cacheDeviceValues, findCachedDeviceValues, toValuesById } from '../../../data/devices/device-value-cache'
import { isKnownProperty, PROPERTIES } from './properties'

type Values = Record<string, unknown>

/**
 * How long an order is shown while the device still reports something else. It may take that long to obey, or to report
 * that it did.
 */
const TIME_TO_OBEY = 10_000

export const LAMP = 'light_ctrl_sele_silent'
/** Each lamp has a light of its own. */
export const OF_LAMP = ['light_on', 'light_brightness', 'light_color', 'light_custom_color', 'favorite_color_index']

const readable = (property: string, value: unknown) =>
  isKnownProperty(property) ? PROPERTIES[property].read(value) : value
/** Devices say the same in several ways. */
export const isSame = (property: string, one: unknown, other: unknown) =>
  JSON.stringify(readable(property, one)) === JSON.stringify(readable(property, other))

/** What the user wants of one property. */
interface Order {
  key: string
  /** By the store's clock. What the device answers to an earlier reading does not tell whether it obeys. */
  placedAt: number
  value: unknown
  /** What was wanted before: it counts again when the device refuses this. */
  before?: Order
  /** Nothing else was wanted shortly before. A device that got several orders may still report the earlier ones. */
  isOnly: boolean
  isTaken?: boolean
  isObeyed?: boolean
  isOver?: boolean
  timer?: ReturnType<typeof setTimeout>
}

/** What a device itself has said. */
interface Told {
  values: Values
  /** When each value was asked for or reported, by a clock that counts events: an older one never replaces a newer. */
  times: Record<string, number>
  /** When it was last asked with success, in milliseconds since the epoch; 0 for never. */
  readAt: number
}

/**
 * The values of all devices: what they say, and over it what the user has just ordered. An order is shown at once. It
 * goes when the device refuses, when it reports that it has obeyed, or after ten seconds.
 */
export function createDeviceStore() {
  const devices = shallowReactive(new Map<string, Told>())
  const orders = shallowReactive(new Map<string, Order>())
  let clock = 0

  const keyOf = (deviceId: string, property: string) => `${deviceId} ${property}`

  function toldBy(deviceId: string): Told {
    let told = devices.get(deviceId)
    if (!told) {
      told = shallowReactive<Told>({ values: shallowReactive<Values>({}), times: {}, readAt: 0 })
      devices.set(deviceId, told)
    }
    return told
  }

  // ---- Orders ----

  function end(order: Order): void {
    clearTimeout(order.timer)
    order.isOver = true
    let top = orders.get(order.key)
    while (top?.isOver) top = top.before
    if (top) orders.set(order.key, top)
    else orders.delete(order.key)
  }

  function endOrdersOfLamp(deviceId: string): void {
    for (const property of OF_LAMP) {
      for (let order = orders.get(keyOf(deviceId, property)); order; order = orders.get(order.key)) end(order)
    }
  }

  function place(deviceId: string, property: string, value: unknown): Order {
    const key = keyOf(deviceId, property)
    const before = orders.get(key)
    const order: Order = { key, placedAt: ++clock, value, before, isOnly: !before }
    orders.set(key, order)
    if (property === LAMP) endOrdersOfLamp(deviceId)
    return order
  }

  /** From here on only time, or the device itself, ends the order. */
  function keep(order: Order): void {
    order.before = undefined
    order.isTaken = true
    if (order.isObeyed) end(order)
    else if (!order.isOver) order.timer = setTimeout(() => end(order), TIME_TO_OBEY)
  }

  // ---- What devices say ----

  /** True when it was news. */
  function take(deviceId: string, values: Values, time: number): boolean {
    const told = toldBy(deviceId)
    let isNews = false
    for (const [property, value] of Object.entries(values)) {
      if ((told.times[property] ?? 0) > time) continue
      told.times[property] = time
      if (property in told.values && isSame(property, value, told.values[property])) continue
      told.values[property] = value
      isNews = true
    }
    return isNews
  }

  function hear(deviceId: string, said: Values, time: number): boolean {
    const lamp = orders.get(keyOf(deviceId, LAMP))?.value ?? toldBy(deviceId).values[LAMP]
    const isOtherLamp = LAMP in said && lamp !== undefined && !isSame(LAMP, said[LAMP], lamp)
    // The device still speaks of the lamp before: what it says of the light is not about the one that was chosen.
    const isLate = isOtherLamp && orders.has(keyOf(deviceId, LAMP))
    const values = isLate ? Object.fromEntries(Object.entries(said).filter(([id]) => !OF_LAMP.includes(id))) : said
    // Somebody else chose another lamp: what was ordered of the last one no longer counts.
    if (isOtherLamp && !isLate) endOrdersOfLamp(deviceId)

    const obeyed: Order[] = []
    for (const [property, value] of Object.entries(values)) {
      const order = orders.get(keyOf(deviceId, property))
      if (!order?.isOnly || time < order.placedAt || !isSame(property, value, order.value)) continue
      // What it said before the order is no sign of obedience.
      order.isObeyed ||= order.isTaken || !isSame(property, value, toldBy(deviceId).values[property])
      if (order.isTaken) obeyed.push(order)
    }
    const isNews = take(deviceId, values, time)
    obeyed.forEach(end)
    return isNews
  }

  return {
    /** What a card shows; undefined for what is not known. Reactive. */
    shown(deviceId: string, property: string): unknown {
      const order = orders.get(keyOf(deviceId, property))
      return order ? order.value : devices.get(deviceId)?.values[property]
    },

    /** What the device itself last said, whatever was ordered since. */
    told: (deviceId: string, property: string): unknown => devices.get(deviceId)?.values[property],

    hasSpoken: (deviceId: string): boolean => !!devices.get(deviceId)?.readAt,

    report: (deviceId: string, values: Values): boolean => hear(deviceId, values, ++clock),

    /** Call it when a device is asked, and the result with its answer: true when that brought news. */
    beginReading(deviceId: string): (list: readonly DeviceProperty[]) => boolean {
      const askedAt = ++clock
      return (list) => {
        const values = toValuesById(list)
        const told = toldBy(deviceId)
        for (const property of Object.keys(told.values)) {
          if (!(property in values) && (told.times[property] ?? 0) <= askedAt) delete told.values[property]
        }
        told.readAt = Date.now()
        return hear(deviceId, values, askedAt)
      }
    },

    /** Shows what the user is choosing, before anything is sent. */
    draft: (deviceId: string, property: string, value: unknown): void => keep(place(deviceId, property, value)),

    /** Shows an order at once. `follows` is what else the device will report when it has obeyed. */
    order(deviceId: string, property: string, value: unknown, follows: Values = {}) {
      const sentAt = ++clock
      const wanted = { ...follows, [property]: value }
      const placed = Object.entries(wanted).map((one) => place(deviceId, ...one))
      return {
        /** `after` is the device as its answer tells it, if it does. */
        taken(after: Values = {}): void {
          take(deviceId, { ...after, ...wanted }, sentAt)
          placed.forEach(keep)
        },
        refused: (): void => placed.forEach(end),
        /** The device itself says so. */
        isObeyed: (): boolean => placed.every((one) => !!one.isObeyed),
      }
    },

    /** Values of an earlier visit stand in until the device itself has said something. */
    restore(deviceId: string): void {
      const known = devices.has(deviceId) ? null : findCachedDeviceValues(deviceId)
      if (!known) return
      take(deviceId, known.properties, 0)
      toldBy(deviceId).readAt = known.timestamp
    },

    save(): void {
      for (const [deviceId, { values, readAt }] of devices) {
        if (readAt) cacheDeviceValues(deviceId, values, readAt)
      }
    },

    forget: (deviceId: string): boolean => devices.delete(deviceId),

    close(): void {
      for (const order of orders.values()) clearTimeout(order.timer)
    },
  }
}

export type DeviceStore = ReturnType<typeof createDeviceStore>
