import { formatTime, formatTimeAgo, type Time } from '../general/time-labels'

/** 1.5k, 1.2w; nothing for none. */
export function formatCount(count: number | null | undefined): string {
  if (!count) return ''
  const short = (unit: number) => (count / unit).toFixed(1).replace('.0', '')
  if (count >= 10_000) return `${short(10_000)}w`
  return count >= 1000 ? `${short(1000)}k` : String(count)
}

/** How pages of the community tell when something was written: the text for no time, and when the date takes over. */
const LABELS = {
  post: { none: '刚刚', days: 7, pattern: 'M-D' },
  article: { none: '', days: 7, pattern: 'YYYY-M-D' },
  question: { none: '', days: 7, pattern: 'YYYY-MM-DD' },
  search: { none: '', days: 30, pattern: 'YYYY-MM-DD' },
}

export function formatWritten(time: Time, kind: keyof typeof LABELS): string {
  const { none, days, pattern } = LABELS[kind]
  // What is no time reads as it came.
  return formatTime(time, pattern) ? formatTimeAgo(time, pattern, days) : none
}
