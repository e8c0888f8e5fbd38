import { afterEach, expect, test, vi } from 'vitest'
import { overlays } from '../../shell/overlays'
import { usePeriod, getWeek } from './usePeriod'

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
])('%s is in week %i/%i', (day, year, week) => {
  expect(getWeek(new Date(`${day}T09:00`))).toEqual({ year, week })
})

test('goes back to the previous year, but never into the future', () => {
  vi.useFakeTimers({ now: new Date('2025-01-08T10:00'), toFake: ['Date'] })
  const { selectUnit, changePeriod, label, canGoNext, date } = usePeriod()
  expect([label.value, canGoNext.value]).toEqual(['1月8日', false])

  selectUnit('week')
  changePeriod(1)
  expect([label.value, overlays.toast?.title]).toEqual(['2025年第1周', '不能查看未来周数据'])
  changePeriod(-1)
  expect(label.value).toBe('2024年第53周')
  changePeriod(1)
  expect([label.value, canGoNext.value]).toEqual(['2025年第1周', false])

  selectUnit('month')
  changePeriod(-1)
  expect([label.value, date.value.getDate()]).toEqual(['2024年12月', 1])
  selectUnit('year')
  changePeriod(-1)
  expect(label.value).toBe('2024年')
})
