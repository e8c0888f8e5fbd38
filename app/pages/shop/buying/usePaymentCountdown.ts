import { computed, ref } from 'vue'
import { useIntervalWhileShown } from '../../../composables/useAutoRefresh'
import { formatDuration } from '../../../data/general/time-labels'
import { createResponseCache } from '../../../services/response-cache'
import { showToast } from '../../../shell/overlays'
import { onShow } from '../../../shell/page'

/** The user has 15 minutes to pay for an order, and gets a warning 5 minutes before the end. */
const PAYMENT_SECONDS = 900
const WARNING_SECONDS = 300

/** Stores the payment deadline of the latest order, so that a reload doesn't start the countdown again. */
const deadlineCache = createResponseCache('pay_until')

function getPaymentDeadline(orderId: string | undefined): number {
  const cachedDeadline = deadlineCache.getCachedData<{ orderId: string; until: number }>()
  if (orderId && cachedDeadline?.orderId === orderId) return cachedDeadline.until
  const until = Date.now() + PAYMENT_SECONDS * 1000
  deadlineCache.setCachedData({ orderId, until })
  return until
}

/** Counts down the time in which the user can pay for an order. */
export function usePaymentCountdown(orderId: string | undefined) {
  const until = getPaymentDeadline(orderId)
  const getSecondsLeft = () => Math.max(0, Math.ceil((until - Date.now()) / 1000))
  const timeLeft = ref(getSecondsLeft())
  let isStopped = false

  function updateTimeLeft() {
    if (isStopped) return
    const previousTimeLeft = timeLeft.value
    timeLeft.value = getSecondsLeft()
    if (!timeLeft.value) {
      isStopped = true
      showToast({ title: '支付已超时，请返回重新提交订单', duration: 3000 })
    } else if (previousTimeLeft > WARNING_SECONDS && timeLeft.value <= WARNING_SECONDS)
      showToast({ title: '支付即将超时，请尽快完成支付', duration: 3000 })
  }
  useIntervalWhileShown(1000, updateTimeLeft)
  onShow(updateTimeLeft)

  return {
    isUrgent: computed(() => timeLeft.value <= WARNING_SECONDS),
    isOver: computed(() => !timeLeft.value),
    formattedTime: computed(() => formatDuration(timeLeft.value)),
    clearCountdown: () => void (isStopped = true),
  }
}
