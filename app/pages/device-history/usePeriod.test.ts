import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { getReadings } from '../../data/devices/device-history'
import { toBackendTime } from '../../data/general/backend-time-zone'
import { formatHourMinute } from '../../data/general/time-labels'
import { simulatedPhone } from '../../shell/simulated-phone'
import { stubBackend } from '../../testing/backend'
import { mountComponent, mountPage } from '../../testing/mount'
import { usePeriod } from './usePeriod'

// A Saturday.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2025, 2, 15, 14) }))
afterEach(() => void vi.useRealTimers())

function createPeriod(range: 'day' | 'week' | 'month', date?: string) {
  let period!: ReturnType<typeof usePeriod>
  mountComponent({ setup: () => ((period = usePeriod()), () => null) })
  if (date) period.confirmDatePicker(date)
  period.currentTimeRange.value = range
  return period
}

it.each([
  ['day', '2025-03-05', '3月5日', true],
  ['day', '2025-03-15', '3月15日', false],
  ['day', '2023-03-05', '2023/03/05', true],
  ['week', '2025-03-10', '2025年第11周', false],
  ['week', '2025-03-09', '2025年第10周', true],
  ['month', '2025-03-01', '2025年3月', false],
  ['month', '2024-12-31', '2024年12月', true],
] as const)('shows a %s around %s as %s', (range, date, text, canGoNext) => {
  const period = createPeriod(range, date)
  expect([period.currentDateText.value, period.canGoNext.value]).toEqual([text, canGoNext])
})

it('selects no date after today', () => {
  const period = createPeriod('month', '2025-01-31')
  period.goNextDate()
  expect(period.selectedDate.value.getDate()).toBe(28)
  period.goNextDate()
  period.goNextDate()
  period.currentTimeRange.value = 'day'
  expect(period.currentDateText.value).toBe('3月15日')
  period.goNextDate()
  expect(period.currentDateText.value).toBe('3月15日')
})

it('selects the new day when the user returns after midnight, unless they had selected an earlier day', async () => {
  let period!: ReturnType<typeof usePeriod>
  mountPage({ setup: () => ((period = usePeriod()), () => null) })
  await vi.waitFor(() => expect(period.currentDateText.value).toBe('3月15日'))
  const returnOnDay = (day: number) => {
    simulatedPhone.hideApp()
    vi.setSystemTime(new Date(2025, 2, day, 7))
    simulatedPhone.showApp()
  }
  returnOnDay(16)
  expect([period.currentDateText.value, period.canGoNext.value]).toEqual(['3月16日', false])
  period.goPrevDate()
  returnOnDay(17)
  expect([period.currentDateText.value, period.canGoNext.value]).toEqual(['3月15日', true])
})

it('uses the time zone of the backend, not of the phone', async () => {
  vi.setSystemTime(new Date(2025, 2, 15, 23, 30))
  const period = createPeriod('day')
  expect(period.currentDateText.value).toBe('3月15日')
  // The time zone in which each day begins first.
  const data = { timeZone: 'Pacific/Kiritimati', xAxis: [] }
  stubBackend({ 'POST /app-api/iot/device/a/properties/agg/bytypemutil': { code: 0, data } })
  await getReadings('a', 'day', period.selectedDate.value)
  await vi.waitFor(() => expect(period.currentDateText.value).toBe('3月16日'))
  expect(period.canGoNext.value).toBe(false)
  expect(formatHourMinute(toBackendTime(Date.UTC(2025, 2, 15, 18, 5)))).toBe('08:05')
})
