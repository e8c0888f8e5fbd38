import type { DeviceLogRecord, ThingEvent } from './device'
import { formatTime, parseTime } from '../general/time-labels'
import { toBackendTime } from '../general/backend-time-zone'

/** Formats messages about devices: events that they report, and entries of their logs. */

/** An entry in a list of messages. */
export interface MessageHistoryEntry {
  id: number | string
  title: string
  type: string
  content: string
  /** Milliseconds since the epoch. */
  timestamp: number
  read: boolean
  /** True if the message comes from the log of the device, not from an event. */
  isDeviceLog?: boolean
  eventId?: string
  deviceName?: string
  /** Data that the device sent with the event. */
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

const LEVEL_RANKS: Record<string, number> = { warn: 1, warning: 1, emergency: 2 }
const getEventLevelRank = (level: string) => LEVEL_RANKS[level] ?? 0

function inferEventLevel(eventId: string): 'info' | 'warning' | 'emergency' {
  if (/emergency|alarm|leak|critical|error|fault/i.test(eventId)) return 'emergency'
  return /warn|over_|low_|abnormal/i.test(eventId) ? 'warning' : 'info'
}

/**
 * Returns the name, description and level of an event. If the id of the event suggests a higher level than its
 * definition in the thing model, the higher level is used.
 */
export function getEventConfig(eventId: string, eventDefinitions: readonly ThingEvent[]) {
  const inferredLevel = inferEventLevel(eventId)
  const definition = eventDefinitions.find(({ id }) => id === eventId)
  if (!definition) return { id: eventId, name: EVENT_NAMES[eventId] ?? eventId, description: '', level: inferredLevel }
  const level = definition.level || 'info'
  return {
    id: eventId,
    name: definition.name || eventId,
    description: definition.description ?? '',
    level: getEventLevelRank(inferredLevel) > getEventLevelRank(level) ? inferredLevel : level,
  }
}

// ---- Icons and colours --------------------------------------------------------------------------------------------

interface MessageStyle {
  icon: string
  color: string
}

const BLUE = '#5a9bff'
const MESSAGE_STYLES: Record<string, MessageStyle> = {
  property: { icon: 'ri:dashboard-3-line', color: BLUE },
  status: { icon: 'ri:wifi-line', color: BLUE },
  info: { icon: 'ri:information-line', color: BLUE },
  success: { icon: 'ri:checkbox-circle-line', color: '#22c55e' },
  warning: { icon: 'ri:alert-line', color: '#ef4444' },
  emergency: { icon: 'ri:error-warning-line', color: '#dc2626' },
  error: { icon: 'ri:close-circle-line', color: '#ef4444' },
}
const DEFAULT_STYLE: MessageStyle = { icon: 'ri:notification-3-line', color: BLUE }

export const getMessageStyle = (messageType: string): MessageStyle => MESSAGE_STYLES[messageType] ?? DEFAULT_STYLE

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

/** Formats the content of a log entry. The content can be plain text, JSON text or an object. */
export function formatLogContent(content: unknown): string {
  let parsed = content ?? '操作记录'
  if (typeof parsed === 'string') {
    try {
      parsed = JSON.parse(parsed)
    } catch {
      return parsed as string
    }
  }
  if (typeof parsed !== 'object' || !parsed) return String(parsed)
  const fields = Object.entries(parsed).filter(([, value]) => value !== undefined && value !== null && value !== '')
  return fields.map(([name, value]) => `${name}：${formatLogValue(value)}`).join('，') || JSON.stringify(parsed)
}

export const toMessageEntry = ({ id, type, content, createTime }: DeviceLogRecord): MessageHistoryEntry => ({
  id: id ?? JSON.stringify([createTime, type, content]),
  title: LOG_TYPES[type] ?? (type || '设备操作'),
  type: LOG_TYPES[type] ?? (type || '操作'),
  content: formatLogContent(content),
  timestamp: parseTime(createTime)?.getTime() ?? Date.now(),
  read: true,
  isDeviceLog: true,
})

/** Formats all details of a message as the text of a dialog. */
export function formatMessageDetails({ timestamp, deviceName, eventId, content, data }: MessageHistoryEntry): string {
  const parts = [
    `时间: ${formatTime(toBackendTime(timestamp), 'YYYY-MM-DD HH:mm:ss')}`,
    deviceName && `设备: ${deviceName}`,
    eventId && `事件ID: ${eventId}`,
    content && `内容: ${content}`,
    data && Object.keys(data).length && `详细信息:\n${JSON.stringify(data, null, 2)}`,
  ]
  return parts.filter(Boolean).join('\n\n')
}
