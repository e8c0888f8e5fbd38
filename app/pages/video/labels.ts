/** 415, 1.1k, 2.3w */
export function formatCount(count: number): string {
  if (count >= 10_000) return `${(count / 10_000).toFixed(1)}w`
  if (count >= 1000) return `${(count / 1000).toFixed(1)}k`
  return String(count)
}

const HOUR = 60
const DAY = 24 * HOUR

/** How long ago a "YYYY-MM-DD HH:mm" was; after a week its date. */
export function formatTime(publishTime: string): string {
  // Older phones read it only with a T.
  const minutes = Math.floor((Date.now() - new Date(publishTime.replace(' ', 'T')).getTime()) / 60_000)
  if (minutes < HOUR) return `${minutes}分钟前`
  if (minutes < DAY) return `${Math.floor(minutes / HOUR)}小时前`
  if (minutes < 7 * DAY) return `${Math.floor(minutes / DAY)}天前`
  return publishTime.split(' ')[0]
}
