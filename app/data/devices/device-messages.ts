import type { DeviceLogRecord, ThingEvent } from './device'
import { formatTime, parseTime } from '../general/time-labels'
import { atHome } from '../general/home-clock'

/** What the app tells of devices: events as they happen, and what was done with a device. */

/** One entry in a list of messages. */
export interface MessageHistoryEntry {
  id: number | string
  title: string
  type: string
  content: string
  /** Milliseconds since the epoch. */
  timestamp: number
  read: boolean
  /** Made from the device's log. */
  isDeviceLog?: boolean
  eventId?: string
  deviceName?: string
  /** The event as it came. */
  data?: unknown
}

// ---- Events -------------------------------------------------------------------------------------------------------

const EVENT_NAMES: Record<string, string> = {
  device_error: '设备故障',
  device_fault: '设备故障',
  device_alarm: '设备告警',
  sensor_error: '传感器异常',
  water_leak: '漏水告警',
  over_temperature: '温度过高',
  low_water: '水位过低',
}

const RANKS: Record<string, number> = { warn: 1, warning: 1, emergency: 2 }
const rankOf = (level: string) => RANKS[level] ?? 0

function inferEventLevel(eventId: string): 'info' | 'warning' | 'emergency' {
  if (/emergency|alarm|leak|critical|error|fault/i.test(eventId)) return 'emergency'
  return /warn|over_|low_|abnormal/i.test(eventId) ? 'warning' : 'info'
}

/** What an event is called and how grave it is; its id may say more than its definition, if there is one. */
export function eventConfigOf(eventId: string, events: readonly ThingEvent[]) {
  const inferred = inferEventLevel(eventId)
  const known = events.find(({ id }) => id === eventId)
  if (!known) return { id: eventId, name: EVENT_NAMES[eventId] ?? eventId, description: '', level: inferred }
  const level = known.level || 'info'
  return {
    id: eventId,
    name: known.name || eventId,
    description: known.description ?? '',
    level: rankOf(inferred) > rankOf(level) ? inferred : level,
  }
}

// ---- Looks --------------------------------------------------------------------------------------------------------

interface MessageLook {
  icon: string
  color: string
}

const BLUE = '#5a9bff'
const LOOKS: Record<string, MessageLook> = {
  property: { icon: 'ri:dashboard-3-line', color: BLUE },
  status: { icon: 'ri:wifi-line', color: BLUE },
  info: { icon: 'ri:information-line', color: BLUE },
  success: { icon: 'ri:checkbox-circle-line', color: '#22c55e' },
  warning: { icon: 'ri:alert-line', color: '#ef4444' },
  emergency: { icon: 'ri:error-warning-line', color: '#dc2626' },
  error: { icon: 'ri:close-circle-line', color: '#ef4444' },
}
const PLAIN: MessageLook = { icon: 'ri:notification-3-line', color: BLUE }

export const lookOfMessage = (type: string): MessageLook => LOOKS[type] ?? PLAIN

// ---- Logs ---------------------------------------------------------------------------------------------------------

const LOG_TYPES: Record<string, string> = {
  WRITE_PROPERTY: '设置属性',
  INVOKE_FUNCTION: '调用功能',
  READ_PROPERTY: '读取属性',
}

function formatLogValue(value: unknown): string {
  if (typeof value === 'boolean') return value ? '开启' : '关闭'
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** Some logs tell in words what was done, others as a record or its JSON text. */
export function formatLogContent(content: unknown): string {
  let told = content ?? '操作记录'
  if (typeof told === 'string') {
    try {
      told = JSON.parse(told)
    } catch {
      return told as string
    }
  }
  if (typeof told !== 'object' || !told) return String(told)
  const members = Object.entries(told).filter(([, value]) => value !== undefined && value !== null && value !== '')
  return members.map(([name, value]) => `${name}：${formatLogValue(value)}`).join('，') || JSON.stringify(told)
}

export const entryOfLog = ({ id, type, content, createTime }: DeviceLogRecord): MessageHistoryEntry => ({
  id: id ?? JSON.stringify([createTime, type, content]),
  title: LOG_TYPES[type] ?? (type || '设备操作'),
  type: LOG_TYPES[type] ?? (type || '操作'),
  content: formatLogContent(content),
  timestamp: parseTime(createTime)?.getTime() ?? Date.now(),
  read: true,
  isDeviceLog: true,
})

/** Everything that is known of a message, as the text of a dialog. */
export function detailsOfMessage({ timestamp, deviceName, eventId, content, data }: MessageHistoryEntry): string {
  const parts = [
    `时间: ${formatTime(atHome(timestamp), 'YYYY-MM-DD HH:mm:ss')}`,
    deviceName && `设备: ${deviceName}`,
    eventId && `事件ID: ${eventId}`,
    content && `内容: ${content}`,
    data && Object.keys(data).length && `详细信息:\n${JSON.stringify(data, null, 2)}`,
  ]
  return parts.filter(Boolean).join('\n\n')
}
