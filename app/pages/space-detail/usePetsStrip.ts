import { ref } from 'vue'
import { onPageScroll, usePageElement } from '../../shell/page'

/** px that the page follows the finger, which moves twice as far. */
const MIN_PULL = 40
const MAX_PULL = 80

/** Pulling the page down shows the pets of the space, any scroll hides them. It loads nothing. */
export function usePetsStrip() {
  const isStripOpen = ref(false)
  /** px */
  const pulled = ref(0)
  const pageElement = usePageElement()
  let startY: number | null = null

  function startPull({ touches }: TouchEvent): void {
    startY = pageElement.value.scrollTop <= 0 ? touches[0].clientY : null
  }

  function updatePull({ touches }: TouchEvent): void {
    if (startY === null) return
    const distance = touches[0].clientY - startY
    pulled.value = Math.min(Math.max(0, distance / 2), MAX_PULL)
    // A page that fits the screen does not scroll.
    if (distance < -10) isStripOpen.value = false
  }

  function endPull(): void {
    if (pulled.value >= MIN_PULL) isStripOpen.value = true
    pulled.value = 0
  }

  onPageScroll(() => void (isStripOpen.value = false))
  return { isStripOpen, pulled, pull: { start: startPull, move: updatePull, end: endPull } }
}
