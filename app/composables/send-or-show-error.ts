import { getErrorMessage, hasSucceeded, type ApiResponse } from '../services/reply'
import { overlays, hideToast, showLoading, showToast } from '../shell/overlays'
import { isConnected } from '../shell/network'

/**
 * Returns the message of an error to show to the user, or `fallback` if it has none. Without a network connection, the
 * message always says that the user is offline.
 */
export const getErrorOrOfflineMessage = (error: unknown, fallback: string): string =>
  isConnected() ? getErrorMessage(error, fallback) : '您的网络故障了，请检查网络再试'

interface ErrorTexts {
  /** Shown if an error has no message of its own. */
  failed: string
  /** Like `failed`, but for requests that the backend has refused. */
  refused?: string
}

/**
 * Hides the toast that `request` has shown for an error, because the caller shows the same message itself. A toast
 * from before the request stays.
 */
function hideToastOfRequest(toastBeforeRequest: typeof overlays.toast): void {
  if (overlays.toast !== toastBeforeRequest) hideToast()
}

/** Sends a request that changes data. Resolves to null if it succeeds, otherwise to an error message for the user. */
export async function sendAndGetError(
  sendRequest: () => Promise<ApiResponse | void>,
  { failed, refused = failed }: ErrorTexts,
): Promise<string | null> {
  const toastBeforeRequest = overlays.toast
  try {
    const reply = await sendRequest()
    if (!reply || hasSucceeded(reply)) return null
    // For some errors, `request` returns an empty reply and shows the message in a toast.
    const toastText = Object.keys(reply).length || overlays.toast === toastBeforeRequest ? '' : overlays.toast?.title
    hideToastOfRequest(toastBeforeRequest)
    return getErrorMessage(reply, toastText || refused)
  } catch (error) {
    hideToastOfRequest(toastBeforeRequest)
    return getErrorOrOfflineMessage(error, failed)
  }
}

interface RequestTexts extends ErrorTexts {
  /**
   * Text of a loading indicator that covers the page while the request is running. Without it, there is no indicator.
   */
  loading?: string
}

/** Sends a request that changes data. Resolves to true if it succeeds. Otherwise shows the error in a toast. */
export async function sendOrShowError(
  sendRequest: () => Promise<ApiResponse>,
  { loading, ...texts }: RequestTexts,
): Promise<boolean> {
  const hideLoading = loading && showLoading(loading)
  const errorMessage = await sendAndGetError(sendRequest, texts)
  if (hideLoading) hideLoading()
  if (errorMessage) showToast({ title: errorMessage })
  return errorMessage === null
}

/** Requests data and returns it. If that fails or the data is empty, shows an error toast and returns undefined. */
export async function getDataOrShowError<Data>(
  sendRequest: () => Promise<ApiResponse<Data>>,
  texts: RequestTexts,
): Promise<Data | undefined> {
  let data: Data | undefined
  await sendOrShowError(async () => {
    const reply = await sendRequest()
    if (!hasSucceeded(reply)) return reply
    data = reply.data
    return data ? reply : {}
  }, texts)
  return data
}
