import type { LoginData } from '../data/users/user'
import { HOME_PAGE, SIGN_IN_PAGE } from '../first-pages'
import { showToast, type ToastOptions } from '../shell/overlays'
import { createListeners } from '../shell/listeners'
import { reLaunch, topPage } from '../shell/page-stack'
import { forgetSecrets } from '../shell/secrets'
import { onOtherWindowChange, storage } from '../shell/storage'
import { fillPath } from './fill-path'
import { removeCopies } from './stored-copy'

const SESSION_KEYS = [
  'is_logged_in',
  'access_token',
  'refresh_token',
  'token_expires_time',
  'user_id',
  'user_info',
  'saved_credentials',
  'UNI_PUSH_CLIENT_ID',
  'UNI_PUSH_CLIENT_ID_REGISTER',
  'UNI_PUSH_CLIENT_ID_BOUND',
  'lastUsedWifiSSID',
  'lastUsedWifiPassword',
  'selectedCoupon',
  'selectedAddress',
  'defaultAddress',
  'cartCount',
  'cartItems',
  'searchHistory',
  'communitySearchHistory',
  'search_history',
]
const HOME_KEYS = [
  'index_spaceList_cache',
  'index_bannerList_cache',
  'spaceTotalCount',
  'deviceCount',
  'petCount',
  'plantCount',
]
const PET_POSITION = 'pet_pos_'
/** The counters, whose module may not have been loaded yet when the session ends. */
const COUNTER = 'global_'
/** What the devices last said. */
const DEVICE_VALUES = 'ws_device_props_'

const begins = createListeners('services/session')
const ends = createListeners('services/session')
let session = 0

/** Runs whenever a user has signed in; a refreshed token is no new session. */
export const onSessionBegin = begins.add
/** Runs whenever a session has ended, however that came: whoever keeps a user's data in memory forgets it here. */
export const onSessionEnd = ends.add

/** Tells sessions apart: an answer that was asked for in another session is nobody's any more. */
export const currentSession = (): number => session

function changeSession(told: typeof begins): void {
  session++
  told.tell()
}

onOtherWindowChange('is_logged_in', (isSignedIn) => {
  changeSession(isSignedIn ? begins : ends)
  // What is open here belongs to the user who left.
  if (!isSignedIn) void reLaunch(HOME_PAGE)
})

export const isLoggedIn = (): boolean => !!storage.get('is_logged_in')
/** The user's record as the backend or a profile page stored it; `data/user` reads both forms. */
export const getUserInfo = <T = Record<string, unknown>>(): T | null => storage.get<T>('user_info') ?? null

const userChanges = createListeners<object>('services/session')
/** Hears which fields of the signed-in user's record have changed. */
export const onUserInfoChange = userChanges.add

/** Changes these fields of the user's record; the others stay as they are. */
export function patchUserInfo(fields: object): void {
  if (!isLoggedIn()) return
  storage.trySet('user_info', { ...getUserInfo<object>(), ...fields })
  userChanges.tell(fields)
}

export const getAccessToken = (): string | null => storage.get<string>('access_token') || null
export const getRefreshToken = (): string | null => storage.get<string>('refresh_token') || null

/** Milliseconds since the epoch; a stored date text is read as well. */
function tokenExpiry(): number | null {
  const stored = storage.get<number | string>('token_expires_time')
  return stored ? new Date(stored).getTime() : null
}

export function isTokenExpiringSoon(minutes = 5): boolean {
  const expiry = tokenExpiry()
  return expiry !== null && expiry - Date.now() <= minutes * 60_000
}

/** Raises the failure of the last try. */
export function setStorageWithRetry(key: string, value: unknown, tries = 3): true {
  for (let left = tries; ; left--) {
    try {
      storage.set(key, value)
      return true
    } catch (error) {
      if (left <= 1) throw error
    }
  }
}

/** Begins a session, or renews the tokens of the running one. Another user's session ends first. */
export function saveLoginData(data: LoginData): void {
  const before = storage.get('user_id')
  const isOther = data.userId !== undefined && before !== undefined && String(before) !== String(data.userId)
  if (isOther) clearAuthStorage()
  const isNew = !isLoggedIn()

  const { expiresTime } = data
  const values: [string, unknown][] = [
    ['access_token', data.accessToken || data.token],
    ['refresh_token', data.refreshToken],
    ['token_expires_time', typeof expiresTime === 'string' ? new Date(expiresTime).getTime() : expiresTime],
    ['user_id', data.userId],
    ['user_info', data.userInfo],
    ['login_timestamp', Date.now()],
    ['is_logged_in', true],
  ]
  for (const [key, value] of values) {
    if (value !== undefined && value !== null && value !== '') setStorageWithRetry(key, value)
  }
  if (isNew) changeSession(begins)
}

const keysFrom = (start: string) => storage.keys().filter((key) => key.startsWith(start))

/** What the home tab keeps of the user's spaces. */
export const clearHomeCache = (): void => [...HOME_KEYS, ...keysFrom(PET_POSITION)].forEach(storage.remove)

/** Ends the session on this phone. */
export function clearAuthStorage(): void {
  const wasSignedIn = isLoggedIn()
  for (const key of [...SESSION_KEYS, ...keysFrom(COUNTER), ...keysFrom(DEVICE_VALUES)]) storage.remove(key)
  removeCopies()
  clearHomeCache()
  void forgetSecrets()
  if (wasSignedIn) changeSession(ends)
}

/** The same, and forgets that usage may be counted. */
export function clearAuthData(): void {
  clearAuthStorage()
  storage.remove('user_privacy_consented')
}

/** Where this phone keeps what its user is writing, until it is sent. The next user does not find it. */
export const draftKey = (name: string): string => `form_draft_${storage.get('user_id') ?? ''}_${name}`

/**
 * Ends the session, says why, and opens the sign-in page once that could be read. Whom it has overtaken comes back to
 * the page in front; another user doesn't.
 */
export function endSession(toast: ToastOptions, pause: number, { isUnwanted = false } = {}): void {
  const user = storage.get<number>('user_id')
  clearAuthStorage()
  showToast(toast)
  setTimeout(() => {
    const page = topPage()
    // The user may have found the way back alone.
    if (`/${page?.route}` === SIGN_IN_PAGE || isLoggedIn()) return
    const comesBack = isUnwanted && page?.definition.tab === undefined
    void reLaunch(fillPath(SIGN_IN_PAGE, comesBack ? { redirect: page?.fullPath, user } : {}))
  }, pause)
}
