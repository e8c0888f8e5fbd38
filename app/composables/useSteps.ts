import type { Ref } from 'vue'
import { loadingInFront } from '../shell/overlays'
import { onBackPress } from '../shell/page'
import { createRepeatGuard } from './repeat-guard'

/**
 * The way through a page that asks for one thing after another. The second of two quick taps was not meant for the next
 * step, nor does it leave the page: it counts once the user has done something there (`touch`), and on the way back.
 */
export function useSteps(step: Ref<number>) {
  const guard = createRepeatGuard()

  /** False on the first step. */
  function stepBack(): boolean {
    if (!step.value) return false
    step.value--
    guard.close()
    return true
  }
  // No step changes under a page that is being saved.
  onBackPress(() => (!!step.value && !!loadingInFront()) || stepBack())

  return {
    stepBack,
    /** Moves on, or out of the page, unless it is the second of two quick taps. */
    once: (move: () => unknown): void => void (guard.pass() && move()),
    touch: guard.reset,
  }
}
