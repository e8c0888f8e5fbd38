import { ref } from 'vue'
import { onPageScroll } from '../../shell/page'
import { isSingleTouch } from '../../shell/system'

/** Distance in pixels that the page must be pulled down to load it again. */
const pullThreshold = 80
const MAX_PULL = 120
/** The part of the finger's movement by which the page moves. */
const PULL_FACTOR = 0.4
/** Milliseconds for which the spinner stays visible after loading, so that the user notices it. */
const EXTRA_SPINNER_MS = 500

/**
 * Loads a profile again when the user pulls it down. Returns the distance by which the page has moved, and the opacity
 * of the top bar, which increases when the page is scrolled.
 */
export function usePullGesture(reloadPage: () => Promise<unknown>) {
  const scrollTop = ref(0)
  const topBarOpacity = ref(0)
  const pullDistance = ref(0)
  const refreshing = ref(false)
  /** Vertical position where the touch started, or 0 if the page is not being pulled. */
  let pullStartY = 0

  function updateTopBarOpacity(position: { scrollTop: number }) {
    scrollTop.value = position.scrollTop
    if (!refreshing.value) topBarOpacity.value = Math.min(position.scrollTop / 100, 1)
  }
  onPageScroll(updateTopBarOpacity)

  function handleTouchStart({ touches }: TouchEvent) {
    pullStartY = scrollTop.value <= 0 && isSingleTouch(touches) ? touches[0].pageY : 0
  }
  function handleTouchMove({ touches }: TouchEvent) {
    if (refreshing.value || scrollTop.value > 0 || !pullStartY) return
    pullDistance.value = Math.min(Math.max(0, PULL_FACTOR * (touches[0].pageY - pullStartY)), MAX_PULL)
  }
  function handleTouchEnd() {
    pullStartY = 0
    if (refreshing.value) return
    if (pullDistance.value >= pullThreshold) void triggerRefresh()
    else pullDistance.value = 0
  }
  async function triggerRefresh() {
    refreshing.value = true
    await reloadPage()
    await new Promise((resolve) => setTimeout(resolve, EXTRA_SPINNER_MS))
    refreshing.value = false
    pullDistance.value = 0
  }

  return { topBarOpacity, pullDistance, refreshing, handleTouchStart, handleTouchMove, handleTouchEnd }
}
