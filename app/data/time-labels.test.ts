import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { formatChatListTime, formatExpiryText, formatHourMinute, formatMessageTime } from './time-labels'

const now = new Date(2030, 4, 15, 14, 5)
const hour = 3_600_000
const at = (hours: number) => now.getTime() + hours * hour
beforeAll(() => void vi.useFakeTimers({ toFake: ['Date'], now }))
afterAll(() => void vi.useRealTimers())

describe('beside a conversation', () => {
  test.each<[string, number | string | null, string]>([
    ['an hour ahead', at(1), '15:05'],
    ['3 hours ago', at(-3), '11:05'],
    ['the same as text', String(at(-3)), '11:05'],
    ['a date text', '2030-05-15 08:30:00', '08:30'],
    ['30 hours ago', at(-30), '昨天'],
    ['3 days ago', at(-72), '星期日'],
    ['10 days ago', at(-240), '05-05'],
    ['a label', '昨天', '昨天'],
    ['a time of day', '08:30', '08:30'],
    ['no time at all', '刚刚', '刚刚'],
    ['nothing', null, ''],
  ])('%s', (_, value, label) => expect(formatChatListTime(value)).toBe(label))
})

test.each([
  [0.01, '刚刚'],
  [1 / 60, '1分钟前'],
  [1, '1小时前'],
  [167.9, '6天前'],
  [168, '5月8日'],
])('a message %f hours old', (age, label) => expect(formatMessageTime(at(-age))).toBe(label))

describe('of an expiry', () => {
  test.each([
    ['missing', undefined, '永久有效', null],
    ['5000', 5000, '永久有效', null],
    ['a century and more', at(24 * 40_000), '永久有效', 40_000],
    ['3 hours ahead', at(3), '明天过期', 1],
    ['30 hours ahead', at(30), '2天后过期', 2],
    ['9 days ahead', at(216), '5月24日过期', 9],
    ['2 days past', at(-48), '已过期', -2],
  ])('%s', (_, time, text, days) =>
    expect(formatExpiryText(time)).toEqual({ text, days, isPermanent: days === null, isExpired: days === -2 }),
  )
})

test.each([
  [at(0), '14:05'],
  ['2030-05-15T07:08:00', '07:08'],
  [0, ''],
  ['', ''],
])('%s o’clock', (value, text) => expect(formatHourMinute(value)).toBe(text))
