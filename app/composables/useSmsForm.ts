import { computed, reactive, type Ref } from 'vue'
import { digitsOf, mobileOf, phoneProblem, type Country } from '../data/phone-number'
import { useSmsCode } from './useSmsCode'

/** The page's own toast; 2000 ms unless told otherwise. */
export type Toast = (message: string, duration?: number) => void

/** A mobile number and the SMS code that proves it. */
export function useSmsForm(country: Readonly<Ref<Country>>, toast: Toast, texts: { sent?: string; failed: string }) {
  const sms = useSmsCode({ getMobile: () => (isPhoneRight() ? mobile.value : ''), ...texts })
  const form = reactive({ phone: '', captcha: sms.code })
  const mobile = computed(() => mobileOf(form.phone, country.value))
  const canGetCaptcha = computed(() => !phoneProblem(form.phone, country.value))

  function isPhoneRight(): boolean {
    const problem = phoneProblem(form.phone, country.value)
    if (problem) toast(problem)
    return !problem
  }

  return {
    form,
    mobile,
    canGetCaptcha,
    sms,

    setPhone(typed: string) {
      form.phone = digitsOf(typed, country.value)
    },
    clear() {
      form.phone = form.captcha = ''
      sms.stopCountdown()
    },

    /** Both fields can be right; else the user hears of the first that cannot. */
    isComplete(): boolean {
      if (!isPhoneRight()) return false
      if (!sms.isCodeComplete()) toast('请输入4位验证码')
      return sms.isCodeComplete()
    },
  }
}

export type SmsForm = ReturnType<typeof useSmsForm>
