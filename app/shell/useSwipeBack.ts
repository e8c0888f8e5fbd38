import { ref } from 'vue'
import { pageStack, closePageAfterSwipe, topPage } from './page-stack'
import { isSingleTouch } from './system'

/** The gesture must start within this distance from the left edge, in px. */
const EDGE_WIDTH = 24
/** The page closes if it was moved by this share of the screen width. */
const MIN_DISTANCE_RATIO = 0.35
/** The page also closes after a faster swipe, in px per ms. */
const MIN_FLICK_SPEED = 0.5

/**
 * Lets the user close the visible page by swiping it to the right. Returns the handlers of the touch events, and
 * `offset`: how far the finger has moved the page, in px.
 */
export function useSwipeBack() {
  const offset = ref(0)
  let startPoint: { x: number; y: number; at: number } | null = null

  function startSwipe({ touches }: TouchEvent) {
    // A second finger ends the gesture.
    cancelSwipe()
    const page = topPage()
    const canSwipe = isSingleTouch(touches) && pageStack.length > 1 && !page?.definition.noSwipeBack
    startPoint =
      canSwipe && touches[0].clientX < EDGE_WIDTH
        ? { x: touches[0].clientX, y: touches[0].clientY, at: Date.now() }
        : null
  }
  function movePageWithFinger({ touches }: TouchEvent) {
    if (!startPoint) return
    const distance = touches[0].clientX - startPoint.x
    if (!offset.value && Math.abs(touches[0].clientY - startPoint.y) > Math.abs(distance)) startPoint = null
    else offset.value = Math.max(0, distance)
  }
  function cancelSwipe() {
    startPoint = null
    offset.value = 0
  }
  function endSwipe() {
    if (!startPoint) return
    const speed = offset.value / Math.max(1, Date.now() - startPoint.at)
    if (offset.value > innerWidth * MIN_DISTANCE_RATIO || (speed > MIN_FLICK_SPEED && offset.value > EDGE_WIDTH))
      closePageAfterSwipe()
    cancelSwipe()
  }
  return { offset, startSwipe, movePageWithFinger, endSwipe, cancelSwipe }
}
