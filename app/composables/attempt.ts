import { getErrorMessage, hasSucceeded, type ApiResponse } from '../services/reply'
import { overlays, hideToast, showLoading, showToast } from '../shell/overlays'
import { isConnected } from '../shell/network'

/** Why a call failed, in words for the user: without a network nothing else counts. */
export const reasonOf = (failure: unknown, fallback: string): string =>
  isConnected() ? getErrorMessage(failure, fallback) : '您的网络故障了，请检查网络再试'

interface FailureTexts {
  /** For a failure that does not explain itself. */
  failed: string
  /** The same for a refusal. */
  refused?: string
}

/** The caller tells what has gone wrong: what the client has said of it by itself would be the same once more. */
function takeBackToast(before: typeof overlays.toast): void {
  if (overlays.toast !== before) hideToast()
}

/** Sends a change. Null once it has worked; else why not, in words for the user. */
export async function troubleWith(
  call: () => Promise<ApiResponse | void>,
  { failed, refused = failed }: FailureTexts,
): Promise<string | null> {
  const before = overlays.toast
  try {
    const reply = await call()
    if (!reply || hasSucceeded(reply)) return null
    // The client answers some refusals with an empty record, and says why in a toast of its own.
    const reason = Object.keys(reply).length || overlays.toast === before ? '' : overlays.toast?.title
    takeBackToast(before)
    return getErrorMessage(reply, reason || refused)
  } catch (failure) {
    takeBackToast(before)
    return reasonOf(failure, failed)
  }
}

interface AttemptTexts extends FailureTexts {
  /** Covers the page while the call runs. */
  loading?: string
}

/** Sends a change. True when the backend has agreed; if not, the user reads why. */
export async function attempt(call: () => Promise<ApiResponse>, { loading, ...texts }: AttemptTexts): Promise<boolean> {
  const endLoading = loading && showLoading(loading)
  const trouble = await troubleWith(call, texts)
  if (endLoading) endLoading()
  if (trouble) showToast({ title: trouble })
  return trouble === null
}

/** Asks for what a tap needs to go on. Undefined when there is none; then the user has read why. */
export async function answerTo<Data>(
  call: () => Promise<ApiResponse<Data>>,
  texts: AttemptTexts,
): Promise<Data | undefined> {
  let data: Data | undefined
  await attempt(async () => {
    const reply = await call()
    if (!hasSucceeded(reply)) return reply
    data = reply.data
    return data ? reply : {}
  }, texts)
  return data
}
