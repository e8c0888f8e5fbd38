import { computed, onScopeDispose, ref, watch } from 'vue'
import { loadUser, type StoredUser } from '../data/users/user'
import { cacheImage } from '../services/image-cache'
import { getUserInfo, isLoggedIn as isSignedIn, onSessionEnd, onUserInfoChange } from '../services/session'
import type { ResponseCache } from '../services/response-cache'
import { storage } from '../shell/storage'
import { useRecord } from './useRecord'
import { useAutoRetry } from './useAutoRefresh'

const userCache = {
  getCachedData: getUserInfo,
  setCachedData: (user) => storage.trySet('user_info', user),
} as ResponseCache

/** Returns the record of the signed-in user: first the stored one, then the current one from the backend. */
export function useAccount() {
  const isLoggedIn = ref(isSignedIn())
  const user = useRecord<StoredUser>(loadUser, { cache: userCache })
  useAutoRetry(() => user)
  watch(() => user.data.value?.avatar, cacheImage)

  /** Updates `isLoggedIn`, and loads the record of a signed-in user again. */
  function updateLoginStatusAndUser() {
    isLoggedIn.value = isSignedIn()
    if (isLoggedIn.value && !user.isLoading.value) void user.refresh()
  }
  onScopeDispose(onSessionEnd(updateLoginStatusAndUser))
  // Adds the user's changes on other pages, because the reply to a running request may not contain them.
  onScopeDispose(onUserInfoChange((fields) => user.change(fields)))

  return { isLoggedIn, user: computed(() => user.data.value), checkLoginStatus: updateLoginStatusAndUser }
}
