import type { Ref } from 'vue'
import { findVisibleLoadingMask } from '../shell/overlays'
import { onBackPress } from '../shell/page'
import { createRepeatGuard } from './repeat-guard'

/**
 * Handles "next" and "back" on a page with several steps. Ignores the second tap of a double tap, because it would skip
 * a step or close the page. Taps are accepted again after the user has done something in the new step (call
 * `acceptNextTap` then), and always when going back.
 */
export function useStepNavigation(step: Ref<number>) {
  const guard = createRepeatGuard()

  /** Goes to the previous step. Returns false on the first step. */
  function stepBack(): boolean {
    if (!step.value) return false
    step.value--
    guard.ignoreNextTaps()
    return true
  }
  // The phone's back button goes to the previous step, but does nothing while the page is being saved.
  onBackPress(() => (!!step.value && !!findVisibleLoadingMask()) || stepBack())

  return {
    stepBack,
    /** Runs a function that goes to the next step or closes the page, unless this is the second tap of a double tap. */
    runUnlessDoubleTap: (goToNextStep: () => unknown): void => void (guard.acceptTap() && goToNextStep()),
    acceptNextTap: guard.acceptNextTap,
  }
}
