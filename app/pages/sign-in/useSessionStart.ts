import { saveSignInConsent, sendConsentIfPending } from '../../data/users/agreement'
import type { LoginData } from '../../data/users/user'
import { HOME_PAGE } from '../../first-pages'
import { fillPath } from '../../services/fill-path'
import { openLink } from '../../services/outside-links'
import { saveLoginData } from '../../services/session'
import { trackEventAsync } from '../../services/tracker'
import { onLoad, onShow, onUnload, usePage } from '../../shell/page'
import { navigateBack, pageStack, redirectTo, reLaunch, topPage } from '../../shell/page-stack'
import { systemInfo } from '../../shell/system'

const SHARES_PAGE = '/pagesB/user/family/family'
/** Delay before the next page opens, so that the user sees that the sign-in succeeded. */
const LEAVE_DELAY_MS = 800

function trackSignIn(phone: string): void {
  const { platform, system } = systemInfo()
  trackEventAsync('用户登录', {
    phone,
    type: platform === 'ios' ? '苹果' : '安卓',
    address: `${platform} ${system}`,
    timestamp: Date.now(),
  })
}

/** Starts the session after any kind of sign-in, and opens the page that the user wanted to see. */
export function useSessionStart(showLoginResult: (type: 'success', message: string) => void) {
  const page = usePage()!
  let shareCode: string | null = null
  let redirectPath: string | null = null
  /** Id of the user whose session had ended on the page in `redirectPath`. Another user must not return there. */
  let previousUserId: string | undefined
  let loginRedirectTimer: ReturnType<typeof setTimeout> | undefined
  let shouldLeaveOnShow = false

  function setNextPageFromQuery(query: Record<string, string>) {
    shareCode = query.shareCode || null
    redirectPath = query.redirect || null
    previousUserId = query.user
  }
  onLoad(setNextPageFromQuery)
  onShow(() => void (shouldLeaveOnShow && openPageAfterSignIn()))
  onUnload(() => clearTimeout(loginRedirectTimer))

  function openPageAfterSignIn(): void {
    // Waits until the user returns to this page if they are reading an agreement on another one.
    shouldLeaveOnShow = topPage() !== page
    if (shouldLeaveOnShow) return
    const goHome = () => reLaunch(HOME_PAGE)
    const target = redirectPath || (shareCode && SHARES_PAGE)
    // If the page that needed the sign-in is directly below this one, go back to it, because it has kept its state.
    if (target && target === pageStack.at(-2)?.fullPath) void navigateBack()
    else if (target) void openLink(fillPath(target, { shareCode }), (path) => redirectTo(path).catch(goHome))
    else void goHome()
  }

  /**
   * Stores the new session, shows that the sign-in succeeded and then opens the next page. `phone` is the number as the
   * user has entered it, or "" after a sign-in with WeChat. Throws an error if the session can't be stored.
   */
  function handleLoginSuccessFlow(loginData: LoginData, phone = ''): void {
    const { userId, accessToken, refreshToken, expiresTime, openid } = loginData
    trackSignIn(phone)
    saveSignInConsent(userId)
    try {
      saveLoginData({ userId, accessToken, refreshToken, expiresTime, openid })
    } catch (cause) {
      throw new Error('手机存储空间不足，请清理后重试', { cause })
    }
    if (previousUserId && previousUserId !== String(userId)) redirectPath = null
    sendConsentIfPending()
    if (page.isClosed) return
    showLoginResult('success', '登录成功')
    loginRedirectTimer = setTimeout(openPageAfterSignIn, LEAVE_DELAY_MS)
  }

  return { handleLoginSuccessFlow }
}
