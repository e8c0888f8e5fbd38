import type { ThingEvent } from '../../../data/devices/device'
import { getEventConfig } from '../../../data/devices/device-messages'

/** A warning about a device event, as the user sees it. */
export interface DeviceNotice {
  type: 'warning' | 'emergency'
  title: string
  content: string
  eventId: string
  deviceName: string
  /** The event as the device has sent it. */
  data: unknown
}

/** Whether two notices report the same event of the same device. */
export const isSameAlarm = (alarm: DeviceNotice, otherAlarm: DeviceNotice) =>
  alarm.deviceName === otherAlarm.deviceName && alarm.eventId === otherAlarm.eventId

/** A message that arrives over the device websocket. */
export interface DeviceFrame {
  topic?: unknown
  payload?: Record<string, unknown>
  data?: Record<string, unknown>
  headers?: { deviceName?: string }
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const getMessageBody = ({ payload, data }: DeviceFrame): Record<string, unknown> => payload ?? data ?? {}

/** Finds the device id in a topic, which begins with `/device/<product>/<device>/`. */
export const findDeviceId = (topic: string): string | undefined => /^\/device\/[^/]+\/([^/]+)\//.exec(topic)?.[1]

/** Returns the property values in a message, or null if there are none. */
export function findPropertyValues(frame: DeviceFrame): Record<string, unknown> | null {
  const body = getMessageBody(frame)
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
/** Fields of an event that are not readings. */
const IGNORED_KEYS = ['timestamp', 'time', 'deviceId', 'productId', 'eventId']

/** Formats the readings of an event as one text: "Temp: 28.5°C, Water Level: 35%". */
export function formatEventData(eventData: unknown): string {
  if (!isRecord(eventData)) return ''
  return Object.entries(eventData)
    .filter(([key, value]) => value !== undefined && value !== null && !IGNORED_KEYS.includes(key))
    .map(([key, value]) => {
      const label = key.replaceAll('_', ' ').replace(/\b\w/g, (letter) => letter.toUpperCase())
      return `${label}: ${value}${UNITS[key.toLowerCase()] ?? ''}`
    })
    .join(', ')
}

const TITLES = { warning: '警告', emergency: '紧急告警' }

/** An event that a device repeats within this time is ignored. */
const REPEAT_WINDOW_MS = 3000
const MAX_CACHE_AGE_MS = 10_000

/** The device that has sent an event. The name is "" for an unknown device. */
interface EventDevice {
  name: string
  events: readonly ThingEvent[]
}

/**
 * Creates a notice for a device event. Returns null if the event is neither a warning nor an emergency. `body` is the
 * event as the device has sent it.
 */
export function createEventNotice(
  device: EventDevice,
  eventId: string,
  body: Record<string, unknown> = {},
): DeviceNotice | null {
  const { name, description, level } = getEventConfig(eventId, device.events)
  if (level !== 'warning' && level !== 'emergency') return null
  const details = formatEventData(body.data)
  const text = details ? `${name} | ${details}` : description ? `${name}: ${description}` : name
  const { name: deviceName } = device
  return { type: level, title: TITLES[level], content: `[${deviceName}] ${text}`, eventId, deviceName, data: body }
}

/** Creates a function that converts event messages into notices. It returns null for repeated and harmless events. */
export function createEventParser(getDevice: (deviceId: string) => EventDevice) {
  /** Time of the last event, by device id and event id. */
  const eventCache = new Map<string, number>()

  function isRepeatedEvent(eventKey: string): boolean {
    const now = Date.now()
    if (now - (eventCache.get(eventKey) ?? -Infinity) < REPEAT_WINDOW_MS) return true
    eventCache.set(eventKey, now)
    for (const [cachedKey, time] of eventCache) if (now - time > MAX_CACHE_AGE_MS) eventCache.delete(cachedKey)
    return false
  }

  return function parseEvent(frame: DeviceFrame): DeviceNotice | null {
    const body = getMessageBody(frame)
    const eventId = String(body.eventId ?? body.event ?? '')
    const deviceId = findDeviceId(String(frame.topic)) ?? 'unknown'
    if (isRepeatedEvent(`${deviceId}_${eventId}`)) return null

    const { name, events } = getDevice(deviceId)
    const headers = isRecord(body.headers) ? (body.headers as DeviceFrame['headers']) : undefined
    const deviceName = headers?.deviceName || frame.headers?.deviceName || name || '设备'
    return createEventNotice({ name: deviceName, events }, eventId, body)
  }
}
