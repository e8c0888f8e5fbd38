import { watch } from 'vue'
import { createRepeatGuard } from '../../composables/repeat-guard'

/**
 * Returns a handler for `@click.capture` that ignores accidental taps: the second of two quick taps, and a tap right
 * after other buttons have appeared at the same place. The buttons must depend on the value of `getPageState`.
 */
export function useTapPauseAfterChange(getPageState: () => unknown) {
  const guard = createRepeatGuard()
  // A change counts as a tap, so that the next tap is ignored if it follows too soon.
  watch(getPageState, guard.acceptTap, { flush: 'sync' })
  return (event: Event) => void (guard.acceptTap() || event.stopPropagation())
}
