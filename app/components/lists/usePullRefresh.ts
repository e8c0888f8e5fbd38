import { ref, type Ref } from 'vue'
import type { PageHooks } from './page-stack'
import { touchesAlone } from './system'

const TRIGGER = 56
const FURTHEST = 88

/** Pulling a list down from its top to load it anew. */
export function usePullRefresh(
  scroller: Readonly<Ref<HTMLElement | null>>,
  hooks: PageHooks['pullDownRefresh'],
  enabled: () => boolean,
) {
  const pulled = ref(0)
  const refreshing = ref(false)
  let from: number | null = null

  function start({ touches }: TouchEvent) {
    const possible = enabled() && !refreshing.value && scroller.value?.scrollTop === 0 && touchesAlone(touches)
    from = possible ? touches[0].clientY : null
  }
  function move(event: TouchEvent) {
    if (from !== null) pulled.value = Math.min(FURTHEST, Math.max(0, (event.touches[0].clientY - from) / 2))
  }
  async function end() {
    const far = pulled.value >= TRIGGER
    from = null
    pulled.value = 0
    if (!far) return
    refreshing.value = true
    await Promise.allSettled(hooks.map(async (hook) => hook()))
    refreshing.value = false
  }
  return { pulled, refreshing, start, move, end }
}
