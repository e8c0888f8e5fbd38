import { onScopeDispose, ref } from 'vue'
import { isConnected } from '../../shell/network'

const STEP = 300
const MOST_BEFORE_END = 85
/** ms after which a page that has not come counts as failed. */
const PATIENCE = 30_000

/** How far a page seems to have loaded: a browser does not tell. */
export function useProgress() {
  const progress = ref(0)
  const isLoading = ref(true)
  const hasError = ref(false)
  let steps: ReturnType<typeof setInterval> | undefined
  let patience: ReturnType<typeof setTimeout> | undefined

  function stop() {
    clearInterval(steps)
    clearTimeout(patience)
  }

  function settle(isFailed: boolean) {
    stop()
    isLoading.value = false
    hasError.value = isFailed
  }
  const fail = () => settle(true)

  function start() {
    stop()
    isLoading.value = true
    hasError.value = false
    progress.value = 10
    if (!isConnected()) return fail()
    steps = setInterval(() => {
      progress.value = Math.min(MOST_BEFORE_END, progress.value + Math.random() * 10)
    }, STEP)
    patience = setTimeout(fail, PATIENCE)
  }

  function end() {
    progress.value = 100
    settle(false)
  }

  onScopeDispose(stop)
  return { progress, isLoading, hasError, start, end, fail }
}
