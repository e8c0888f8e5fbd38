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

/** ms that a sign-out waits for the backend. */
const PATIENCE = 2000

async function tellSignOut(): Promise<boolean> {
  try {
    await request({ url: AUTH.LOGOUT, method: 'POST' })
    return true
  } catch (error) {
    log('warn', 'services/auth', '退出登录请求失败:', error)
    return false
  }
}

/** Signs out here, whether or not the backend answers; false when it could not be told. */
export async function logout(): Promise<boolean> {
  trackEventAsync('退出登录', { user_id: getUserInfo()?.id ?? 'unknown', timestamp: Date.now() })
  const timeIsUp = new Promise<false>((resolve) => setTimeout(resolve, PATIENCE, false))
  await Promise.race([unbindPushClient(), timeIsUp])
  const isTold = await Promise.race([tellSignOut(), timeIsUp])
  clearAuthData()
  return isTold
}

/** True when signed in; otherwise opens the sign-in page, which comes back to `redirect`. */
export function requireLogin(redirect = ''): boolean {
  if (isLoggedIn()) return true
  navigateTo(fillPath(SIGN_IN_PAGE, { redirect: redirect || null })).catch(() => showToast({ title: '请先登录' }))
  return false
}
