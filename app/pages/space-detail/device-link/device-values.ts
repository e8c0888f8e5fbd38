import { shallowReactive } from 'vue'
import type { DeviceProperty } from '../../../data/device'
import { isOn, wholeNumber } from './decoders'
import { saveDevicePropertiesToCache } from './property-cache'
import type { DeviceProperties } from './types'

/** A choice that was just told stands so long against reports that left the device before it obeyed. */
const TIME_TO_OBEY = 2000
/** Writing to the phone's storage costs time: once in a while is enough. */
const SAVE_PAUSE = 1000

/** What is on or off, or one of a few; anything else a device may round, or change by itself. */
const isChoice = (property: string, value: unknown) =>
  typeof value === 'boolean' || property === 'light_ctrl_sele_silent'
const choiceOf = (value: unknown) => (isOn(value) ? 1 : wholeNumber(value))

type Values = Record<string, unknown>

/** Orders what is known of one device. Numbers come from one clock that ticks with every event. */
interface History {
  /** When the newest reading that counts was asked for. */
  readAt: number
  /** When a value last came by another way than a reading. */
  changedAt: Map<string, number>
  /** When the newest write that worked was sent. */
  writtenAt: Map<string, number>
  told: Map<string, { choice: number; until: number }>
}

const same = (one: unknown, other: unknown) =>
  one === other || (typeof one === 'object' && JSON.stringify(one) === JSON.stringify(other))

const toProperty = ([property, value]: [string, unknown]): DeviceProperty => ({ property, value })

interface Callbacks {
  /** Values that count have come. */
  onValues: (deviceId: string, properties: DeviceProperties) => void
  /** A report was not believed: the device should be asked again. */
  onDoubt: (deviceId: string) => void
}

/**
 * The latest values of every device, whatever the order in which answers, reports and the outcomes of writes arrive.
 * Reports are gathered until the next frame of the screen, so that a talkative device costs no more than a quiet one.
 */
export function createDeviceValues({ onValues, onDoubt }: Callbacks) {
  const map = shallowReactive<Record<string, DeviceProperties>>({})
  const histories = new Map<string, History>()
  const gathered = new Map<string, Values>()
  const unsaved = new Set<string>()
  const doubts = new Map<string, ReturnType<typeof setTimeout>>()
  let clock = 0
  let frame = 0
  let saveTimer: ReturnType<typeof setTimeout> | undefined

  function historyOf(deviceId: string): History {
    let history = histories.get(deviceId)
    if (!history) {
      history = { readAt: 0, changedAt: new Map(), writtenAt: new Map(), told: new Map() }
      histories.set(deviceId, history)
    }
    return history
  }

  function put(deviceId: string, next: Values): boolean {
    const known = map[deviceId]
    const isNews =
      !known ||
      Object.keys(known).length !== Object.keys(next).length ||
      Object.entries(next).some(([id, value]) => !same(value, known[id]))
    // Nothing is drawn anew for values that are the old ones.
    if (isNews) map[deviceId] = next
    return isNews
  }

  function isBelieved(deviceId: string, property: string, value: unknown): boolean {
    const told = historyOf(deviceId).told.get(property)
    if (!told || told.until <= Date.now() || told.choice === choiceOf(value)) return true
    if (!doubts.has(deviceId)) {
      const ask = () => {
        doubts.delete(deviceId)
        onDoubt(deviceId)
      }
      doubts.set(deviceId, setTimeout(ask, TIME_TO_OBEY))
    }
    return false
  }

  function save(deviceId: string): void {
    unsaved.add(deviceId)
    saveTimer ??= setTimeout(saveAll, SAVE_PAUSE)
  }

  function saveAll(): void {
    clearTimeout(saveTimer)
    saveTimer = undefined
    for (const deviceId of unsaved) if (map[deviceId]) saveDevicePropertiesToCache(deviceId, map[deviceId])
    unsaved.clear()
  }

  /** Lets what was gathered count now. */
  function flush(): void {
    cancelAnimationFrame(frame)
    frame = 0
    for (const [deviceId, properties] of [...gathered]) {
      gathered.delete(deviceId)
      const { changedAt } = historyOf(deviceId)
      for (const property of Object.keys(properties)) changedAt.set(property, ++clock)
      put(deviceId, { ...map[deviceId], ...properties })
      save(deviceId)
      onValues(deviceId, properties)
    }
  }

  /** Call it when the reading is asked for, and the result with the answer: true when it brought something new. */
  function beginReading(deviceId: string): (list: readonly DeviceProperty[]) => boolean {
    flush()
    const askedAt = ++clock
    return (list) => {
      flush()
      const history = historyOf(deviceId)
      if (history.readAt > askedAt) return false
      history.readAt = askedAt
      const known = map[deviceId] ?? {}
      const next: Values = {}
      for (const { property, value } of list) if (property) next[property] = value
      // Whatever changed since the question is newer than the answer.
      for (const property of new Set([...Object.keys(next), ...history.changedAt.keys()])) {
        const isOutdated = (history.changedAt.get(property) ?? 0) > askedAt
        if ((isOutdated || !isBelieved(deviceId, property, next[property])) && property in known) {
          next[property] = known[property]
        }
      }
      const isNews = put(deviceId, next)
      save(deviceId)
      onValues(deviceId, next)
      return isNews
    }
  }

  return {
    map: map as Readonly<Record<string, DeviceProperties>>,

    report(deviceId: string, properties: DeviceProperties): void {
      const believed = Object.entries(properties).filter(([id, value]) => isBelieved(deviceId, id, value))
      if (!believed.length) return
      gathered.set(deviceId, Object.assign(gathered.get(deviceId) ?? {}, Object.fromEntries(believed)))
      frame ||= requestAnimationFrame(flush)
    },

    beginReading,

    /** Call it when a write is sent, and the result with its outcome; `after` is the device as the answer tells it. */
    beginWrite(deviceId: string, property: string, value: unknown): (hasWorked: boolean, after?: Values) => void {
      const take = beginReading(deviceId)
      const sentAt = ++clock
      const { told, writtenAt, changedAt } = historyOf(deviceId)
      const order = { choice: choiceOf(value), until: Infinity }
      if (isChoice(property, value)) told.set(property, order)
      return (hasWorked, after) => {
        if (told.get(property) === order) {
          if (hasWorked) order.until = Date.now() + TIME_TO_OBEY
          else told.delete(property)
        }
        if (!hasWorked || (writtenAt.get(property) ?? 0) > sentAt) return
        writtenAt.set(property, sentAt)
        changedAt.set(property, ++clock)
        put(deviceId, { ...map[deviceId], [property]: value })
        // One setting may change others: another lamp shines in a colour of its own.
        if (after) take(Object.entries({ ...map[deviceId], ...after, [property]: value }).map(toProperty))
      }
    },

    /** Values of an earlier visit stand in until the device itself has said something. */
    restore(deviceId: string, properties: DeviceProperties): void {
      map[deviceId] ??= properties
    },

    forget(deviceId: string): void {
      delete map[deviceId]
      histories.delete(deviceId)
      gathered.delete(deviceId)
    },

    saveAll,

    close(): void {
      saveAll()
      cancelAnimationFrame(frame)
      for (const timer of doubts.values()) clearTimeout(timer)
    },
  }
}
