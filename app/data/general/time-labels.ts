/** Milliseconds since the epoch, also as text; a date text; a date. */
export type Time = number | string | Date | null | undefined

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

const LOCAL = /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})(?:[T ](\d{1,2}):(\d{1,2})(?::(\d{1,2})(?:\.\d+)?)?)?$/

/** Null when there is no time, or none that can be read. A date text without a time zone is meant by the phone's clock. */
export function parseTime(value: Time): Date | null {
  if (value === null || value === undefined || Number(value) === 0) return null
  const text = String(value).trim()
  const local = LOCAL.exec(text)?.slice(1).map(Number)
  if (local) {
    const [year, month, day, hour = 0, minute = 0, second = 0] = local.map((part) => part || 0)
    const time = new Date(year, month - 1, day, hour, minute, second)
    return time.getMonth() === month - 1 ? time : null
  }
  const time = new Date(/^-?\d+$/.test(text) ? Number(text) : value)
  return Number.isNaN(time.getTime()) ? null : time
}

/**
 * A time by the phone's clock, for example as "YYYY-MM-DD HH:mm:ss", "YYYY.MM.DD" or "YYYY年M月D日". Nothing reads "";
 * what is no time reads as it came.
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

/** YYYY-MM-DD, as the backend takes a day. */
export const formatDate = (value: Time): string => formatTime(value, 'YYYY-MM-DD')

export const formatHourMinute = (value: Time): string => formatTime(value, 'HH:mm')

export const isThisYear = (value: Time): boolean => parseTime(value)?.getFullYear() === new Date().getFullYear()

/** How long ago something was; from `days` days on, when it was. */
export function formatTimeAgo(value: Time, pattern = 'M月D日', days = 7): string {
  const time = parseTime(value)
  const elapsed = Date.now() - (time?.getTime() ?? 0)
  if (elapsed >= days * DAY) return formatTime(value, pattern)
  if (elapsed < MINUTE) return '刚刚'
  if (elapsed < HOUR) return `${Math.floor(elapsed / MINUTE)}分钟前`
  if (elapsed < DAY) return `${Math.floor(elapsed / HOUR)}小时前`
  return `${Math.floor(elapsed / DAY)}天前`
}

/** How long ago a device told something. */
export const formatMessageTime = (time: number): string => formatTimeAgo(time)

/** 65.9 seconds read "01:05"; minutes do not roll over into hours. */
export function formatClock(value: number): string {
  const seconds = Math.floor(Math.max(0, value || 0))
  return [Math.floor(seconds / 60), seconds % 60].map((part) => `${part}`.padStart(2, '0')).join(':')
}

/** Texts that are labels already, such as "08:30"; not "2030-01-01 08:30". */
const isLabel = (value: Time) =>
  typeof value === 'string' && /:|昨天|今天|星期|月/.test(value) && !/^\d{4}-/.test(value)

/** The time beside a conversation. Counts elapsed time, not calendar days. */
export function formatChatListTime(value: Time): string {
  const time = parseTime(value)
  if (!time || isLabel(value)) return String(value || '')
  const elapsed = Date.now() - time.getTime()
  if (elapsed < DAY) return formatHourMinute(time)
  if (elapsed < 2 * DAY) return '昨天'
  if (elapsed < 7 * DAY) return `星期${'日一二三四五六'[time.getDay()]}`
  return formatTime(time, 'MM-DD')
}

/** Above a stretch of a conversation. Counts calendar days. */
export function formatTimeDivider(time: number): string {
  const today = spanAround(new Date(), 'day').start
  if (time >= today.getTime()) return formatHourMinute(time)
  return formatTime(time, time >= addDays(today, -1).getTime() ? '昨天 HH:mm' : 'M月D日 HH:mm')
}

export interface ExpiryLabel {
  text: string
  isPermanent: boolean
  isExpired: boolean
  /** Days left, rounded up; null for what never expires. */
  days: number | null
}

/** Very small times stand for "never", and whatever lies more than `limit` days ahead reads so too. */
export function formatExpiryText(value: Time, limit = 36_500): ExpiryLabel {
  const expiry = Number(value ?? 0)
  const now = Date.now()
  if (!(expiry > 10_000)) return { text: '永久有效', isPermanent: true, isExpired: false, days: null }
  const isExpired = now > expiry
  const days = Math.ceil((expiry - now) / DAY)
  let text = formatTime(expiry, 'M月D日过期')
  if (days > limit) text = '永久有效'
  else if (isExpired) text = '已过期'
  else if (days <= 0) text = '今天过期'
  else if (days === 1) text = '明天过期'
  else if (days <= 7) text = `${days}天后过期`
  return { text, isPermanent: false, isExpired, days }
}

export function addDays(time: Date, days: number): Date {
  const moved = new Date(time)
  moved.setDate(moved.getDate() + days)
  return moved
}

/** A month after 31 January is the last day of February. */
export function addMonths(time: Date, months: number): Date {
  const month = time.getMonth() + months
  const lastDay = new Date(time.getFullYear(), month + 1, 0).getDate()
  const moved = new Date(time)
  moved.setMonth(month, Math.min(time.getDate(), lastDay))
  return moved
}

export type Span = 'day' | 'week' | 'month' | 'year'

/** The day, week (from Monday), month or year around a time: its first and its last moment. */
export function spanAround(time: Date, span: Span): { start: Date; end: Date } {
  const [year, month, day] = [time.getFullYear(), time.getMonth(), time.getDate()]
  const monday = day - ((time.getDay() + 6) % 7)
  const [start, next] = {
    day: [new Date(year, month, day), new Date(year, month, day + 1)],
    week: [new Date(year, month, monday), new Date(year, month, monday + 7)],
    month: [new Date(year, month), new Date(year, month + 1)],
    year: [new Date(year, 0), new Date(year + 1, 0)],
  }[span]
  return { start, end: new Date(next.getTime() - 1) }
}

/** Weeks go from Monday to Sunday; the first of a year holds 4 January. */
export function getWeekNumber(date: Date): number {
  const thursday = addDays(date, 3 - ((date.getDay() + 6) % 7))
  const dayOfYear = Math.round((thursday.setHours(0, 0, 0, 0) - new Date(thursday.getFullYear(), 0).getTime()) / DAY)
  return Math.floor(dayOfYear / 7) + 1
}
