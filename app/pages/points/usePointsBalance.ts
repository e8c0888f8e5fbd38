import { computed, onScopeDispose } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { useAutoRetry } from '../../composables/useAutoRefresh'
import { loadUser, type StoredUser } from '../../data/users/user'
import { getUserInfo, onUserInfoChange, patchUserInfo } from '../../services/session'
import type { ResponseCache } from '../../services/response-cache'
import { onShow } from '../../shell/page'

const userCache = { getCachedData: getUserInfo, setCachedData: patchUserInfo } as ResponseCache

/** Provides the user's points. They are a field of the user record that is stored on the phone. */
export function usePointsBalance() {
  const user = useRecord<StoredUser>(loadUser, { cache: userCache })
  /** Undefined if the points are not loaded yet. */
  const userPoints = computed(() => user.data.value?.point)

  function showStoredPointsOrLoad() {
    user.showCachedRecord()
    if (userPoints.value === undefined) void user.refresh()
  }
  onShow(showStoredPointsOrLoad)
  useAutoRetry(() => user)
  onScopeDispose(onUserInfoChange(user.showCachedRecord))

  /** Adds points to the balance, or subtracts them if the number is negative. */
  function addPoints(points: number) {
    if (userPoints.value !== undefined) patchUserInfo({ point: userPoints.value + points })
    // The points are not loaded yet. Request them again, because a running request may not contain this change.
    else void user.refresh()
  }

  return { userPoints, addPoints, refresh: user.refresh }
}
export type PointsBalance = ReturnType<typeof usePointsBalance>
