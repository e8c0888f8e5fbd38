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
/** How many years back the user can go in the date picker. */
const MAX_YEARS_BACK = 10

/** The day, week or month that the page shows. It is never in the future. */
export function usePeriod() {
  const currentTimeRange = ref<HistoryRange>('day')
  const today = shallowRef(toBackendTime())
  const selectedDate = shallowRef(today.value)

  const isToday = (date: Date) => formatDate(date) === formatDate(today.value)
  /**
   * Whether the user has selected today instead of an earlier day. If they return to the page on another day, that day
   * is selected automatically.
   */
  let isFollowingToday = true
  function updateToday() {
    today.value = toBackendTime()
    if (isFollowingToday) selectedDate.value = today.value
  }
  onShow(updateToday)
  watch(() => formatDate(toBackendTime()), updateToday)
  // At midnight, only makes the next day available. The selected day doesn't change while the user is looking at it.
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

  function selectDate(date: Date) {
    selectedDate.value = date > today.value ? today.value : date
    isFollowingToday = isToday(selectedDate.value)
  }
  function changePeriod(direction: 1 | -1) {
    const date = selectedDate.value
    if (currentTimeRange.value === 'month') selectDate(addMonths(date, direction))
    else selectDate(addDays(date, currentTimeRange.value === 'week' ? direction * 7 : direction))
  }

  return {
    timeTabs: (['day', 'week', 'month'] as const).map((key) => ({ key, label: UNITS[key] })),
    currentTimeRange,
    selectedDate,
    currentDateText,
    canGoNext,
    prevDateText: computed(() => `前一${UNITS[currentTimeRange.value]}`),
    nextDateText: computed(() => `后一${UNITS[currentTimeRange.value]}`),
    goPrevDate: () => changePeriod(-1),
    goNextDate: () => canGoNext.value && changePeriod(1),
    pickerRange: computed(() => ({
      start: `${today.value.getFullYear() - MAX_YEARS_BACK}-01-01`,
      end: formatTime(today.value, 'YYYY-MM-DD'),
    })),
    confirmDatePicker: (date: string) => selectDate(parseTime(date)!),
  }
}
