import { refuse } from './routes'

/**
 * Returns the days of a period as dates at midnight: the week from Monday or the month that contains `date`, or only
 * that day.
 */
export function getDaysOfPeriod(period: string, date: string): Date[] {
  const day = new Date(`${date}T00:00`)
  if (Number.isNaN(day.getTime())) refuse(400, '日期不正确')
  const [year, month] = [day.getFullYear(), day.getMonth()]
  const getDaysFrom = (first: number, count: number) =>
    Array.from({ length: count }, (_, i) => new Date(year, month, first + i))
  if (period === 'week') return getDaysFrom(day.getDate() - ((day.getDay() + 6) % 7), 7)
  if (period === 'month') return getDaysFrom(1, new Date(year, month + 1, 0).getDate())
  return [day]
}

export const getNextDay = (day: Date) => new Date(day.getFullYear(), day.getMonth(), day.getDate() + 1)

/**
 * Returns the time zone of the backend. It is part of replies about days, because the phone may be in another time
 * zone.
 */
export const getTimeZone = () => ({ timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone })
