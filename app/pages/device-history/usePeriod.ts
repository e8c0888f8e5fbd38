import { computed, ref, shallowRef, watch } from 'vue'
import { useIntervalWhileShown } from '../../composables/useAutoRefresh'
import type { HistoryRange } from '../../data/devices/device-history'
import { toBackendTime } from '../../data/general/backend-time-zone'
import {
  addDays,
  addMonths,
  formatDate,
  formatTime,
  getWeekNumber,
  parseTime,
  getPeriodAround,
} from '../../data/general/time-labels'
import { onShow } from '../../shell/page'

const UNITS = { day: '天', week: '周', month: '月' }
/** How far back the picker goes. */
const YEARS = 10

/** The day, week or month that the page shows; never one that is still to come. */
export function usePeriod() {
  const currentTimeRange = ref<HistoryRange>('day')
  const today = shallowRef(toBackendTime())
  const selectedDate = shallowRef(today.value)

  const isToday = (date: Date) => formatDate(date) === formatDate(today.value)
  /** Who has not turned to an earlier day and comes back on another finds that one. */
  let staysOnToday = true
  function turnToToday() {
    today.value = toBackendTime()
    if (staysOnToday) selectedDate.value = today.value
  }
  onShow(turnToToday)
  watch(() => formatDate(toBackendTime()), turnToToday)
  // At midnight nothing changes under somebody's eyes, but there is a day after this one.
  useIntervalWhileShown(60_000, () => void (isToday(toBackendTime()) || (today.value = toBackendTime())))

  const currentDateText = computed(() => {
    const date = selectedDate.value
    const isThisYear = date.getFullYear() === today.value.getFullYear()
    if (currentTimeRange.value === 'day') return formatTime(date, isThisYear ? 'M月D日' : 'YYYY/MM/DD')
    if (currentTimeRange.value === 'month') return formatTime(date, 'YYYY年M月')
    return `${date.getFullYear()}年第${getWeekNumber(date)}周`
  })

  const canGoNext = computed(
    () => getPeriodAround(selectedDate.value, currentTimeRange.value).end < getPeriodAround(today.value, 'day').start,
  )

  function select(date: Date) {
    selectedDate.value = date > today.value ? today.value : date
    staysOnToday = isToday(selectedDate.value)
  }
  function step(by: 1 | -1) {
    const date = selectedDate.value
    if (currentTimeRange.value === 'month') select(addMonths(date, by))
    else select(addDays(date, currentTimeRange.value === 'week' ? by * 7 : by))
  }

  return {
    timeTabs: (['day', 'week', 'month'] as const).map((key) => ({ key, label: UNITS[key] })),
    currentTimeRange,
    selectedDate,
    currentDateText,
    canGoNext,
    prevDateText: computed(() => `前一${UNITS[currentTimeRange.value]}`),
    nextDateText: computed(() => `后一${UNITS[currentTimeRange.value]}`),
    goPrevDate: () => step(-1),
    goNextDate: () => canGoNext.value && step(1),
    pickerRange: computed(() => ({
      start: `${today.value.getFullYear() - YEARS}-01-01`,
      end: formatTime(today.value, 'YYYY-MM-DD'),
    })),
    confirmDatePicker: (date: string) => select(parseTime(date)!),
  }
}
