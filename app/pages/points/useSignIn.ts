import { computed, ref } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { useRecord } from '../../composables/useRecord'
import { useAutoRefresh } from '../../composables/useAutoRefresh'
import { getSignInSummary, checkInToday, type SignInSummary } from '../../data/users/points'
import type { ResponseCache } from '../../services/response-cache'
import { useAskUser } from '../../shell/overlays'
import { storage } from '../../shell/storage'
import type { Balance } from './useBalance'

const KEY = 'sign_in_data'
const DEFAULT_REWARD = 10

interface StoredSignIns {
  /** A user's days say nothing of the next user of this phone. */
  userId: unknown
  /** As `Date` writes a day; empty when the user had not signed in by then. */
  lastSignInDate: string
  consecutiveDays: number
  totalDay: number
  todaySignIn: boolean
}
const today = () => new Date().toDateString()

/** What is true today of what was stored perhaps yesterday. */
const copy = {
  get() {
    const kept = storage.get<StoredSignIns>(KEY)
    if (!kept || kept.userId !== storage.get('user_id')) return undefined
    const { lastSignInDate, consecutiveDays, totalDay } = kept
    return { todaySignIn: lastSignInDate === today(), continuousDay: consecutiveDays, totalDay }
  },
  set({ todaySignIn, continuousDay = 0, totalDay = 0 }: SignInSummary) {
    const kept: StoredSignIns = {
      userId: storage.get('user_id'),
      lastSignInDate: todaySignIn ? today() : '',
      consecutiveDays: continuousDay,
      totalDay,
      todaySignIn: !!todaySignIn,
    }
    storage.trySet(KEY, kept)
  },
} as ResponseCache

/** Signing in once a day for points. */
export function useSignIn(balance: Balance) {
  const askUser = useAskUser()
  const summary = useRecord(getSignInSummary, { cache: copy })
  useAutoRefresh(() => summary)

  const hasSignedToday = computed(() => !!summary.data.value?.todaySignIn)
  const consecutiveDays = computed(() => summary.data.value?.continuousDay ?? 0)
  const totalDay = computed(() => summary.data.value?.totalDay ?? 0)
  /** The reward, as far as one can know it before. */
  const signInPoints = ref(DEFAULT_REWARD)

  async function handleSignIn() {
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
      // It may have worked, now or earlier today, and only the answer was lost.
      await summary.refresh()
      if (hasSignedToday.value) await balance.refresh()
      return
    }
    balance.change(signInPoints.value)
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

  return { isKnown: summary.isKnown, hasSignedToday, consecutiveDays, totalDay, signInPoints, handleSignIn }
}
