import { computed, ref } from 'vue'
import { createRepeatGuard } from '../../composables/repeat-guard'

/** Milliseconds that the animation to the next item takes. */
const TURN_MS = 300
/** Part of the screen height that a slow swipe must cover to reach the next item. */
const MIN_SWIPE_SHARE = 0.2
/** Speed in px per millisecond at which a short swipe is enough to reach the next item. */
const MIN_FLICK_SPEED = 0.4

/**
 * Shows one of several items that each fill the screen. The user reaches the next or previous item with a swipe or the
 * mouse wheel. Then `onItemChange` is called with its index.
 */
export function useVerticalPager(itemCount: number, onItemChange: (index: number) => void) {
  const index = ref(0)
  /** Distance in px by which the finger has moved the current item. */
  const pullDistance = ref(0)
  let touchStart: { y: number; at: number } | null = null

  const hasItem = (itemIndex: number) => itemIndex >= 0 && itemIndex < itemCount
  function showItem(itemIndex: number) {
    if (!hasItem(itemIndex)) return
    index.value = itemIndex
    onItemChange(itemIndex)
  }

  function startSwipe({ touches }: TouchEvent) {
    touchStart = touches.length === 1 ? { y: touches[0].clientY, at: Date.now() } : null
  }
  function continueSwipe({ touches }: TouchEvent) {
    if (!touchStart) return
    const distance = touches[0].clientY - touchStart.y
    // Before the first and after the last item, the content follows the finger only a little.
    pullDistance.value = hasItem(index.value - Math.sign(distance)) ? distance : distance / 4
  }
  function endSwipe() {
    if (!touchStart) return
    const speed = Math.abs(pullDistance.value) / Math.max(1, Date.now() - touchStart.at)
    const shouldTurn = Math.abs(pullDistance.value) > innerHeight * MIN_SWIPE_SHARE || speed > MIN_FLICK_SPEED
    if (shouldTurn) showItem(index.value - Math.sign(pullDistance.value))
    touchStart = null
    pullDistance.value = 0
  }

  const guard = createRepeatGuard(TURN_MS * 2)
  const changeItemByWheel = ({ deltaY }: WheelEvent) =>
    void (guard.acceptTap() && showItem(index.value + Math.sign(deltaY)))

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
      wheel: changeItemByWheel,
    },
  }
}
