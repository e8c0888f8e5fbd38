import { onScopeDispose, readonly, ref } from 'vue'
import { oneAtATime } from '../services/one-at-a-time'

const SECONDS = 60

/**
 * State of a button that sends an SMS code. Only one request can run at a time. After a code was sent, the button is
 * disabled for a minute.
 *
 *     const code = useSmsCountdown()
 *     const getCode = () =>
 *       code.sendCodeUnlessWaiting(async () => { await sendSmsCode(phone.value); code.startCountdown() })
 */
export function useSmsCountdown() {
  const counting = ref(false)
  /** Seconds until another code can be sent, or 60 if the countdown is not running. */
  const countdown = ref(SECONDS)
  const { run, isRunning: isSending } = oneAtATime((sendCode: () => Promise<unknown>) => sendCode())
  let timer: ReturnType<typeof setInterval> | undefined

  function stopCountdown(): void {
    clearInterval(timer)
    counting.value = false
    countdown.value = SECONDS
  }

  function startCountdown(): void {
    stopCountdown()
    counting.value = true
    // Calculates the rest from the clock, because the timer pauses while the user reads the code in another app.
    const endsAt = Date.now() + SECONDS * 1000
    timer = setInterval(() => {
      countdown.value = Math.round((endsAt - Date.now()) / 1000)
      if (countdown.value <= 0) stopCountdown()
    }, 1000)
  }

  /** Runs `sendCode`, unless another request or the countdown is running. */
  async function sendCodeUnlessWaiting(sendCode: () => Promise<unknown>): Promise<void> {
    if (!counting.value) await run(sendCode)
  }

  onScopeDispose(stopCountdown)

  return {
    counting: readonly(counting),
    countdown: readonly(countdown),
    isSending,
    startCountdown,
    stopCountdown,
    sendCodeUnlessWaiting,
  }
}
