import { DOUBLE_TAP } from '../shell/useSecondTaps'

/** Lets one tap pass and holds back those that follow it too closely: the second of a double tap, also of a slow one. */
export function createRepeatGuard(milliseconds = DOUBLE_TAP) {
  let freeAt = 0
  return {
    /** True for the tap that counts; it closes the guard. */
    pass(): boolean {
      const now = performance.now()
      if (now < freeAt) return false
      freeAt = now + milliseconds
      return true
    },
    /** The next tap comes too soon, whatever was before. */
    close(): void {
      freeAt = performance.now() + milliseconds
    },
    /** The next tap counts at once, as after a new opening. */
    reset(): void {
      freeAt = 0
    },
  }
}
