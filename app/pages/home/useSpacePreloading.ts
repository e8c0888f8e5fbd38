import { onScopeDispose, watch } from 'vue'
import { log } from '../../shell/log'

/** Milliseconds for which a space must stay visible before its data is loaded in advance. */
const PRELOAD_DELAY = 1000

/**
 * Loads the data of the visible space before the user opens it. Otherwise its page would have to wait for two replies,
 * one after the other.
 */
export function useSpacePreloading(getCurrentSpaceId: () => number | undefined) {
  const preloadedIds = new Set<number>()
  let timer: ReturnType<typeof setTimeout> | undefined

  async function preloadSpaceOnce(id: number) {
    preloadedIds.add(id)
    try {
      const { preloadSpace } = await import('../../data/spaces/preload-space')
      await preloadSpace(String(id))
    } catch (error) {
      preloadedIds.delete(id)
      log('warn', 'pages/home', '空间未能提前读取:', error)
    }
  }
  function schedulePreloading(id: number | undefined) {
    clearTimeout(timer)
    if (id && !preloadedIds.has(id)) timer = setTimeout(preloadSpaceOnce, PRELOAD_DELAY, id)
  }
  watch(getCurrentSpaceId, schedulePreloading, { immediate: true })
  onScopeDispose(() => clearTimeout(timer))
}
