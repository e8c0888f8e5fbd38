import { computed, ref, shallowRef } from 'vue'
import {
  addDays,
  addMonths,
  formatDate,
  formatTime,
  isThisYear,
  parseTime,
  getPeriodAround,
  type PeriodUnit,
} from '../../data/general/time-labels'
import { showToast } from '../../shell/overlays'

const PERIOD_UNITS: PeriodUnit[] = ['day', 'week', 'month', 'year']
const TEXTS: Record<PeriodUnit, { label: string; previousText: string; nextText: string; futureError: string }> = {
  day: { label: '日', previousText: '前一天', nextText: '后一天', futureError: '' },
  week: { label: '周', previousText: '上一周', nextText: '下一周', futureError: '不能查看未来周数据' },
  month: { label: '月', previousText: '上一月', nextText: '下一月', futureError: '不能查看未来月数据' },
  year: {
    label: '年',
    previousText: '上一年',
    nextText: '下一年',
    futureError: '年度数据需要整年统计，请查看往年数据',
  },
}

/**
 * Returns the number of the week that contains a date. A week belongs to the year of its Monday, and week 1 begins on
 * the first Monday of the year.
 */
export function getWeek(date: Date): { year: number; week: number } {
  const { start: monday } = getPeriodAround(date, 'week')
  const year = monday.getFullYear()
  // Uses noon, because a day on which the clocks change has 23 or 25 hours.
  const dayOfYear = Math.floor((monday.setHours(12) - new Date(year, 0).getTime()) / 86_400_000)
  return { year, week: Math.floor(dayOfYear / 7) + 1 }
}

function formatPeriod(date: Date, unit: PeriodUnit): string {
  const { year, week } = getWeek(date)
  return {
    day: formatTime(date, isThisYear(date) ? 'M月D日' : 'YYYY/MM/DD'),
    week: `${year}年第${week}周`,
    month: formatTime(date, 'YYYY年M月'),
    year: formatTime(date, 'YYYY年'),
  }[unit]
}

/** Lets the user choose a day, week, month or year. Future periods can't be chosen. */
export function usePeriod() {
  const unit = ref<PeriodUnit>('day')
  const date = shallowRef(new Date())

  /** Shows the current day, week, month or year. */
  function selectUnit(newUnit: PeriodUnit) {
    unit.value = newUnit
    const today = new Date()
    date.value = newUnit === 'month' || newUnit === 'year' ? getPeriodAround(today, newUnit).start : today
  }

  /** Returns the start of the next or the previous period. */
  function getAdjacentDate(direction: 1 | -1): Date {
    const { start } = getPeriodAround(date.value, unit.value)
    if (unit.value === 'day') return addDays(start, direction)
    if (unit.value === 'week') return addDays(start, direction * 7)
    return addMonths(start, unit.value === 'month' ? direction : direction * 12)
  }
  const canGoNext = computed(() => getAdjacentDate(1) <= new Date())
  /** Shows the next or the previous period. If the next one is in the future, explains why it can't be shown. */
  function changePeriod(direction: 1 | -1) {
    if (direction < 0 || canGoNext.value) date.value = getAdjacentDate(direction)
    else if (TEXTS[unit.value].futureError) showToast({ title: TEXTS[unit.value].futureError })
  }

  return {
    tabs: PERIOD_UNITS.map((key) => ({ key, label: TEXTS[key].label })),
    unit,
    date,
    /** Text that is different for each period, for example as the key of a cache. */
    key: computed(() => `${unit.value} ${formatDate(date.value)}`),
    label: computed(() => formatPeriod(date.value, unit.value)),
    texts: computed(() => TEXTS[unit.value]),
    canGoNext,
    selectUnit,
    changePeriod,
    selectDay(day: string) {
      date.value = parseTime(day)!
      showToast({ title: formatTime(day, 'YYYY年M月D日'), duration: 1000 })
    },
  }
}
export type Period = ReturnType<typeof usePeriod>
