import { onScopeDispose, readonly, ref } from 'vue'
import { oneAtATime } from '../services/one-at-a-time'

const SECONDS = 60

/**
 * The button that sends an SMS code: one request at a time, and none for a minute after a code was sent.
 *
 *     const code = useSmsCountdown()
 *     const getCode = () => code.sendOnce(async () => { await sendSmsCode(phone.value); code.startCountdown() })
 */
export function useSmsCountdown() {
  const counting = ref(false)
  /** Seconds until the next code may be sent; 60 when idle. */
  const countdown = ref(SECONDS)
  const { run, isRunning: isSending } = oneAtATime((send: () => Promise<unknown>) => send())
  let timer: ReturnType<typeof setInterval> | undefined

  function stopCountdown(): void {
    clearInterval(timer)
    counting.value = false
    countdown.value = SECONDS
  }

  function startCountdown(): void {
    stopCountdown()
    counting.value = true
    // The clock counts, not the ticks: they pause while the user reads the code in another app.
    const endsAt = Date.now() + SECONDS * 1000
    timer = setInterval(() => {
      countdown.value = Math.round((endsAt - Date.now()) / 1000)
      if (countdown.value <= 0) stopCountdown()
    }, 1000)
  }

  /** Runs `send`, unless a request is under way or the countdown runs. */
  async function sendOnce(send: () => Promise<unknown>): Promise<void> {
    if (!counting.value) await run(send)
  }

  onScopeDispose(stopCountdown)

  return {
    counting: readonly(counting),
    countdown: readonly(countdown),
    isSending,
    startCountdown,
    stopCountdown,
    sendOnce,
  }
}
