import { SIGN_IN_PAGE } from '../first-pages'
import { showToast } from '../shell/overlays'
import { log } from '../shell/log'
import { guardNavigation, openPage, pathOf, reLaunch, topPage } from '../shell/page-stack'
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
  // Without a slash at the end: all four pages for publishing.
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
  const path = pathOf(url)
  const holds = (part: string) => path.includes(part)
  return !PUBLIC_PATHS.some(holds) && LOGIN_REQUIRED_PATHS.some(holds)
}

/** Shows an invitation also to those who have no account yet. */
const INVITATION_PAGE = '/pagesE/share/share-receive/share-receive'

/** Pages hand names, phone numbers, addresses and share codes to each other in these. */
const PERSONAL = /([?&](?:orderInfo|resultInfo|productInfo|data|shareCode|share_code|code)=)[^&]*/g
/** The query of an address that is itself a value, such as that of the page to return to. */
const INNER_QUERY = /%3F[^&]*/gi

let onTheWay = false

/** However many pages are refused at once, there is one toast and one sign-in page. The first of them follows it. */
function redirectToLogin(refused: string): void {
  if (onTheWay) return
  onTheWay = true
  showToast({ title: '请先登录', duration: 1500 })
  setTimeout(() => {
    try {
      openPage(fillPath(SIGN_IN_PAGE, { redirect: refused }))
    } catch (error) {
      log('error', 'services/login-guard', error)
    }
    setTimeout(() => (onTheWay = false), 500)
  }, 300)
}

/** The page can show something to this user. */
const mayOpen = (url: string) => isLoggedIn() || !needsLogin(url) || pathOf(url) === INVITATION_PAGE

/** From here on every navigation is counted, and pages of a user's own ask for a sign-in first. */
export function startLoginGuard(): void {
  guardNavigation((type, url) => {
    trackEventAsync(type === 'switchTab' ? 'Tab切换' : '页面跳转', {
      navigate_type: type,
      from_page: topPage() ? `/${topPage()!.route}` : '',
      to_page: url.replace(PERSONAL, '$1').replace(INNER_QUERY, ''),
      timestamp: Date.now(),
    })
    if (mayOpen(url)) return true
    redirectToLogin(url)
    return false
  })
}

/**
 * A link from outside opens its page past the guard. Where that page can show nothing without a user, it waits behind
 * the sign-in.
 */
export function guardFirstPage(): void {
  const { fullPath } = topPage()!
  if (mayOpen(fullPath)) return
  showToast({ title: '请先登录', duration: 1500 })
  void reLaunch(fillPath(SIGN_IN_PAGE, { redirect: fullPath }))
}
