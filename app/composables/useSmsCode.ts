import { ref } from 'vue'
import { sendSmsCode } from '../data/users/sign-in'
import { hasSucceeded } from '../services/reply'
import { overlays, showToast } from '../shell/overlays'
import { getErrorOrOfflineMessage } from './send-or-show-error'
import { useSmsCountdown } from './useSmsCountdown'

const CODE_LENGTH = 4

interface SmsCodeOptions {
  /**
   * Returns the phone number in the form for the backend. If it is invalid, shows an error to the user and returns "".
   */
  getMobile: () => string
  /** Purpose of the code, one of `SMS_SCENE`. */
  scene?: number
  /** Text of the toast after the code was sent. Without it, there is no toast. */
  sent?: string
  /** Shown if an error has no message of its own. */
  failed: string
}

/** Requests SMS codes for a phone number, and holds the code that the user enters. */
export function useSmsCode({ getMobile, scene, sent: successText, failed }: SmsCodeOptions) {
  const code = ref('')
  const countdown = useSmsCountdown()

  async function requestCode() {
    const mobile = getMobile()
    if (!mobile) return
    const previousCode = code.value
    try {
      const reply = await sendSmsCode(mobile, scene)
      if (hasSucceeded(reply)) {
        if (successText) showToast({ title: successText, icon: 'success', duration: 2000 })
        // Clears the old code, because it is no longer valid. But the SMS may arrive before the reply, and the user or
        // the phone may have entered the new code already. Then it stays.
        if (code.value === previousCode) code.value = ''
        countdown.startCountdown()
      } else if (!overlays.toast) {
        // Usually `request` has shown the error. It doesn't repeat some errors within 30 seconds.
        showToast({ title: failed, duration: 2500 })
      }
    } catch (error) {
      showToast({ title: getErrorOrOfflineMessage(error, failed), duration: 2500 })
    }
  }

  /** Sends an SMS code to the phone number, unless the button is disabled or the number is invalid. */
  const requestCodeUnlessWaiting = () => countdown.sendCodeUnlessWaiting(requestCode)

  return {
    ...countdown,
    code,
    /** Stores the entered code without characters that are not digits. */
    setCode(enteredText: string) {
      code.value = enteredText.replace(/\D/g, '').slice(0, CODE_LENGTH)
    },
    isCodeComplete: () => code.value.length === CODE_LENGTH,
    handleGetCaptcha: requestCodeUnlessWaiting,
  }
}

export type SmsCode = ReturnType<typeof useSmsCode>
