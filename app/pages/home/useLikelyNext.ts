import { onScopeDispose, watch } from 'vue'
import { log } from '../../shell/log'

/** ms after which somebody who looks at a space counts as one who may open it. */
const REST = 1000

/** Has the first screen of the space in front ready before its tap: on a slow network that takes two answers. */
export function useLikelyNext(spaceInFront: () => number | undefined) {
  const prepared = new Set<number>()
  let timer: ReturnType<typeof setTimeout> | undefined

  async function prepare(id: number) {
    prepared.add(id)
    try {
      const { preloadSpace: prepareSpace } = await import('../../data/spaces/preload-space')
      await prepareSpace(String(id))
    } catch (error) {
      prepared.delete(id)
      log('warn', 'pages/home', '空间未能提前读取:', error)
    }
  }
  watch(
    spaceInFront,
    (id) => {
      clearTimeout(timer)
      if (id && !prepared.has(id)) timer = setTimeout(prepare, REST, id)
    },
    { immediate: true },
  )
  onScopeDispose(() => clearTimeout(timer))
}
