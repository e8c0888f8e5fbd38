import { computed, ref } from 'vue'
import { createRepeatGuard } from '../../composables/repeat-guard'

/** ms */
const PAGE_TURN = 300
/** Share of the screen. */
const FAR_ENOUGH = 0.2
/** px per ms */
const FLICK = 0.4

/** Pages as high as the screen that a finger, or a mouse wheel, turns up and down. */
export function usePageTurn(count: number, turned: (index: number) => void) {
  const index = ref(0)
  /** px that the finger has moved the page. */
  const pulled = ref(0)
  let from: { y: number; at: number } | null = null

  const exists = (page: number) => page >= 0 && page < count
  function turnTo(page: number) {
    if (!exists(page)) return
    index.value = page
    turned(page)
  }

  function start({ touches }: TouchEvent) {
    from = touches.length === 1 ? { y: touches[0].clientY, at: Date.now() } : null
  }
  function move({ touches }: TouchEvent) {
    if (!from) return
    const distance = touches[0].clientY - from.y
    // Beyond the first and the last page it goes hard.
    pulled.value = exists(index.value - Math.sign(distance)) ? distance : distance / 4
  }
  function end() {
    if (!from) return
    const speed = Math.abs(pulled.value) / Math.max(1, Date.now() - from.at)
    const turns = Math.abs(pulled.value) > innerHeight * FAR_ENOUGH || speed > FLICK
    if (turns) turnTo(index.value - Math.sign(pulled.value))
    from = null
    pulled.value = 0
  }

  const guard = createRepeatGuard(PAGE_TURN * 2)
  const wheel = ({ deltaY }: WheelEvent) => void (guard.acceptTap() && turnTo(index.value + Math.sign(deltaY)))

  return {
    index,
    track: computed(() => ({
      translate: `0 calc(${index.value * -100}% + ${pulled.value}px)`,
      transitionDuration: pulled.value ? '0s' : `${PAGE_TURN}ms`,
    })),
    touches: { touchstart: start, touchmove: move, touchend: end, touchcancel: end, wheel },
  }
}
