import { onScopeDispose, ref } from 'vue'
import { displayName, getUser, type UserInfo } from '../../data/user'
import { cacheImage } from '../../services/image-cache'
import {
  currentSession,
  getUserInfo,
  isLoggedIn as isSignedIn,
  onSessionEnd,
  onUserInfoChange,
  patchUserInfo,
} from '../../services/session'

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

/** Who holds the phone: at once as last known, then as the backend says. */
export function useAccount() {
  /** Another one whenever somebody has signed in or out. */
  const session = ref(currentSession())
  const isLoggedIn = ref(false)
  const userAvatar = ref('')
  const greetingText = ref('我的家')

  function showUser(user: Partial<UserInfo> | null) {
    userAvatar.value = user?.avatar || ''
    cacheImage(userAvatar.value)
    greetingText.value = isLoggedIn.value ? greet(displayName(user)) : '未登录'
  }

  function checkLoginStatus() {
    session.value = currentSession()
    isLoggedIn.value = isSignedIn()
    showUser(isLoggedIn.value ? getUserInfo() : null)
    if (isLoggedIn.value) void fetchUserInfo()
  }

  async function fetchUserInfo() {
    const asked = currentSession()
    const { data } = await getUser().catch(() => ({ data: null }))
    if (data && asked === currentSession()) patchUserInfo(data)
  }

  onScopeDispose(onUserInfoChange(() => showUser(getUserInfo())))
  onScopeDispose(onSessionEnd(checkLoginStatus))

  return { session, isLoggedIn, userAvatar, greetingText, checkLoginStatus }
}
