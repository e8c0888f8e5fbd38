import { ref } from 'vue'
import { sendSmsCode } from '../data/users/sign-in'
import { hasSucceeded } from '../services/reply'
import { overlays, showToast } from '../shell/overlays'
import { reasonOf } from './attempt'
import { useSmsCountdown } from './useSmsCountdown'

const CODE_LENGTH = 4

interface Needs {
  /** The number as the backend wants it, or "" after telling the user what is wrong with it. */
  getMobile: () => string
  /** One of `SMS_SCENE`. */
  scene?: number
  sent?: string
  failed: string
}

/** An SMS code that proves a mobile number: the way to get one, and what the user types of it. */
export function useSmsCode({ getMobile, scene, sent, failed }: Needs) {
  const code = ref('')
  const countdown = useSmsCountdown()

  async function requestCode(mobile: string) {
    const before = code.value
    try {
      const reply = await sendSmsCode(mobile, scene)
      if (hasSucceeded(reply)) {
        if (sent) showToast({ title: sent, icon: 'success', duration: 2000 })
        // The code from before no longer counts, and would leave no room for the new one. That may be here already: an
        // SMS can be quicker than the answer.
        if (code.value === before) code.value = ''
        countdown.startCountdown()
      } else if (!overlays.toast) {
        // The client has said why, unless it said the same a moment ago.
        showToast({ title: failed, duration: 2500 })
      }
    } catch (failure) {
      showToast({ title: reasonOf(failure, failed), duration: 2500 })
    }
  }

  return {
    ...countdown,
    code,
    setCode(typed: string) {
      code.value = typed.replace(/\D/g, '').slice(0, CODE_LENGTH)
    },
    isCodeComplete: () => code.value.length === CODE_LENGTH,
    handleGetCaptcha: () =>
      countdown.sendOnce(async () => {
        const mobile = getMobile()
        if (mobile) await requestCode(mobile)
      }),
  }
}

export type SmsCode = ReturnType<typeof useSmsCode>
