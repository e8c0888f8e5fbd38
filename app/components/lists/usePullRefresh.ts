import { ref, type Ref } from 'vue'
import { isSingleTouch } from '../../shell/system'

/**
 * The list loads again if it is pulled down by at least this distance in px. The finger moves twice as far as the list.
 */
const MIN_PULL = 56
/** Maximum distance in px by which the list can be pulled down. */
const MAX_PULL = 88

/** Lets the user pull a list down from its top to load it again. */
export function usePullRefresh(
  scroller: Readonly<Ref<HTMLElement | null>>,
  canReloadList: () => boolean,
  reloadList: () => void,
) {
  const pullDistance = ref(0)
  let startY: number | null = null

  function startPull({ touches }: TouchEvent) {
    const isAtTop = scroller.value?.scrollTop === 0
    startY = canReloadList() && isAtTop && isSingleTouch(touches) ? touches[0].clientY : null
  }
  function updatePull({ touches }: TouchEvent) {
    if (startY !== null) pullDistance.value = Math.min(MAX_PULL, Math.max(0, (touches[0].clientY - startY) / 2))
  }
  function endPull() {
    if (pullDistance.value >= MIN_PULL) reloadList()
    startY = null
    pullDistance.value = 0
  }
  return { pullDistance, startPull, updatePull, endPull }
}
