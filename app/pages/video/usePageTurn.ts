import { computed, ref } from 'vue'
import { createRepeatGuard } from '../../composables/repeat-guard'

/** ms */
const TURN_MS = 300
/** Share of the screen. */
const MIN_SWIPE_SHARE = 0.2
/** px per ms */
const MIN_FLICK_SPEED = 0.4

/** Pages as high as the screen that a finger, or a mouse wheel, turns up and down. */
export function useVerticalPager(count: number, onTurn: (index: number) => void) {
  const index = ref(0)
  /** px that the finger has moved the page. */
  const pullDistance = ref(0)
  let touchStart: { y: number; at: number } | null = null

  const hasPage = (page: number) => page >= 0 && page < count
  function turnTo(page: number) {
    if (!hasPage(page)) return
    index.value = page
    onTurn(page)
  }

  function startSwipe({ touches }: TouchEvent) {
    touchStart = touches.length === 1 ? { y: touches[0].clientY, at: Date.now() } : null
  }
  function continueSwipe({ touches }: TouchEvent) {
    if (!touchStart) return
    const distance = touches[0].clientY - touchStart.y
    // Beyond the first and the last page it goes hard.
    pullDistance.value = hasPage(index.value - Math.sign(distance)) ? distance : distance / 4
  }
  function endSwipe() {
    if (!touchStart) return
    const speed = Math.abs(pullDistance.value) / Math.max(1, Date.now() - touchStart.at)
    const shouldTurn = Math.abs(pullDistance.value) > innerHeight * MIN_SWIPE_SHARE || speed > MIN_FLICK_SPEED
    if (shouldTurn) turnTo(index.value - Math.sign(pullDistance.value))
    touchStart = null
    pullDistance.value = 0
  }

  const guard = createRepeatGuard(TURN_MS * 2)
  const turnByWheel = ({ deltaY }: WheelEvent) => void (guard.acceptTap() && turnTo(index.value + Math.sign(deltaY)))

  return {
    index,
    trackStyle: computed(() => ({
      translate: `0 calc(${index.value * -100}% + ${pullDistance.value}px)`,
      transitionDuration: pullDistance.value ? '0s' : `${TURN_MS}ms`,
    })),
    pagerListeners: {
      touchstart: startSwipe,
      touchmove: continueSwipe,
      touchend: endSwipe,
      touchcancel: endSwipe,
      wheel: turnByWheel,
    },
  }
}
