import { ref } from 'vue'
import { onPageScroll, usePageElement } from '../../shell/page'

/** px that the page follows the finger, which moves twice as far. */
const FAR_ENOUGH = 40
const FURTHEST = 80

/** Pulling the page down shows the pets of the space, any scroll hides them. It loads nothing. */
export function usePetsStrip() {
  const isStripOpen = ref(false)
  /** px */
  const pulled = ref(0)
  const pageElement = usePageElement()
  let from: number | null = null

  function start({ touches }: TouchEvent): void {
    from = pageElement.value.scrollTop <= 0 ? touches[0].clientY : null
  }

  function move({ touches }: TouchEvent): void {
    if (from === null) return
    const distance = touches[0].clientY - from
    pulled.value = Math.min(Math.max(0, distance / 2), FURTHEST)
    // A page that fits the screen does not scroll.
    if (distance < -10) isStripOpen.value = false
  }

  function end(): void {
    if (pulled.value >= FAR_ENOUGH) isStripOpen.value = true
    pulled.value = 0
  }

  onPageScroll(() => void (isStripOpen.value = false))
  return { isStripOpen, pulled, pull: { start, move, end } }
}
