import { getCurrentScope, onScopeDispose, watch } from 'vue'
import { isGoneError, hasSucceeded, type ApiResponse } from '../services/reply'
import { getCurrentSessionId, onSessionEnd } from '../services/session'
import { TransportFailure } from '../shell/http'
import { getErrorOrOfflineMessage } from './send-or-show-error'

interface LoadResult<Data> {
  /** The loaded data, or undefined after an error. */
  data?: Data
  /** Error message for the user, or "". */
  errorMessage: string
  /** Whether the data was deleted or the user may no longer see it. */
  isGone: boolean
  /** Whether the backend could be reached, but has not returned the data. */
  isRefused: boolean
}

/** Returns the data of a successful reply. Throws if there was an error or there is no data. */
export function requireData<Data>(reply: ApiResponse<Data>): Data {
  if (!hasSucceeded(reply)) throw reply
  // The reply itself can't be thrown here, because its `msg` says that the request was successful.
  if (reply.data === undefined || reply.data === null) throw new Error()
  return reply.data
}

interface LatestLoaderOptions {
  /** Returns the values that decide what is loaded, such as an id or a selected tab. */
  getRequestKey?: () => unknown
  /** Called when the result of `getRequestKey` has changed since the last request. Should load the data again. */
  reloadData: () => void
  /** Called at sign-out. Should remove the user's data from the screen. */
  clearData: () => void
  /** Shown if an error has no message of its own. */
  failed?: string
}

/**
 * Creates a loader for data that is requested repeatedly. Only the reply to the latest request counts. A reply is also
 * ignored if the user has signed out, the component was unmounted, or the result of `getRequestKey` has changed.
 */
export function createLoaderForLatestReply({
  getRequestKey,
  reloadData,
  clearData,
  failed = '加载失败',
}: LatestLoaderOptions) {
  let latestRequest = 0
  const serializeRequestKey = () => JSON.stringify([getRequestKey?.()])
  let keyAtLastRequest: string | undefined
  /** Ignores the replies to all requests that are still running. */
  const ignoreRunningRequests = () => void latestRequest++

  function clearDataAtSignOut() {
    ignoreRunningRequests()
    clearData()
  }
  if (getCurrentScope()) {
    onScopeDispose(ignoreRunningRequests)
    onScopeDispose(onSessionEnd(clearDataAtSignOut))
  }

  function reloadIfRequestKeyChanged(newKey: string) {
    if (keyAtLastRequest !== undefined && keyAtLastRequest !== newKey) reloadData()
  }
  watch(serializeRequestKey, reloadIfRequestKeyChanged)

  /** Loads data and returns the result. Returns null if the result must be ignored. Never rejects. */
  async function loadUnlessOutdated<Data>(sendRequest: () => Promise<Data>): Promise<LoadResult<Data> | null> {
    const thisRequest = ++latestRequest
    keyAtLastRequest = serializeRequestKey()
    const session = getCurrentSessionId()
    const result = await sendRequest().then(
      (data): LoadResult<Data> => ({ data, errorMessage: '', isGone: false, isRefused: false }),
      (error): LoadResult<Data> => ({
        errorMessage: getErrorOrOfflineMessage(error, failed),
        isGone: isGoneError(error),
        isRefused: !(error instanceof TransportFailure),
      }),
    )
    const isCurrent =
      thisRequest === latestRequest && session === getCurrentSessionId() && keyAtLastRequest === serializeRequestKey()
    return isCurrent ? result : null
  }

  return { load: loadUnlessOutdated, ignoreRunningRequests }
}
