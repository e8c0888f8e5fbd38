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

const TEXTS: Record<PeriodUnit, { label: string; before: string; after: string; future: string }> = {
  day: { label: '日', before: '前一天', after: '后一天', future: '' },
  week: { label: '周', before: '上一周', after: '下一周', future: '不能查看未来周数据' },
  month: { label: '月', before: '上一月', after: '下一月', future: '不能查看未来月数据' },
  year: { label: '年', before: '上一年', after: '下一年', future: '年度数据需要整年统计，请查看往年数据' },
}

/** A week belongs to the year of its Monday; the first one of a year begins on its first Monday. */
export function weekOf(date: Date): { year: number; week: number } {
  const { start: monday } = getPeriodAround(date, 'week')
  const year = monday.getFullYear()
  // Noon, because days around a change of the clocks are shorter or longer.
  const dayOfYear = Math.floor((monday.setHours(12) - new Date(year, 0).getTime()) / 86_400_000)
  return { year, week: Math.floor(dayOfYear / 7) + 1 }
}

function labelOf(date: Date, span: PeriodUnit): string {
  const { year, week } = weekOf(date)
  return {
    day: formatTime(date, isThisYear(date) ? 'M月D日' : 'YYYY/MM/DD'),
    week: `${year}年第${week}周`,
    month: formatTime(date, 'YYYY年M月'),
    year: formatTime(date, 'YYYY年'),
  }[span]
}

/** The day, week, month or year on show; never one that is still to come. */
export function usePeriod() {
  const span = ref<PeriodUnit>('day')
  const date = shallowRef(new Date())

  function choose(chosen: PeriodUnit) {
    span.value = chosen
    const today = new Date()
    date.value = chosen === 'month' || chosen === 'year' ? getPeriodAround(today, chosen).start : today
  }

  function moved(by: 1 | -1): Date {
    const { start } = getPeriodAround(date.value, span.value)
    if (span.value === 'day') return addDays(start, by)
    if (span.value === 'week') return addDays(start, by * 7)
    return addMonths(start, span.value === 'month' ? by : by * 12)
  }
  const canGoNext = computed(() => moved(1) <= new Date())
  function step(by: 1 | -1) {
    if (by < 0 || canGoNext.value) date.value = moved(by)
    else if (TEXTS[span.value].future) showToast({ title: TEXTS[span.value].future })
  }

  return {
    tabs: (['day', 'week', 'month', 'year'] as const).map((key) => ({ key, label: TEXTS[key].label })),
    span,
    date,
    /** Tells one period from another. */
    key: computed(() => `${span.value} ${formatDate(date.value)}`),
    label: computed(() => labelOf(date.value, span.value)),
    texts: computed(() => TEXTS[span.value]),
    canGoNext,
    choose,
    step,
    pickDay(day: string) {
      date.value = parseTime(day)!
      showToast({ title: formatTime(day, 'YYYY年M月D日'), duration: 1000 })
    },
  }
}
export type Period = ReturnType<typeof usePeriod>
