import { formatTime, formatTimeAgo, type Time } from '../general/time-labels'

/** Shortens a large number, such as 1500 to "1.5k" and 12000 to "1.2w". Returns an empty text for 0. */
export function formatCount(count: number | null | undefined): string {
  if (!count) return ''
  const formatCountInUnits = (unit: number) => (count / unit).toFixed(1).replace('.0', '')
  if (count >= 10_000) return `${formatCountInUnits(10_000)}w`
  return count >= 1000 ? `${formatCountInUnits(1000)}k` : String(count)
}

/**
 * How to show the time of each kind of text. A time within the last `days` days is shown relative to now, such as
 * "3天前" (3 days ago). An older time is formatted with `pattern`. If the time is missing, `none` is shown.
 */
const TIME_FORMATS = {
  post: { none: '刚刚', days: 7, pattern: 'M-D' },
  article: { none: '', days: 7, pattern: 'YYYY-M-D' },
  question: { none: '', days: 7, pattern: 'YYYY-MM-DD' },
  search: { none: '', days: 30, pattern: 'YYYY-MM-DD' },
}

/** Formats the time at which a post, an answer or a comment was written. */
export function formatPublicationTime(time: Time, timeFormat: keyof typeof TIME_FORMATS): string {
  const { none, days, pattern } = TIME_FORMATS[timeFormat]
  // `formatTimeAgo` returns a text unchanged if it isn't a valid time.
  return formatTime(time, pattern) ? formatTimeAgo(time, pattern, days) : none
}
