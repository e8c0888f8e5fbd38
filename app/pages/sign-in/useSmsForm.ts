import { computed, reactive, type Ref } from 'vue'
import { useSmsCountdown } from '../../composables/useSmsCountdown'
import { sendSmsCode } from '../../data/sign-in'
import { messageOf, succeeded } from '../../services/reply'
import { feedback, showToast } from '../../shell/feedback'
import { digitsOf, mobileOf, phoneProblem, type Country } from './phone-number'

/** The page's own toast; 2000 ms unless told otherwise. */
export type Toast = (message: string, duration?: number) => void

const CODE_LENGTH = 4

/** A mobile number and the SMS code that proves it. */
export function useSmsForm(country: Readonly<Ref<Country>>, toast: Toast, texts: { sent?: string; failed: string }) {
  const form = reactive({ phone: '', captcha: '' })
  const { counting, countdown, isSending, startCountdown, stopCountdown, sendOnce } = useSmsCountdown()

  const canGetCaptcha = computed(() => !phoneProblem(form.phone, country.value))
  const mobile = computed(() => mobileOf(form.phone, country.value))

  function isPhoneRight(): boolean {
    const problem = phoneProblem(form.phone, country.value)
    if (problem) toast(problem)
    return !problem
  }

  async function requestCode() {
    try {
      const reply = await sendSmsCode(mobile.value)
      if (succeeded(reply)) {
        if (texts.sent) showToast({ title: texts.sent, icon: 'success', duration: 2000 })
        startCountdown()
      } else if (!feedback.toast) {
        // The client has said why, unless it said the same a moment ago.
        showToast({ title: texts.failed, duration: 2500 })
      }
    } catch (failure) {
      showToast({ title: messageOf(failure, texts.failed), duration: 2500 })
    }
  }

  return {
    form,
    mobile,
    canGetCaptcha,
    isSending,
    counting,
    countdown,
    stopCountdown,

    setPhone(typed: string) {
      form.phone = digitsOf(typed, country.value)
    },
    setCaptcha(typed: string) {
      form.captcha = typed.replace(/\D/g, '').slice(0, CODE_LENGTH)
    },
    clear() {
      form.phone = form.captcha = ''
      stopCountdown()
    },

    /** Both fields can be right; else the user hears of the first that cannot. */
    isComplete(): boolean {
      if (!isPhoneRight()) return false
      const complete = form.captcha.length === CODE_LENGTH
      if (!complete) toast('请输入4位验证码')
      return complete
    },

    handleGetCaptcha: () =>
      sendOnce(async () => {
        if (isPhoneRight()) await requestCode()
      }),
  }
}

export type SmsForm = ReturnType<typeof useSmsForm>
