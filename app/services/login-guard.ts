import { SIGN_IN_PAGE } from '../first-pages'
import { showToast } from '../shell/overlays'
import { log } from '../shell/log'
import { addNavigationGuard, openPageUnguarded, removeQuery, reLaunch, topPage } from '../shell/page-stack'
import { fillPath } from './fill-path'
import { isLoggedIn } from './session'
import { trackEventAsync } from './tracker'

const LOGIN_REQUIRED_PATHS = [
  '/pagesA/order/',
  '/pagesB/user/profile/',
  '/pagesB/user/fans/',
  '/pagesB/user/following/',
  '/pagesB/user/coupon/',
  '/pagesB/user/collection/',
  '/pagesB/user/points/',
  '/pagesB/user/family/',
  '/pagesB/user/customer-service/',
  '/pagesC/device/',
  '/pagesD/pet/',
  '/pagesD/plant/',
  '/pagesD/space/',
  '/pagesD/knowledge/',
  // No slash at the end, so that it also matches `publish-question`, `publish-idea` and `publish-article`.
  '/pagesE/community/publish',
  '/pagesE/share/',
  '/pagesE/pet/',
  '/pagesF/message/',
  '/pagesG/pet-detail/',
  '/pagesH/address/',
  '/pagesH/order/',
  '/pagesH/cart/',
]

const PUBLIC_PATHS = [
  '/pages/login/login',
  '/pages/splash/splash',
  '/pages/index/index',
  '/pages/community/community',
  '/pages/profile/profile',
  '/pages/chatList/chatList',
  '/pages/shop/shop',
  '/pages/video/video-player',
  '/pages/no-network/no-network',
  '/pages/icon-editor/icon-editor',
  '/pages/splash-settings/splash-settings',
  '/pagesE/community/detail',
  '/pagesE/community/search',
  '/pagesE/community/search-result',
  '/pagesH/category/category',
  '/pagesH/product/product',
  '/pagesB/user/settings/',
  '/pagesB/user/about/',
  '/pagesB/user/user-agreement/',
]

export function needsLogin(url: string): boolean {
  const path = removeQuery(url)
  const isPathIn = (pathParts: string[]) => pathParts.some((part) => path.includes(part))
  return !isPathIn(PUBLIC_PATHS) && isPathIn(LOGIN_REQUIRED_PATHS)
}

/** Can be opened without signing in, so that invited people without an account see the invitation. */
const INVITATION_PAGE = '/pagesE/share/share-receive/share-receive'

/**
 * Query parameters that may contain names, phone numbers, addresses or share codes. Usage events leave out their
 * values.
 */
const PERSONAL_PARAMETERS = /([?&](?:orderInfo|resultInfo|productInfo|data|shareCode|share_code|code)=)[^&]*/g
/** The encoded query of a URL that is itself a parameter, such as `redirect`. */
const NESTED_QUERY = /%3F[^&]*/gi

let isRedirecting = false

/**
 * Shows a toast and opens the sign-in page, which then continues to the refused page. If several pages are refused at
 * once, this happens only for the first.
 */
function redirectToLogin(refusedUrl: string): void {
  function openSignInPage() {
    try {
      openPageUnguarded(fillPath(SIGN_IN_PAGE, { redirect: refusedUrl }))
    } catch (error) {
      log('error', 'services/login-guard', error)
    }
    setTimeout(() => (isRedirecting = false), 500)
  }
  if (isRedirecting) return
  isRedirecting = true
  showToast({ title: '请先登录', duration: 1500 })
  setTimeout(openSignInPage, 300)
}

const canOpenPage = (url: string) => isLoggedIn() || !needsLogin(url) || removeQuery(url) === INVITATION_PAGE

/** Returns whether the page can be opened. Otherwise opens the sign-in page. */
function trackNavigationAndCheckLogin(navigationType: string, url: string): boolean {
  trackEventAsync(navigationType === 'switchTab' ? 'Tab切换' : '页面跳转', {
    navigate_type: navigationType,
    from_page: topPage() ? `/${topPage()!.route}` : '',
    to_page: url.replace(PERSONAL_PARAMETERS, '$1').replace(NESTED_QUERY, ''),
    timestamp: Date.now(),
  })
  if (canOpenPage(url)) return true
  redirectToLogin(url)
  return false
}

/** Starts to track every navigation, and to open the sign-in page instead of pages that need a signed-in user. */
export const startLoginGuard = (): void => addNavigationGuard(trackNavigationAndCheckLogin)

/**
 * Checks the page with which the app starts, because a link from outside opens it without navigation. If it needs a
 * signed-in user, the sign-in page is opened first.
 */
export function requireLoginForFirstPage(): void {
  const { fullPath } = topPage()!
  if (canOpenPage(fullPath)) return
  showToast({ title: '请先登录', duration: 1500 })
  void reLaunch(fillPath(SIGN_IN_PAGE, { redirect: fullPath }))
}
