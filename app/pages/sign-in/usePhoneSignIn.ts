import { ref, shallowRef, type Ref } from 'vue'
import { getErrorOrOfflineMessage } from '../../composables/send-or-show-error'
import { useSmsForm } from '../../composables/useSmsForm'
import { countryList, type Country } from '../../data/users/phone-number'
import { signInByPhone } from '../../data/users/sign-in'
import type { LoginData } from '../../data/users/user'

/** Functions and state of the page that both kinds of sign-in use. */
export interface SignInContext {
  /** Shows a toast, for 2000 milliseconds by default. */
  showMessage: (message: string, duration?: number) => void
  /** Runs a sign-in, unless another one is already running. */
  runOneSignInAtATime: (signIn: () => Promise<void>) => Promise<void>
  isLoading: Readonly<Ref<boolean>>
  /** Returns whether the user has accepted the agreements. If not, shows a toast. */
  hasAcceptedAgreements: () => boolean
  showLoginResult: (type: 'success' | 'error', message: string) => void
  handleLoginSuccessFlow: (loginData: LoginData, phone?: string) => void
}

/** Signing in with a mobile number and an SMS code. */
export function usePhoneSignIn({
  runOneSignInAtATime,
  hasAcceptedAgreements,
  showLoginResult,
  handleLoginSuccessFlow,
}: SignInContext) {
  const selectedCountry = shallowRef<Country>(countryList[0])
  const showCountrySelector = ref(false)
  const phoneForm = useSmsForm(selectedCountry, { sent: '验证码已发送', failed: '获取验证码失败，请重试' })

  function selectCountry(country: Country) {
    selectedCountry.value = country
    showCountrySelector.value = false
    phoneForm.form.phone = ''
  }

  async function signIn() {
    const { phone, captcha } = phoneForm.form
    try {
      const { data } = await signInByPhone(phoneForm.mobile.value, captcha)
      if (!data) throw new Error('登录响应格式错误：未找到data')
      handleLoginSuccessFlow(data, phone)
    } catch (error) {
      showLoginResult('error', getErrorOrOfflineMessage(error, '登录失败，请重试'))
    }
  }
  async function handlePhoneLoginSubmit() {
    if (hasAcceptedAgreements() && phoneForm.validateForm()) await runOneSignInAtATime(signIn)
  }

  return { selectedCountry, showCountrySelector, selectCountry, phoneForm, handlePhoneLoginSubmit }
}
