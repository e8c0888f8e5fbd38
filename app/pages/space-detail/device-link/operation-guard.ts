import type { BusyFlags, CardState } from './types'

const GUARD = 10_000

/**
 * Remembers when the user last operated a control. For ten seconds after that what devices say does not move the
 * guarded controls; then `onEnd` lets them catch up.
 */
export function createOperationGuard(cards: CardState, busy: BusyFlags, onEnd: () => void) {
  let lastComponentOperationTime = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const isComponentOperationActive = () => Date.now() - lastComponentOperationTime < GUARD

  function unlockBrightness(): void {
    busy.brightnessSyncLocked = false
    cards.localBrightnessValue = null
  }

  function end(): void {
    clearTimeout(timer)
    lastComponentOperationTime = 0
    unlockBrightness()
    onEnd()
  }

  function touchComponentOperation(): void {
    lastComponentOperationTime = Date.now()
    clearTimeout(timer)
    timer = setTimeout(end, GUARD)
  }

  return {
    isComponentOperationActive,
    touchComponentOperation,
    unlockBrightness,

    lockBrightnessSync(value: number): void {
      busy.brightnessSyncLocked = true
      cards.localBrightnessValue = value
      touchComponentOperation()
    },

    endGuard: end,
    stop: () => clearTimeout(timer),
  }
}
