import { DOUBLE_TAP_MS } from '../shell/useAccidentalTapBlocker'

/** Creates a guard that accepts a tap and ignores all taps within the next `milliseconds`, such as a double tap. */
export function createRepeatGuard(milliseconds = DOUBLE_TAP_MS) {
  let blockedUntil = 0
  return {
    /** Returns whether a tap should be handled. If so, the next taps are ignored for a moment. */
    acceptTap(): boolean {
      const now = performance.now()
      if (now < blockedUntil) return false
      blockedUntil = now + milliseconds
      return true
    },
    /** Ignores all taps within the next `milliseconds`, for example after the phone's back key has changed the page. */
    ignoreNextTaps(): void {
      blockedUntil = performance.now() + milliseconds
    },
    /** Accepts the next tap immediately, for example after a sheet was opened again. */
    acceptNextTap(): void {
      blockedUntil = 0
    },
  }
}
