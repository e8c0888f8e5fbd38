import { createRepeatGuard } from '../../composables/repeat-guard'

/** The operation, deaf to a second call within 300 ms. */
export function guarded<Arguments extends unknown[]>(operation: (...given: Arguments) => void) {
  const guard = createRepeatGuard(300)
  return (...given: Arguments) => {
    if (guard.pass()) operation(...given)
  }
}
