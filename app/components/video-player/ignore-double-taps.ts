import { createRepeatGuard } from '../../composables/repeat-guard'

/** Wraps a function so that a second call within 300 ms is ignored, for example after a double tap. */
export function ignoreDoubleTaps<Arguments extends unknown[]>(operation: (...parameters: Arguments) => void) {
  const guard = createRepeatGuard(300)
  return (...parameters: Arguments) => {
    if (guard.acceptTap()) operation(...parameters)
  }
}
