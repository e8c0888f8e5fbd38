/** A time as milliseconds since the epoch (a number or a text), as a date text or as a `Date`. */
export type Time = number | string | Date | null | undefined

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

const LOCAL_TIME = /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})(?:[T ](\d{1,2}):(\d{1,2})(?::(\d{1,2})(?:\.\d+)?)?)?$/

/**
 * Parses a time. Returns null if it is missing or invalid. A date text without a time zone is read in the time zone of
 * the phone.
 */
export function parseTime(value: Time): Date | null {
  if (value === null || value === undefined || Number(value) === 0) return null
  const text = String(value).trim()
  const local = LOCAL_TIME.exec(text)?.slice(1).map(Number)
  if (local) {
    const [year, month, day, hour = 0, minute = 0, second = 0] = local.map((part) => part || 0)
    const time = new Date(year, month - 1, day, hour, minute, second)
    return time.getMonth() === month - 1 ? time : null
  }
  const time = new Date(/^-?\d+$/.test(text) ? Number(text) : value)
  return Number.isNaN(time.getTime()) ? null : time
}

/**
 * Formats a time in the time zone of the phone, for example as "YYYY-MM-DD HH:mm:ss", "YYYY.MM.DD" or "YYYY年M月D日".
 * Returns an empty text for a missing time, and an invalid time unchanged.
 */
export function formatTime(value: Time, pattern: string): string {
  const time = parseTime(value)
  if (!time) return Number(value ?? 0) === 0 ? '' : String(value)
  const parts: Record<string, number> = {
    YYYY: time.getFullYear(),
    M: time.getMonth() + 1,
    D: time.getDate(),
    H: time.getHours(),
    m: time.getMinutes(),
    s: time.getSeconds(),
  }
  return pattern.replace(/YYYY|([MDHms])\1?/g, (part, letter?: string) =>
    String(parts[letter ?? part]).padStart(part.length, '0'),
  )
}

/** Formats a date as YYYY-MM-DD, which the backend expects in requests. */
export const formatDate = (value: Time): string => formatTime(value, 'YYYY-MM-DD')

export const formatHourMinute = (value: Time): string => formatTime(value, 'HH:mm')

export const isThisYear = (value: Time): boolean => parseTime(value)?.getFullYear() === new Date().getFullYear()

/**
 * Formats how long ago a time was, such as "5分钟前" (5 minutes ago). After `maxDaysAgo` days, formats the date
 * instead.
 */
export function formatTimeAgo(value: Time, datePattern = 'M月D日', maxDaysAgo = 7): string {
  const time = parseTime(value)
  const elapsed = Date.now() - (time?.getTime() ?? 0)
  if (elapsed >= maxDaysAgo * DAY) return formatTime(value, datePattern)
  if (elapsed < MINUTE) return '刚刚'
  if (elapsed < HOUR) return `${Math.floor(elapsed / MINUTE)}分钟前`
  if (elapsed < DAY) return `${Math.floor(elapsed / HOUR)}小时前`
  return `${Math.floor(elapsed / DAY)}天前`
}

/** Formats how long ago a device sent a message. */
export const formatMessageTime = (time: number): string => formatTimeAgo(time)

/** Formats seconds as minutes and seconds, such as "01:05" for 65.9. The minutes can be more than 59. */
export function formatDuration(totalSeconds: number): string {
  const seconds = Math.floor(Math.max(0, totalSeconds || 0))
  return [Math.floor(seconds / 60), seconds % 60].map((part) => `${part}`.padStart(2, '0')).join(':')
}

/**
 * Whether a text is already formatted for users, such as "08:30". False for a complete date, such as "2030-01-01
 * 08:30".
 */
const isFormattedTime = (value: Time) =>
  typeof value === 'string' && /:|昨天|今天|星期|月/.test(value) && !/^\d{4}-/.test(value)

/**
 * Formats the time of a chat in the chat list. "昨天" (yesterday) means 24 to 48 hours ago, not the previous calendar
 * day.
 */
export function formatChatListTime(value: Time): string {
  const time = parseTime(value)
  if (!time || isFormattedTime(value)) return String(value || '')
  const elapsed = Date.now() - time.getTime()
  if (elapsed < DAY) return formatHourMinute(time)
  if (elapsed < 2 * DAY) return '昨天'
  if (elapsed < 7 * DAY) return `星期${'日一二三四五六'[time.getDay()]}`
  return formatTime(time, 'MM-DD')
}

/** Formats the time above a group of chat messages. "昨天" (yesterday) means the previous calendar day. */
export function formatTimeDivider(messageTime: number): string {
  const today = getPeriodAround(new Date(), 'day').start
  if (messageTime >= today.getTime()) return formatHourMinute(messageTime)
  return formatTime(messageTime, messageTime >= addDays(today, -1).getTime() ? '昨天 HH:mm' : 'M月D日 HH:mm')
}

export interface ExpiryLabel {
  text: string
  isPermanent: boolean
  isExpired: boolean
  /** Remaining days, rounded up. Null if it never expires. */
  days: number | null
}

/**
 * Formats the time at which something expires. If the time is missing or very small, such as 0, or more than
 * `permanentAfterDays` days ahead, the text is "永久有效" (valid forever).
 */
export function formatExpiryText(expiryTime: Time, permanentAfterDays = 36_500): ExpiryLabel {
  const expiry = Number(expiryTime ?? 0)
  const now = Date.now()
  if (!(expiry > 10_000)) return { text: '永久有效', isPermanent: true, isExpired: false, days: null }
  const isExpired = now > expiry
  const days = Math.ceil((expiry - now) / DAY)
  let text = formatTime(expiry, 'M月D日过期')
  if (days > permanentAfterDays) text = '永久有效'
  else if (isExpired) text = '已过期'
  else if (days <= 0) text = '今天过期'
  else if (days === 1) text = '明天过期'
  else if (days <= 7) text = `${days}天后过期`
  return { text, isPermanent: false, isExpired, days }
}

export function addDays(time: Date, days: number): Date {
  const result = new Date(time)
  result.setDate(result.getDate() + days)
  return result
}

/**
 * Adds months to a date. If the new month has fewer days, uses its last day: one month after 31 January is 28 or 29
 * February.
 */
export function addMonths(time: Date, months: number): Date {
  const month = time.getMonth() + months
  const lastDay = new Date(time.getFullYear(), month + 1, 0).getDate()
  const result = new Date(time)
  result.setMonth(month, Math.min(time.getDate(), lastDay))
  return result
}

export type PeriodUnit = 'day' | 'week' | 'month' | 'year'

/**
 * Returns the first and the last moment of the day, week, month or year that contains `time`. Weeks begin on Monday.
 */
export function getPeriodAround(time: Date, unit: PeriodUnit): { start: Date; end: Date } {
  const [year, month, day] = [time.getFullYear(), time.getMonth(), time.getDate()]
  const monday = day - ((time.getDay() + 6) % 7)
  const [start, next] = {
    day: [new Date(year, month, day), new Date(year, month, day + 1)],
    week: [new Date(year, month, monday), new Date(year, month, monday + 7)],
    month: [new Date(year, month), new Date(year, month + 1)],
    year: [new Date(year, 0), new Date(year + 1, 0)],
  }[unit]
  return { start, end: new Date(next.getTime() - 1) }
}

/** Returns the number of a week in its year. Weeks begin on Monday, and the first week contains 4 January. */
export function getWeekNumber(date: Date): number {
  const thursday = addDays(date, 3 - ((date.getDay() + 6) % 7))
  const dayOfYear = Math.round((thursday.setHours(0, 0, 0, 0) - new Date(thursday.getFullYear(), 0).getTime()) / DAY)
  return Math.floor(dayOfYear / 7) + 1
}
