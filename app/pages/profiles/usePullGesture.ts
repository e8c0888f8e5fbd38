import { ref } from 'vue'
import { onPageScroll } from '../../shell/page'
import { isSingleTouch } from '../../shell/system'

/** px by which the page is pulled down before letting go loads it anew. */
const pullThreshold = 80
const FURTHEST = 120
/** How far the page follows the finger. */
const YIELD = 0.4
/** The spinner stays for a moment, so that one sees that something was done. */
const UNTIL_UP = 500

/** Pulling a profile down shifts it over its picture; the top bar blurs what passes beneath it. */
export function usePullGesture(load: () => Promise<unknown>) {
  const scrollTop = ref(0)
  const topBarOpacity = ref(0)
  const pullDistance = ref(0)
  const refreshing = ref(false)
  /** Where the finger came down; 0 while nothing is pulled. */
  let pullStartY = 0

  onPageScroll((position) => {
    scrollTop.value = position.scrollTop
    if (!refreshing.value) topBarOpacity.value = Math.min(position.scrollTop / 100, 1)
  })

  function handleTouchStart({ touches }: TouchEvent) {
    pullStartY = scrollTop.value <= 0 && isSingleTouch(touches) ? touches[0].pageY : 0
  }
  function handleTouchMove({ touches }: TouchEvent) {
    if (refreshing.value || scrollTop.value > 0 || !pullStartY) return
    pullDistance.value = Math.min(Math.max(0, YIELD * (touches[0].pageY - pullStartY)), FURTHEST)
  }
  function handleTouchEnd() {
    pullStartY = 0
    if (refreshing.value) return
    if (pullDistance.value >= pullThreshold) void triggerRefresh()
    else pullDistance.value = 0
  }
  async function triggerRefresh() {
    refreshing.value = true
    await load()
    await new Promise((resolve) => setTimeout(resolve, UNTIL_UP))
    refreshing.value = false
    pullDistance.value = 0
  }

  return { topBarOpacity, pullDistance, refreshing, handleTouchStart, handleTouchMove, handleTouchEnd }
}
