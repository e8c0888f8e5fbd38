import { ref, type Ref } from 'vue'
import { touchesAlone } from '../../shell/system'

/** px that the list follows the finger, which moves twice as far. */
const FAR_ENOUGH = 56
const FURTHEST = 88

/** Pulling a list down from its top to load it anew. */
export function usePullRefresh(
  scroller: Readonly<Ref<HTMLElement | null>>,
  isPossible: () => boolean,
  refresh: () => void,
) {
  const pulled = ref(0)
  let from: number | null = null

  function start({ touches }: TouchEvent) {
    const isAtTop = scroller.value?.scrollTop === 0
    from = isPossible() && isAtTop && touchesAlone(touches) ? touches[0].clientY : null
  }
  function move({ touches }: TouchEvent) {
    if (from !== null) pulled.value = Math.min(FURTHEST, Math.max(0, (touches[0].clientY - from) / 2))
  }
  function end() {
    if (pulled.value >= FAR_ENOUGH) refresh()
    from = null
    pulled.value = 0
  }
  return { pulled, start, move, end }
}
