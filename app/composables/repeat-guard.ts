/** Lets one tap pass and holds back those that follow it too closely. */
export function createRepeatGuard(milliseconds = 300) {
  let freeAt = 0
  return {
    /** True for the tap that counts; it closes the guard. */
    pass(): boolean {
      const now = performance.now()
      if (now < freeAt) return false
      freeAt = now + milliseconds
      return true
    },
    /** The next tap counts at once, as after a new opening. */
    reset(): void {
      freeAt = 0
    },
  }
}
