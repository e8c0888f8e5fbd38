import { ref, shallowRef } from 'vue'
import { getErrorOrOfflineMessage } from '../../composables/send-or-show-error'
import { useSmsForm, type SmsForm } from '../../composables/useSmsForm'
import { MAINLAND } from '../../data/users/phone-number'
import { bindWechat, signInByPhone, signInByWechat, type WechatGrant } from '../../data/users/sign-in'
import type { LoginData } from '../../data/users/user'
import { getErrorMessage, RequestFailure, hasSucceeded } from '../../services/reply'
import { oneAtATime } from '../../services/one-at-a-time'
import type { SignInPage } from './usePhoneSignIn'
import { getWechatGrant } from './wechat-grant'

/** The backend has no working access to WeChat. */
const SOCIAL_LOGIN_UNAVAILABLE = 1002018000

function failureText(failure: unknown): string {
  // WeChat's own words first: it may be the user who thought better of it.
  const message = getErrorMessage(failure, getErrorOrOfflineMessage(failure, '微信授权失败，请重试'))
  const isUnavailable =
    (failure instanceof RequestFailure && Number(failure.code) === SOCIAL_LOGIN_UNAVAILABLE) ||
    /appsecret|appid|社交授权失败/.test(message)
  return isUnavailable ? '微信登录暂时不可用，请使用手机号登录' : message
}

/** Signing in with WeChat; an account that is nobody's yet is bound to a mobile number first. */
export function useWechatSignIn(
  { toast, signInAlone, isLoading, hasAgreed, showLoginResult, handleLoginSuccessFlow }: SignInPage,
  phoneForm: SmsForm,
) {
  const activePage = ref<'guide' | 'wechatBind'>('guide')
  /** The WeChat account that waits for its number. */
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

  let attempts = 0

  async function handleWechatLogin() {
    if (isLoading.value || !hasAgreed()) return
    const attempt = ++attempts
    try {
      const grant = await getWechatGrant()
      // WeChat may never answer, so the buttons stay free meanwhile: only the last thing the user began counts.
      if (attempt === attempts) await signInAlone(() => signIn(grant))
    } catch (failure) {
      const text = failureText(failure)
      if (!/取消|cancel/i.test(text)) showLoginResult('error', text)
    }
  }

  /** An SMS code serves once: after a binding that failed, the next try goes on from here. */
  let proof: { mobile: string; captcha: string; login: LoginData } | null = null

  async function provePhone(): Promise<LoginData> {
    const mobile = wechatBindForm.mobile.value
    const { captcha } = wechatBindForm.form
    if (proof?.mobile === mobile && proof.captcha === captcha) return proof.login
    const reply = await signInByPhone(mobile, captcha, true)
    if (!reply.data?.accessToken) throw new Error(getErrorMessage(reply, '手机号登录失败，请重试'))
    proof = { mobile, captcha, login: reply.data }
    return reply.data
  }

  function forgetBinding() {
    wechatTempData.value = proof = null
    wechatBindForm.clear()
  }

  const { run: handleWechatBindSubmit, isRunning: wechatBindLoading } = oneAtATime(async () => {
    if (!wechatBindForm.validateForm()) return
    const account = wechatTempData.value
    if (!account) {
      toast('微信授权信息已过期，请重新登录')
      closeWechatBindModal()
      return
    }
    try {
      const login = await provePhone()
      // The user has given up and gone back.
      if (account !== wechatTempData.value) return
      const reply = await bindWechat(account, login)
      if (!hasSucceeded(reply)) throw new Error('绑定失败，请重试')
      forgetBinding()
      handleLoginSuccessFlow(login)
    } catch (failure) {
      toast(getErrorOrOfflineMessage(failure, '绑定失败，请重试'), 2500)
    }
  })

  /** The phone's own back: WeChat's answer and what was typed stay. */
  function handleBackToGuide() {
    phoneForm.sms.stopCountdown()
    activePage.value = 'guide'
  }

  function closeWechatBindModal() {
    handleBackToGuide()
    forgetBinding()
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
