import { ref } from 'vue'
import { pageStack, swipeBack, topPage } from './page-stack'
import { touchesAlone } from './system'

/** The gesture starts this close to the left edge, in px. */
const EDGE = 24
const FAR_ENOUGH = 0.35
/** px per ms */
const FLICK = 0.5

/** Sliding the page in front out to the right under the finger. */
export function useSwipeBack() {
  const offset = ref(0)
  let from: { x: number; y: number; at: number } | null = null

  function start({ touches }: TouchEvent) {
    // A second finger ends it.
    cancel()
    const page = topPage()
    const possible = touchesAlone(touches) && pageStack.length > 1 && !page?.definition.noSwipeBack
    from =
      possible && touches[0].clientX < EDGE ? { x: touches[0].clientX, y: touches[0].clientY, at: Date.now() } : null
  }
  function move({ touches }: TouchEvent) {
    if (!from) return
    const across = touches[0].clientX - from.x
    if (!offset.value && Math.abs(touches[0].clientY - from.y) > Math.abs(across)) from = null
    else offset.value = Math.max(0, across)
  }
  function cancel() {
    from = null
    offset.value = 0
  }
  function end() {
    if (!from) return
    const speed = offset.value / Math.max(1, Date.now() - from.at)
    if (offset.value > innerWidth * FAR_ENOUGH || (speed > FLICK && offset.value > EDGE)) swipeBack()
    cancel()
  }
  return { offset, start, move, end, cancel }
}
