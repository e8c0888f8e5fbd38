type Time = number | string | Date | null | undefined

const DAY = 86_400_000
const two = (value: number) => String(value).padStart(2, '0')
const hourMinute = (time: Date) => `${two(time.getHours())}:${two(time.getMinutes())}`

/** Milliseconds since the epoch, also as text, or a date text. */
function readTime(value: Time): Date {
  if (typeof value !== 'string') return new Date(value!)
  // Older phones read "2030-01-01 08:00" only with a T.
  return new Date(/^\d+$/.test(value) ? Number(value) : value.trim().replace(' ', 'T'))
}

/** YYYY-MM-DD by the phone's own clock. */
export const formatDate = (time: Date): string =>
  `${time.getFullYear()}-${two(time.getMonth() + 1)}-${two(time.getDate())}`

/** HH:mm, or "" without a time. */
export function formatHourMinute(value: Time): string {
  const time = readTime(value)
  return !value || Number.isNaN(time.getTime()) ? '' : hourMinute(time)
}

/** Texts that are labels already, such as "08:30"; not "2030-01-01 08:30". */
const isLabel = (value: Time) =>
  typeof value === 'string' && /:|昨天|今天|星期|月/.test(value) && !/^\d{4}-/.test(value)

/** The time beside a conversation. Counts elapsed time, not calendar days. */
export function formatChatListTime(value: Time): string {
  if (!value) return ''
  const time = readTime(value)
  if (isLabel(value) || Number.isNaN(time.getTime())) return String(value)
  const elapsed = Date.now() - time.getTime()
  if (elapsed < DAY) return hourMinute(time)
  if (elapsed < 2 * DAY) return '昨天'
  if (elapsed < 7 * DAY) return `星期${'日一二三四五六'[time.getDay()]}`
  return `${two(time.getMonth() + 1)}-${two(time.getDate())}`
}

/** How long ago a device told something. */
export function formatMessageTime(time: number): string {
  const minutes = Math.floor((Date.now() - time) / 60_000)
  if (minutes < 1) return '刚刚'
  if (minutes < 60) return `${minutes}分钟前`
  if (minutes < 24 * 60) return `${Math.floor(minutes / 60)}小时前`
  if (minutes < 7 * 24 * 60) return `${Math.floor(minutes / 60 / 24)}天前`
  const date = new Date(time)
  return `${date.getMonth() + 1}月${date.getDate()}日`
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
  const time = new Date(expiry)
  let text = `${time.getMonth() + 1}月${time.getDate()}日过期`
  if (days > limit) text = '永久有效'
  else if (isExpired) text = '已过期'
  else if (days <= 0) text = '今天过期'
  else if (days === 1) text = '明天过期'
  else if (days <= 7) text = `${days}天后过期`
  return { text, isPermanent: false, isExpired, days }
}
