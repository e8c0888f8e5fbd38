import { refuse } from './area'

/** The days that a call asks for, each as its midnight: one day, its week from Monday, or its month. */
export function daysOf(kind: string, date: string): Date[] {
  const day = new Date(`${date}T00:00`)
  if (Number.isNaN(day.getTime())) refuse(400, '日期不正确')
  const [year, month] = [day.getFullYear(), day.getMonth()]
  const from = (first: number, count: number) =>
    Array.from({ length: count }, (_, i) => new Date(year, month, first + i))
  if (kind === 'week') return from(day.getDate() - ((day.getDay() + 6) % 7), 7)
  if (kind === 'month') return from(1, new Date(year, month + 1, 0).getDate())
  return [day]
}

export const dayAfter = (day: Date) => new Date(day.getFullYear(), day.getMonth(), day.getDate() + 1)

/** Goes with answers about days: the phone may be in another zone. */
export const zoneOfDays = () => ({ timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone })
