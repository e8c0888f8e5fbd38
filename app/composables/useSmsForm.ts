import { computed, reactive, watch, type Ref } from 'vue'
import { addCountryCode, getPhoneErrorMessage, type Country } from '../data/users/phone-number'
import { useSmsCode } from './useSmsCode'

/** A form with a phone number and the SMS code that was sent to it. The component `SmsFields` shows the fields. */
export function useSmsForm(country: Readonly<Ref<Country>>, texts: { sent?: string; failed: string }) {
  const sms = useSmsCode({ getMobile: () => (validatePhone() ? mobile.value : ''), ...texts })
  const form = reactive({ phone: '', captcha: sms.code })
  /** Error message of each field, or "". */
  const errors = reactive({ phone: '', captcha: '' })
  const mobile = computed(() => addCountryCode(form.phone, country.value))
  const canGetCaptcha = computed(() => !getPhoneErrorMessage(form.phone, country.value))

  /** Shows an error as soon as the user has entered all digits of an invalid phone number, and hides old errors. */
  function updateErrorsWhileTyping() {
    const isComplete = form.phone.length === country.value.maxLength
    errors.phone = isComplete && !canGetCaptcha.value ? '手机号格式不正确或号段无效' : ''
    errors.captcha = ''
  }
  watch(form, updateErrorsWhileTyping)

  /** Shows an error if the phone number is invalid. Returns whether it is valid. */
  function validatePhone(): boolean {
    errors.phone = getPhoneErrorMessage(form.phone, country.value)
    return !errors.phone
  }

  return {
    country,
    form,
    errors,
    mobile,
    canGetCaptcha,
    sms,

    clearFields() {
      form.phone = form.captcha = ''
      sms.stopCountdown()
    },

    /** Shows an error at the first invalid field. Returns whether both fields are valid. */
    validateForm(): boolean {
      if (!validatePhone()) return false
      errors.captcha = sms.isCodeComplete() ? '' : '请输入4位验证码'
      return !errors.captcha
    },
  }
}

export type SmsForm = ReturnType<typeof useSmsForm>
