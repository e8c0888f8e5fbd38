import { computed, ref } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { useRecord } from '../../composables/useRecord'
import { useAutoRefresh } from '../../composables/useAutoRefresh'
import { getCheckInSummary, checkInToday, type SignInSummary } from '../../data/users/points'
import type { ResponseCache } from '../../services/response-cache'
import { useAskUser } from '../../shell/overlays'
import { storage } from '../../shell/storage'
import type { PointsBalance } from './usePointsBalance'

const STORAGE_KEY = 'sign_in_data'
const DEFAULT_REWARD = 10

interface StoredCheckIns {
  /** The id of the user, because somebody else may sign in on this phone later. */
  userId: unknown
  /**
   * The day when this record was stored, in the format of `Date.toDateString()`. Empty if the user had not checked in
   * on that day.
   */
  lastSignInDate: string
  consecutiveDays: number
  totalDay: number
  todaySignIn: boolean
}
const getToday = () => new Date().toDateString()

/**
 * Reads the user's check-ins from the phone. Calculates `todaySignIn` again, because they may have been stored on an
 * earlier day.
 */
function readStoredCheckIns(): SignInSummary | undefined {
  const storedData = storage.get<StoredCheckIns>(STORAGE_KEY)
  if (!storedData || storedData.userId !== storage.get('user_id')) return undefined
  const { lastSignInDate, consecutiveDays, totalDay } = storedData
  return { todaySignIn: lastSignInDate === getToday(), continuousDay: consecutiveDays, totalDay }
}

function storeCheckIns({ todaySignIn, continuousDay = 0, totalDay = 0 }: SignInSummary) {
  const storedData: StoredCheckIns = {
    userId: storage.get('user_id'),
    lastSignInDate: todaySignIn ? getToday() : '',
    consecutiveDays: continuousDay,
    totalDay,
    todaySignIn: !!todaySignIn,
  }
  storage.trySet(STORAGE_KEY, storedData)
}

/** Provides the daily check-in, for which the user gets points. */
export function useDailyCheckIn(balance: PointsBalance) {
  const askUser = useAskUser()
  const summary = useRecord(getCheckInSummary, {
    cache: { getCachedData: readStoredCheckIns, setCachedData: storeCheckIns } as ResponseCache,
  })
  useAutoRefresh(() => summary)

  const hasSignedToday = computed(() => !!summary.data.value?.todaySignIn)
  const consecutiveDays = computed(() => summary.data.value?.continuousDay ?? 0)
  const totalDay = computed(() => summary.data.value?.totalDay ?? 0)
  /**
   * The points for today's check-in. This is an estimate until the backend returns the real number after the check-in.
   */
  const signInPoints = ref(DEFAULT_REWARD)

  /** Checks in for today and shows how many points the user gets for it. */
  async function checkInAndShowPoints() {
    if (hasSignedToday.value) return
    const isDone = await sendOrShowError(
      async () => {
        const reply = await checkInToday()
        if (reply.data) signInPoints.value = reply.data.point || DEFAULT_REWARD
        return reply.data ? reply : {}
      },
      { loading: '签到中...', failed: '签到失败，请重试', refused: '签到响应数据格式错误' },
    )
    if (!isDone) {
      // The check-in may have succeeded although no reply has arrived. So load the check-ins again.
      await summary.refresh()
      if (hasSignedToday.value) await balance.refresh()
      return
    }
    balance.addPoints(signInPoints.value)
    summary.change({ todaySignIn: true, continuousDay: consecutiveDays.value + 1, totalDay: totalDay.value + 1 })
    await summary.refresh()
    await askUser({
      title: '签到成功',
      content: `恭喜你获得 ${signInPoints.value} 积分！已连续签到 ${consecutiveDays.value} 天`,
      icon: 'ri:checkbox-circle-line',
      confirmText: '太棒了',
      showCancel: false,
      maskClosable: false,
    })
  }

  return {
    isKnown: summary.isKnown,
    hasSignedToday,
    consecutiveDays,
    totalDay,
    signInPoints,
    handleSignIn: checkInAndShowPoints,
  }
}
