import { watch } from 'vue'
import { createRepeatGuard } from '../../composables/repeat-guard'

/**
 * Returns a handler for `@click.capture` that blocks accidental taps on a button that has just replaced another one. It
 * blocks the second of two quick taps, and taps right after the value of `getPageState` has changed, because other
 * buttons are visible then.
 */
export function useReplacedButtonGuard(getPageState: () => unknown) {
  const guard = createRepeatGuard()
  watch(getPageState, guard.acceptTap, { flush: 'sync' })
  return (event: Event) => void (guard.acceptTap() || event.stopPropagation())
}
