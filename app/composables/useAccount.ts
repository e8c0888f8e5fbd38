import { computed, onScopeDispose, ref, watch } from 'vue'
import { loadUser, type StoredUser } from '../data/users/user'
import { cacheImage } from '../services/image-cache'
import { getUserInfo, isLoggedIn as isSignedIn, onSessionEnd, onUserInfoChange } from '../services/session'
import type { ResponseCache } from '../services/response-cache'
import { storage } from '../shell/storage'
import { useRecord } from './useRecord'
import { useSecondTries } from './useUpkeep'

const copy = { get: getUserInfo, set: (user) => storage.trySet('user_info', user) } as ResponseCache

/** The signed-in user's record: at once as last known, then as the backend says. */
export function useAccount() {
  const isLoggedIn = ref(isSignedIn())
  const user = useRecord<StoredUser>(loadUser, { copy })
  useSecondTries(() => user)
  watch(() => user.data.value?.avatar, cacheImage)

  function checkLoginStatus() {
    isLoggedIn.value = isSignedIn()
    if (isLoggedIn.value && !user.isLoading.value) void user.refresh()
  }
  onScopeDispose(onSessionEnd(checkLoginStatus))
  // An answer that is still on its way may not know of it.
  onScopeDispose(onUserInfoChange((fields) => user.change(fields)))

  return { isLoggedIn, user: computed(() => user.data.value), checkLoginStatus }
}
