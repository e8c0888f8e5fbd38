import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import {
  addDays,
  addMonths,
  formatChatListTime,
  formatDuration,
  formatDate,
  formatExpiryText,
  formatTime,
  formatTimeAgo,
  getWeekNumber,
  getPeriodAround,
  type PeriodUnit,
  type Time,
} from './time-labels'

const now = new Date(2030, 4, 15, 14, 5)
const hour = 3_600_000
const getTimeInHours = (hours: number) => now.getTime() + hours * hour
beforeAll(() => void vi.useFakeTimers({ toFake: ['Date'], now }))
afterAll(() => void vi.useRealTimers())

describe('formats the time of a chat', () => {
  test.each<[string, number | string | null, string]>([
    ['an hour ahead', getTimeInHours(1), '15:05'],
    ['3 hours ago', getTimeInHours(-3), '11:05'],
    ['3 hours ago as text', String(getTimeInHours(-3)), '11:05'],
    ['a date text', '2030-05-15 08:30:00', '08:30'],
    ['30 hours ago', getTimeInHours(-30), '昨天'],
    ['3 days ago', getTimeInHours(-72), '星期日'],
    ['10 days ago', getTimeInHours(-240), '05-05'],
    ['an already formatted day', '昨天', '昨天'],
    ['a time of day', '08:30', '08:30'],
    ['a text that is no time', '刚刚', '刚刚'],
    ['a missing time', null, ''],
  ])('%s', (_, value, label) => expect(formatChatListTime(value)).toBe(label))
})

test.each<[Time, string, string]>([
  [now, 'YYYY-MM-DD HH:mm:ss', '2030-05-15 14:05:00'],
  [getTimeInHours(0), 'YYYY.MM.DD', '2030.05.15'],
  [String(getTimeInHours(0)), 'YYYY年M月D日', '2030年5月15日'],
  ['2030-01-02', 'YYYY/MM/DD HH:mm', '2030/01/02 00:00'],
  ['2030/1/2 7:08', 'MM-DD HH:mm', '01-02 07:08'],
  ['2030-01-02T07:08:09.000', 'YYYY-MM-DDTHH:mm:ss', '2030-01-02T07:08:09'],
  [new Date(2030, 0, 2).toISOString(), 'M月D日', '1月2日'],
  ['2030-02-31', 'YYYY-MM-DD', '2030-02-31'],
  ['长期', 'YYYY-MM-DD', '长期'],
  [0, 'HH:mm', ''],
  ['', 'HH:mm', ''],
  [undefined, 'HH:mm', ''],
])('formats %s with the pattern %s as "%s"', (value, pattern, text) => expect(formatTime(value, pattern)).toBe(text))

test.each([
  [-1, '刚刚'],
  [0.01, '刚刚'],
  [1 / 60, '1分钟前'],
  [1, '1小时前'],
  [167.9, '6天前'],
  [168, '5月8日'],
])('formats a time %f hours ago as "%s"', (age, text) => expect(formatTimeAgo(getTimeInHours(-age))).toBe(text))

test.each<[string, (day: Date) => Date, string]>([
  ['2030-12-31', (day) => addDays(day, 1), '2031-01-01'],
  ['2030-01-31', (day) => addMonths(day, 1), '2030-02-28'],
  ['2032-03-31', (day) => addMonths(day, -1), '2032-02-29'],
  ['2032-02-29', (day) => addMonths(day, 12), '2033-02-28'],
  ['2030-12-05', (day) => addMonths(day, 1), '2031-01-05'],
])('adds days or months to %s with %s: %s', (from, move, to) =>
  expect(formatDate(move(new Date(`${from}T09:00`)))).toBe(to),
)

test.each<[PeriodUnit, string, string]>([
  ['day', '2030-05-15', '2030-05-15'],
  ['week', '2030-05-13', '2030-05-19'],
  ['month', '2030-05-01', '2030-05-31'],
  ['year', '2030-01-01', '2030-12-31'],
])('returns the first and last moment of the current %s: %s to %s', (span, first, last) => {
  const { start, end } = getPeriodAround(now, span)
  const texts = [start, end].map((time) => formatTime(time, 'YYYY-MM-DD HH:mm:ss'))
  expect(texts).toEqual([`${first} 00:00:00`, `${last} 23:59:59`])
})

test('counts Sunday as the last day of a week', () => {
  expect(formatDate(getPeriodAround(new Date(2030, 4, 19), 'week').start)).toBe('2030-05-13')
})

describe('formats an expiry time', () => {
  test.each([
    ['missing', undefined, '永久有效', null],
    ['5000', 5000, '永久有效', null],
    ['more than 100 years ahead', getTimeInHours(24 * 40_000), '永久有效', 40_000],
    ['3 hours ahead', getTimeInHours(3), '明天过期', 1],
    ['30 hours ahead', getTimeInHours(30), '2天后过期', 2],
    ['9 days ahead', getTimeInHours(216), '5月24日过期', 9],
    ['2 days past', getTimeInHours(-48), '已过期', -2],
  ])('%s', (_, time, text, days) =>
    expect(formatExpiryText(time)).toEqual({ text, days, isPermanent: days === null, isExpired: days === -2 }),
  )
})

test.each([
  [new Date(2024, 11, 30), 1],
  [new Date(2021, 0, 1), 53],
  [new Date(2026, 2, 14, 23, 59), 11],
])('returns the week number of %s: %i', (date, week) => expect(getWeekNumber(date)).toBe(week))

test.each([
  [0, '00:00'],
  [65.9, '01:05'],
  [4503, '75:03'],
  [-3, '00:00'],
  [NaN, '00:00'],
])('formats %d seconds as %s', (seconds, text) => expect(formatDuration(seconds)).toBe(text))
