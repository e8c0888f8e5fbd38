import { SIGN_IN_PAGE } from '../first-pages'
import { showToast } from '../shell/overlays'
import { log } from '../shell/log'
import { navigateTo } from '../shell/page-stack'
import { AUTH } from './endpoints/users'
import { fillPath } from './fill-path'
import { unbindPushClient } from './push-client'
import { request } from './request'
import { clearAuthData, getUserInfo, isLoggedIn } from './session'
import { trackEventAsync } from './tracker'

/** Milliseconds that a sign-out waits for the backend. */
const MAX_WAIT = 2000

async function requestLogout(): Promise<boolean> {
  try {
    await request({ url: AUTH.LOGOUT, method: 'POST' })
    return true
  } catch (error) {
    log('warn', 'services/auth', '退出登录请求失败:', error)
    return false
  }
}

/** Signs out on this phone, also when the backend can't be reached. Then the result is false. */
export async function logout(): Promise<boolean> {
  trackEventAsync('退出登录', { user_id: getUserInfo()?.id ?? 'unknown', timestamp: Date.now() })
  const timeIsUp = new Promise<false>((resolve) => setTimeout(resolve, MAX_WAIT, false))
  await Promise.race([unbindPushClient(), timeIsUp])
  const isReported = await Promise.race([requestLogout(), timeIsUp])
  clearAuthData()
  return isReported
}

/** Returns true when the user is signed in. Otherwise opens the sign-in page, which then continues to `redirect`. */
export function requireLogin(redirect = ''): boolean {
  if (isLoggedIn()) return true
  navigateTo(fillPath(SIGN_IN_PAGE, { redirect: redirect || null })).catch(() => showToast({ title: '请先登录' }))
  return false
}
