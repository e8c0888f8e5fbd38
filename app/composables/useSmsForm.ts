import { computed, reactive, watch, type Ref } from 'vue'
import { mobileOf, phoneProblem, type Country } from '../data/users/phone-number'
import { useSmsCode } from './useSmsCode'

/** A mobile number and the SMS code that proves it. `SmsFields` draws them. */
export function useSmsForm(country: Readonly<Ref<Country>>, texts: { sent?: string; failed: string }) {
  const sms = useSmsCode({ getMobile: () => (isPhoneRight() ? mobile.value : ''), ...texts })
  const form = reactive({ phone: '', captcha: sms.code })
  /** What is wrong with a field, in words. */
  const errors = reactive({ phone: '', captcha: '' })
  const mobile = computed(() => mobileOf(form.phone, country.value))
  const canGetCaptcha = computed(() => !phoneProblem(form.phone, country.value))

  watch(form, ({ phone }) => {
    const isWhole = phone.length === country.value.maxLength
    errors.phone = isWhole && !canGetCaptcha.value ? '手机号格式不正确或号段无效' : ''
    errors.captcha = ''
  })

  function isPhoneRight(): boolean {
    errors.phone = phoneProblem(form.phone, country.value)
    return !errors.phone
  }

  return {
    country,
    form,
    errors,
    mobile,
    canGetCaptcha,
    sms,

    clear() {
      form.phone = form.captcha = ''
      sms.stopCountdown()
    },

    /** Both fields can be right; else the first that cannot says so. */
    isComplete(): boolean {
      if (!isPhoneRight()) return false
      errors.captcha = sms.isCodeComplete() ? '' : '请输入4位验证码'
      return !errors.captcha
    },
  }
}

export type SmsForm = ReturnType<typeof useSmsForm>
