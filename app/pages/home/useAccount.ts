import { computed, onScopeDispose, ref, watch } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { displayName, getUser } from '../../data/user'
import { cacheImage } from '../../services/image-cache'
import { getUserInfo, isLoggedIn as isSignedIn, onSessionEnd } from '../../services/session'
import type { StoredCopy } from '../../services/stored-copy'
import { storage } from '../../shell/storage'

const LONGEST_NAME = 6

/** Hours from which on each word holds. */
const WORDS: [hour: number, word: string][] = [
  [22, '该睡了'],
  [18, '晚上好'],
  [14, '下午好'],
  [11, '中午好'],
  [6, '早上好'],
  [0, '该睡了'],
]

export function greet(name: string, hour = new Date().getHours()): string {
  const word = WORDS.find(([from]) => hour >= from)![1]
  if (!name) return word
  return `${word}，${name.length > LONGEST_NAME ? `${name.slice(0, LONGEST_NAME)}...` : name}`
}

const copy = { get: getUserInfo, set: (user) => storage.trySet('user_info', user) } as StoredCopy

/** Who holds the phone: at once as last known, then as the backend says. */
export function useAccount() {
  const isLoggedIn = ref(isSignedIn())
  const hour = ref(new Date().getHours())
  const user = useRecord(getUser, { copy })
  const userAvatar = computed(() => user.data.value?.avatar || '')
  watch(userAvatar, cacheImage)

  function checkLoginStatus() {
    hour.value = new Date().getHours()
    isLoggedIn.value = isSignedIn()
    if (isLoggedIn.value) void user.refresh()
  }
  onScopeDispose(onSessionEnd(checkLoginStatus))

  return {
    isLoggedIn,
    userAvatar,
    greetingText: computed(() => (isLoggedIn.value ? greet(displayName(user.data.value), hour.value) : '未登录')),
    checkLoginStatus,
  }
}
