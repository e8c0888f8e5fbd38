import { afterEach, expect, test, vi } from 'vitest'
import { overlays } from '../../shell/overlays'
import { usePeriod, weekOf } from './usePeriod'

afterEach(() => vi.useRealTimers())

test.each([
  ['2024-01-01', 2024, 1],
  ['2024-12-31', 2024, 53],
  ['2025-01-05', 2024, 53],
  ['2025-01-06', 2025, 1],
  ['2025-12-31', 2025, 52],
  ['2026-01-01', 2025, 52],
  ['2023-01-01', 2022, 52],
  ['2025-07-28', 2025, 30],
])('%s lies in week %i/%i', (day, year, week) => {
  expect(weekOf(new Date(`${day}T09:00`))).toEqual({ year, week })
})

test('periods go back across a new year, and never into the future', () => {
  vi.useFakeTimers({ now: new Date('2025-01-08T10:00'), toFake: ['Date'] })
  const { choose, step, label, canGoNext, date } = usePeriod()
  expect([label.value, canGoNext.value]).toEqual(['1月8日', false])

  choose('week')
  step(1)
  expect([label.value, overlays.toast?.title]).toEqual(['2025年第1周', '不能查看未来周数据'])
  step(-1)
  expect(label.value).toBe('2024年第53周')
  step(1)
  expect([label.value, canGoNext.value]).toEqual(['2025年第1周', false])

  choose('month')
  step(-1)
  expect([label.value, date.value.getDate()]).toEqual(['2024年12月', 1])
  choose('year')
  step(-1)
  expect(label.value).toBe('2024年')
})
