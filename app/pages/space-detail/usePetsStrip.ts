import { ref } from 'vue'
import { onPageScroll, usePageElement } from '../../shell/page'

/** The page must be pulled down by at least this distance in px to show the pets. The finger moves twice as far. */
const MIN_PULL = 40
/** The page can't be pulled further than this distance in px. */
const MAX_PULL = 80

/** Shows the pets of the space when the user pulls the page down, and hides them when the user scrolls. */
export function usePetsStrip() {
  const isStripOpen = ref(false)
  /** Distance in px by which the page is pulled down at the moment. */
  const pullDistance = ref(0)
  const pageElement = usePageElement()
  /** Vertical position at which the touch started, or null if the page was not at its top. */
  let startY: number | null = null

  function startPullingPageDown({ touches }: TouchEvent): void {
    startY = pageElement.value.scrollTop <= 0 ? touches[0].clientY : null
  }

  function pullPageDown({ touches }: TouchEvent): void {
    if (startY === null) return
    const distance = touches[0].clientY - startY
    pullDistance.value = Math.min(Math.max(0, distance / 2), MAX_PULL)
    // A page that fits the screen doesn't scroll, so an upward movement must hide the pets too.
    if (distance < -10) isStripOpen.value = false
  }

  function showPetsIfPulledFarEnough(): void {
    if (pullDistance.value >= MIN_PULL) isStripOpen.value = true
    pullDistance.value = 0
  }

  onPageScroll(() => void (isStripOpen.value = false))
  return {
    isStripOpen,
    pullDistance,
    pull: { start: startPullingPageDown, move: pullPageDown, end: showPetsIfPulledFarEnough },
  }
}
