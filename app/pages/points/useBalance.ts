import { computed, onScopeDispose } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { useAutoRetry } from '../../composables/useAutoRefresh'
import { loadUser, type StoredUser } from '../../data/users/user'
import { getUserInfo, onUserInfoChange, patchUserInfo } from '../../services/session'
import type { ResponseCache } from '../../services/response-cache'
import { onShow } from '../../shell/page'

const copy = { get: getUserInfo, set: patchUserInfo } as ResponseCache

/** The user's points: a field of the record that the phone keeps of its user. */
export function useBalance() {
  const user = useRecord<StoredUser>(loadUser, { cache: copy })
  /** Undefined while nobody knows them. */
  const userPoints = computed(() => user.data.value?.point)

  onShow(() => {
    user.showCachedRecord()
    if (userPoints.value === undefined) void user.refresh()
  })
  useAutoRetry(() => user)
  onScopeDispose(onUserInfoChange(user.showCachedRecord))

  function change(by: number) {
    if (userPoints.value !== undefined) patchUserInfo({ point: userPoints.value + by })
    // An answer that is still on its way does not count the change.
    else void user.refresh()
  }

  return { userPoints, change, refresh: user.refresh }
}
export type Balance = ReturnType<typeof useBalance>
