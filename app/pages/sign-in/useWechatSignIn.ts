import { ref, shallowRef } from 'vue'
import { getErrorOrOfflineMessage } from '../../composables/send-or-show-error'
import { useSmsForm, type SmsForm } from '../../composables/useSmsForm'
import { MAINLAND } from '../../data/users/phone-number'
import { bindWechat, signInByPhone, signInByWechat, type WechatGrant } from '../../data/users/sign-in'
import type { LoginData } from '../../data/users/user'
import { getErrorMessage, RequestFailure, hasSucceeded } from '../../services/reply'
import { oneAtATime } from '../../services/one-at-a-time'
import type { SignInContext } from './usePhoneSignIn'
import { getWechatGrant } from './wechat-grant'

/** Error code of the backend if it has no access to WeChat. */
const SOCIAL_LOGIN_UNAVAILABLE = 1002018000

function getWechatErrorMessage(error: unknown): string {
  // Uses the message of WeChat even if the phone is offline, because it says whether the user has cancelled the
  // sign-in.
  const message = getErrorMessage(error, getErrorOrOfflineMessage(error, '微信授权失败，请重试'))
  const isUnavailable =
    (error instanceof RequestFailure && Number(error.code) === SOCIAL_LOGIN_UNAVAILABLE) ||
    /appsecret|appid|社交授权失败/.test(message)
  return isUnavailable ? '微信登录暂时不可用，请使用手机号登录' : message
}

/** Signing in with WeChat. A new WeChat account must first be connected to a mobile number. */
export function useWechatSignIn(
  {
    showMessage,
    runOneSignInAtATime,
    isLoading,
    hasAcceptedAgreements,
    showLoginResult,
    handleLoginSuccessFlow,
  }: SignInContext,
  phoneForm: SmsForm,
) {
  const activePage = ref<'guide' | 'wechatBind'>('guide')
  /** The WeChat account that needs a mobile number. */
  const wechatTempData = shallowRef<(WechatGrant & { openId: string }) | null>(null)
  const wechatBindForm = useSmsForm(ref(MAINLAND), { failed: '获取验证码失败' })

  async function signIn(grant: WechatGrant) {
    const reply = await signInByWechat(grant)
    if (!hasSucceeded(reply)) throw new Error(getErrorMessage(reply, '微信授权失败，请重试'))
    const { data } = reply
    if (data?.accessToken) return handleLoginSuccessFlow(data)
    wechatTempData.value = { ...grant, openId: data?.openid || data?.openId || '' }
    activePage.value = 'wechatBind'
  }

  let attemptCount = 0

  async function handleWechatLogin() {
    if (isLoading.value || !hasAcceptedAgreements()) return
    const attempt = ++attemptCount
    try {
      const grant = await getWechatGrant()
      // WeChat may never reply, so the user can start another sign-in in the meantime. Only the latest one counts.
      if (attempt === attemptCount) await runOneSignInAtATime(() => signIn(grant))
    } catch (error) {
      const text = getWechatErrorMessage(error)
      if (!/取消|cancel/i.test(text)) showLoginResult('error', text)
    }
  }

  /**
   * The last successful sign-in with an SMS code. It is kept for another attempt if the WeChat account can't be
   * connected, because the backend accepts each code only once.
   */
  let phoneLogin: { mobile: string; captcha: string; login: LoginData } | null = null

  async function signInWithPhone(): Promise<LoginData> {
    const mobile = wechatBindForm.mobile.value
    const { captcha } = wechatBindForm.form
    if (phoneLogin?.mobile === mobile && phoneLogin.captcha === captcha) return phoneLogin.login
    const reply = await signInByPhone(mobile, captcha, true)
    if (!reply.data?.accessToken) throw new Error(getErrorMessage(reply, '手机号登录失败，请重试'))
    phoneLogin = { mobile, captcha, login: reply.data }
    return reply.data
  }

  function forgetWechatAccount() {
    wechatTempData.value = phoneLogin = null
    wechatBindForm.clearFields()
  }

  const { run: handleWechatBindSubmit, isRunning: wechatBindLoading } = oneAtATime(async () => {
    if (!wechatBindForm.validateForm()) return
    const account = wechatTempData.value
    if (!account) {
      showMessage('微信授权信息已过期，请重新登录')
      closeWechatBindModal()
      return
    }
    try {
      const login = await signInWithPhone()
      // Stops here if the user has left this screen in the meantime.
      if (account !== wechatTempData.value) return
      const reply = await bindWechat(account, login)
      if (!hasSucceeded(reply)) throw new Error('绑定失败，请重试')
      forgetWechatAccount()
      handleLoginSuccessFlow(login)
    } catch (error) {
      showMessage(getErrorOrOfflineMessage(error, '绑定失败，请重试'), 2500)
    }
  })

  /**
   * Returns from the screen for the mobile number to the first one. Keeps the WeChat account and the input.
   */
  function handleBackToGuide() {
    phoneForm.sms.stopCountdown()
    activePage.value = 'guide'
  }

  function closeWechatBindModal() {
    handleBackToGuide()
    forgetWechatAccount()
  }

  return {
    activePage,
    wechatBindForm,
    wechatBindLoading,
    handleWechatLogin,
    handleWechatBindSubmit,
    handleBackToGuide,
    closeWechatBindModal,
  }
}
