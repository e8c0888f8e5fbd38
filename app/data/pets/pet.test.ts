import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ageOf } from './pet'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2025, 2, 1), toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

test.each([
  ['2025-03-31', '0个月'],
  ['2024-01-31', '1岁2个月'],
  ['2023-03-15', '2岁'],
  ['2024-12-31', '3个月'],
  ['', '未知'],
])('somebody born on %s is %s old', (birthday, age) => expect(ageOf(birthday)).toBe(age))
