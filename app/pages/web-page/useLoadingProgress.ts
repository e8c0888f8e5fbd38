import { onScopeDispose, ref } from 'vue'
import { isConnected } from '../../shell/network'

const STEP_MS = 300
const MAX_WHILE_LOADING = 85
/** Milliseconds after which a page that has not loaded counts as failed. */
const LOADING_TIMEOUT = 30_000

/**
 * Returns how much of a page has loaded, in percent. The numbers are simulated, because browsers don't report them for
 * an iframe.
 */
export function useLoadingProgress() {
  const progress = ref(0)
  const isLoading = ref(true)
  const hasError = ref(false)
  let stepTimer: ReturnType<typeof setInterval> | undefined
  let timeoutTimer: ReturnType<typeof setTimeout> | undefined

  function stopTimers() {
    clearInterval(stepTimer)
    clearTimeout(timeoutTimer)
  }

  function showError() {
    stopTimers()
    isLoading.value = false
    hasError.value = true
  }

  function startLoading() {
    stopTimers()
    isLoading.value = true
    hasError.value = false
    progress.value = 10
    if (!isConnected()) return showError()
    stepTimer = setInterval(() => {
      progress.value = Math.min(MAX_WHILE_LOADING, progress.value + Math.random() * 10)
    }, STEP_MS)
    timeoutTimer = setTimeout(showError, LOADING_TIMEOUT)
  }

  function completeLoading() {
    stopTimers()
    progress.value = 100
    isLoading.value = hasError.value = false
  }

  onScopeDispose(stopTimers)
  return { progress, isLoading, hasError, startLoading, completeLoading, showError }
}
