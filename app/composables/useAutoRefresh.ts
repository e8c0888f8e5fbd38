import { onScopeDispose, watch, type Ref } from 'vue'
import { withoutErrorToasts } from '../services/request'
import { isConnected, onNetworkChange } from '../shell/network'
import { usePage } from '../shell/page'
import { onLeftPageFinished } from '../shell/page-stack'

/** State of data from the backend. Both `usePagedList` and `useRecord` return it. */
export interface LoadState {
  /** Whether there is data, from the backend or the cache. */
  isKnown: Readonly<Ref<boolean>>
  isLoading: Readonly<Ref<boolean>>
  /** Message of the last error for the user, or "". */
  errorMessage: Readonly<Ref<string>>
  /** Whether the data was deleted or the user may no longer see it. Then there are no retries. */
  isGone?: Readonly<Ref<boolean>>
  refresh: () => Promise<unknown>
}

/** Runs a task repeatedly while the page is visible. Its requests show no error toasts. */
export function useIntervalWhileShown(milliseconds: number, task: () => void): void {
  const page = usePage()
  let timer: ReturnType<typeof setInterval> | undefined
  const stopTimer = () => clearInterval(timer)
  function startOrStopTimer(isPageShown: boolean) {
    stopTimer()
    if (isPageShown) timer = setInterval(withoutErrorToasts, milliseconds, task)
  }
  watch(() => page?.isShown ?? true, startOrStopTimer, { immediate: true, flush: 'sync' })
  onScopeDispose(stopTimer)
}

/**
 * Sends requests without error toasts if the phone is offline. Use it for data that the page loads by itself, because
 * the page then shows that it is offline.
 */
export const withoutOfflineToasts = <Result>(sendRequests: () => Result): Result =>
  isConnected() ? sendRequests() : withoutErrorToasts(sendRequests)

/** The first retry follows soon, because often only one reply was lost. */
const FIRST_RETRY_DELAY = 1000
const RETRY_INTERVAL = 10_000

/**
 * Loads data again after an error: after one second, then every ten seconds while the page is visible, and when the
 * network is back.
 */
export function useAutoRetry(getLoadState: () => Omit<LoadState, 'isKnown'>): void {
  const page = usePage()
  function retryAfterError() {
    const { errorMessage, isLoading, isGone, refresh } = getLoadState()
    if ((page?.isShown ?? true) && errorMessage.value && !isGone?.value && !isLoading.value) void refresh()
  }
  useIntervalWhileShown(RETRY_INTERVAL, retryAfterError)
  onScopeDispose(onNetworkChange(() => withoutErrorToasts(retryAfterError)))

  let firstRetry: ReturnType<typeof setTimeout> | undefined
  const cancelFirstRetry = () => clearTimeout(firstRetry)
  function scheduleFirstRetry(errorMessage: string) {
    cancelFirstRetry()
    if (errorMessage) firstRetry = setTimeout(withoutErrorToasts, FIRST_RETRY_DELAY, retryAfterError)
  }
  watch(() => getLoadState().errorMessage.value, scheduleFirstRetry)
  onScopeDispose(cancelFirstRetry)
}

/**
 * Loads data whenever the page becomes visible, and again after errors. Shows no error toast if the page already shows
 * an error, or will show that the phone is offline.
 */
export function useAutoRefresh(getLoadState: () => LoadState): void {
  const page = usePage()
  const isPageShown = () => page?.isShown ?? true
  function refreshIfPageIsShown() {
    if (!isPageShown()) return
    const { errorMessage, refresh } = getLoadState()
    void (errorMessage.value ? withoutErrorToasts(refresh) : withoutOfflineToasts(refresh))
  }
  watch([getLoadState, isPageShown], refreshIfPageIsShown, { immediate: true, flush: 'sync' })
  onScopeDispose(onLeftPageFinished(refreshIfPageIsShown))
  useAutoRetry(getLoadState)
}
