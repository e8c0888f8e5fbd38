import { watch } from 'vue'
import { createRepeatGuard } from '../../composables/repeat-guard'

/**
 * Where buttons take each other's place, a tap that was meant for the one before does nothing: the second of two quick
 * ones, or one that comes just as `view` changes. For `@click.capture` around them.
 */
export function useSteadyTaps(view: () => unknown) {
  const guard = createRepeatGuard()
  watch(view, guard.acceptTap, { flush: 'sync' })
  return (event: Event) => void (guard.acceptTap() || event.stopPropagation())
}
