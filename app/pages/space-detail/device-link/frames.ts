import type { ThingEvent } from '../../../data/devices/device'
import { getEventConfig } from '../../../data/devices/device-messages'

/** A device's event as the user sees it. */
export interface DeviceNotice {
  type: 'warning' | 'emergency'
  title: string
  content: string
  eventId: string
  deviceName: string
  /** The event as it came. */
  data: unknown
}

/** The same alarm, as the user reads it. */
export const isSameAlarm = (one: DeviceNotice, other: DeviceNotice) =>
  one.deviceName === other.deviceName && one.eventId === other.eventId

/** What arrives over the device socket. */
export interface DeviceFrame {
  topic?: unknown
  payload?: Record<string, unknown>
  data?: Record<string, unknown>
  headers?: { deviceName?: string }
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const bodyOf = ({ payload, data }: DeviceFrame): Record<string, unknown> => payload ?? data ?? {}

/** Topics begin with /device/<product>/<device>/. */
export const deviceOfTopic = (topic: string): string | undefined => /^\/device\/[^/]+\/([^/]+)\//.exec(topic)?.[1]

export function propertiesOf(frame: DeviceFrame): Record<string, unknown> | null {
  const body = bodyOf(frame)
  const properties = body.properties ?? body
  return isRecord(properties) ? properties : null
}

const UNITS: Record<string, string> = {
  temperature: '°C',
  temp: '°C',
  tds: ' ppm',
  humidity: '%',
  water_level: '%',
  light: ' lux',
}
const NO_READINGS = ['timestamp', 'time', 'deviceId', 'productId', 'eventId']

/** Readings as one text: "Temp: 28.5°C, Water Level: 35%". */
export function formatEventData(readings: unknown): string {
  if (!isRecord(readings)) return ''
  return Object.entries(readings)
    .filter(([key, value]) => value !== undefined && value !== null && !NO_READINGS.includes(key))
    .map(([key, value]) => {
      const label = key.replaceAll('_', ' ').replace(/\b\w/g, (letter) => letter.toUpperCase())
      return `${label}: ${value}${UNITS[key.toLowerCase()] ?? ''}`
    })
    .join(', ')
}

const TITLES = { warning: '警告', emergency: '紧急告警' }

const REPEAT_WINDOW = 3000
const FORGET_AFTER = 10_000

/** The device that an event came from, as far as it is known. */
interface Source {
  name: string
  events: readonly ThingEvent[]
}

/** An event as the user sees it; null for one that nobody must know of. `body` is the event as it came. */
export function noticeOf(source: Source, eventId: string, body: Record<string, unknown> = {}): DeviceNotice | null {
  const { name, description, level } = getEventConfig(eventId, source.events)
  if (level !== 'warning' && level !== 'emergency') return null
  const details = formatEventData(body.data)
  const text = details ? `${name} | ${details}` : description ? `${name}: ${description}` : name
  const { name: deviceName } = source
  return { type: level, title: TITLES[level], content: `[${deviceName}] ${text}`, eventId, deviceName, data: body }
}

/** Turns events into notices, one of several that say the same. */
export function createEventReader(sourceOf: (deviceId: string) => Source) {
  /** Device and event → when it was last taken. */
  const eventCache = new Map<string, number>()

  function isRepeated(key: string): boolean {
    const now = Date.now()
    if (now - (eventCache.get(key) ?? -Infinity) < REPEAT_WINDOW) return true
    eventCache.set(key, now)
    for (const [other, time] of eventCache) if (now - time > FORGET_AFTER) eventCache.delete(other)
    return false
  }

  return function read(frame: DeviceFrame): DeviceNotice | null {
    const body = bodyOf(frame)
    const eventId = String(body.eventId ?? body.event ?? '')
    const deviceId = deviceOfTopic(String(frame.topic)) ?? 'unknown'
    if (isRepeated(`${deviceId}_${eventId}`)) return null

    const { name, events } = sourceOf(deviceId)
    const headers = isRecord(body.headers) ? (body.headers as DeviceFrame['headers']) : undefined
    const deviceName = headers?.deviceName || frame.headers?.deviceName || name || '设备'
    return noticeOf({ name: deviceName, events }, eventId, body)
  }
}
