import { computed, ref } from 'vue'
import { useIntervalWhileShown } from '../../../composables/useAutoRefresh'
import { formatDuration } from '../../../data/general/time-labels'
import { createResponseCache } from '../../../services/response-cache'
import { showToast } from '../../../shell/overlays'
import { onShow } from '../../../shell/page'

/** Seconds. */
const TIME_TO_PAY = 900
const WARNING = 300

/** The order that is being paid, and when its time ends: a reload gives no more of it. */
const copy = createResponseCache('pay_until')

function deadlineOf(orderId: string | undefined): number {
  const known = copy.get<{ orderId: string; until: number }>()
  if (orderId && known?.orderId === orderId) return known.until
  const until = Date.now() + TIME_TO_PAY * 1000
  copy.set({ orderId, until })
  return until
}

/** Counts down to the moment from which on the order can no longer be paid. */
export function usePayTime(orderId: string | undefined) {
  const until = deadlineOf(orderId)
  const secondsLeft = () => Math.max(0, Math.ceil((until - Date.now()) / 1000))
  const timeLeft = ref(secondsLeft())
  let isStopped = false

  function tick() {
    if (isStopped) return
    const before = timeLeft.value
    timeLeft.value = secondsLeft()
    if (!timeLeft.value) {
      isStopped = true
      showToast({ title: '支付已超时，请返回重新提交订单', duration: 3000 })
    } else if (before > WARNING && timeLeft.value <= WARNING)
      showToast({ title: '支付即将超时，请尽快完成支付', duration: 3000 })
  }
  useIntervalWhileShown(1000, tick)
  onShow(tick)

  return {
    isUrgent: computed(() => timeLeft.value <= WARNING),
    isOver: computed(() => !timeLeft.value),
    formattedTime: computed(() => formatDuration(timeLeft.value)),
    clearCountdown: () => void (isStopped = true),
  }
}
