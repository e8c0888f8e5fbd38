import type { LoginData } from '../data/users/user'
import { HOME_PAGE, SIGN_IN_PAGE } from '../first-pages'
import { showToast, type ToastOptions } from '../shell/overlays'
import { createListeners } from '../shell/listeners'
import { reLaunch, topPage } from '../shell/page-stack'
import { clearSecrets } from '../shell/secrets'
import { onKeyChangedByOtherWindow, storage } from '../shell/storage'
import { fillPath } from './fill-path'
import { clearResponseCaches } from './response-cache'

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
/**
 * Prefix of the storage keys that `counters.ts` uses. That module may not be loaded at sign-out, so they are removed
 * here.
 */
const COUNTER = 'global_'
/** Prefix of the storage keys with the last values of devices. */
const DEVICE_VALUES = 'ws_device_props_'

const beginListeners = createListeners('services/session')
const endListeners = createListeners('services/session')
let sessionId = 0

/** Adds a listener that runs after each sign-in, but not after a token renewal. */
export const onSessionBegin = beginListeners.add
/** Adds a listener that runs whenever a session has ended. Use it to clear user data in memory. */
export const onSessionEnd = endListeners.add

/**
 * Returns an id that changes when a session begins or ends. Compare it before and after a request, to ignore outdated
 * replies.
 */
export const getCurrentSessionId = (): number => sessionId

/** Changes the session id, and runs the listeners for the beginning or the end of a session. */
function renewSessionIdAndNotify(listeners: typeof beginListeners): void {
  sessionId++
  listeners.notify()
}

function copySignInStateFromOtherWindow(isSignedIn: boolean): void {
  renewSessionIdAndNotify(isSignedIn ? beginListeners : endListeners)
  // The open pages may show data of the user who has signed out.
  if (!isSignedIn) void reLaunch(HOME_PAGE)
}
onKeyChangedByOtherWindow('is_logged_in', copySignInStateFromOtherWindow)

export const isLoggedIn = (): boolean => !!storage.get('is_logged_in')
/** Returns the stored record of the user. It has one of two forms, which `data/users/user.ts` can read. */
export const getUserInfo = <T = Record<string, unknown>>(): T | null => storage.get<T>('user_info') ?? null

const userChanges = createListeners<object>('services/session')
/** Adds a listener that receives the changed fields of the user's record. */
export const onUserInfoChange = userChanges.add

/** Changes the given fields of the user's record. */
export function patchUserInfo(fields: object): void {
  if (!isLoggedIn()) return
  storage.trySet('user_info', { ...getUserInfo<object>(), ...fields })
  userChanges.notify(fields)
}

export const getAccessToken = (): string | null => storage.get<string>('access_token') || null
export const getRefreshToken = (): string | null => storage.get<string>('refresh_token') || null

/** Returns when the access token expires, in milliseconds since the epoch. The stored value may also be a date text. */
function getTokenExpiry(): number | null {
  const stored = storage.get<number | string>('token_expires_time')
  return stored ? new Date(stored).getTime() : null
}

export function isTokenExpiringSoon(minutes = 5): boolean {
  const expiry = getTokenExpiry()
  return expiry !== null && expiry - Date.now() <= minutes * 60_000
}

/** Tries to store a value up to `tries` times, then throws the last error. */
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

/**
 * Starts a session, or stores new tokens for the current one. If another user was signed in, their session ends first.
 */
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
  if (isNew) renewSessionIdAndNotify(beginListeners)
}

const findKeysStartingWith = (start: string) => storage.keys().filter((key) => key.startsWith(start))

/** Removes the data that the home tab has stored about the user's spaces. */
export const clearHomeCache = (): void => [...HOME_KEYS, ...findKeysStartingWith(PET_POSITION)].forEach(storage.remove)

/** Ends the session and removes the user's data from this phone. */
export function clearAuthStorage(): void {
  const wasSignedIn = isLoggedIn()
  for (const key of [...SESSION_KEYS, ...findKeysStartingWith(COUNTER), ...findKeysStartingWith(DEVICE_VALUES)])
    storage.remove(key)
  clearResponseCaches()
  clearHomeCache()
  void clearSecrets()
  if (wasSignedIn) renewSessionIdAndNotify(endListeners)
}

/** Like `clearAuthStorage()`, but also removes the tracker's record of the user's consent. */
export function clearAuthData(): void {
  clearAuthStorage()
  storage.remove('user_privacy_consented')
}

/**
 * Returns the storage key for a draft. It contains the user id, so that another user of this phone can't see the draft.
 */
export const buildDraftKey = (name: string): string => `form_draft_${storage.get('user_id') ?? ''}_${name}`

/**
 * Ends the session, shows a toast with the reason, and opens the sign-in page after `delay` milliseconds. If the user
 * did not want to sign out, they return to the current page after signing in again. Another user doesn't.
 */
export function endSession(toast: ToastOptions, delay: number, { isUnwanted = false } = {}): void {
  const user = storage.get<number>('user_id')
  function openSignInPage() {
    const page = topPage()
    // The user may have opened the sign-in page or signed in during the pause.
    if (`/${page?.route}` === SIGN_IN_PAGE || isLoggedIn()) return
    const shouldReturn = isUnwanted && page?.definition.tab === undefined
    void reLaunch(fillPath(SIGN_IN_PAGE, shouldReturn ? { redirect: page?.fullPath, user } : {}))
  }
  clearAuthStorage()
  showToast(toast)
  setTimeout(openSignInPage, delay)
}
