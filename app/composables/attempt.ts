import { messageOf, succeeded, type ApiResponse } from '../services/reply'
import { hideLoading, showLoading, showToast } from '../shell/feedback'

interface FailureTexts {
  /** For a failure that does not explain itself. */
  failed: string
  /** The same for a refusal. */
  refused?: string
}

/** Sends a change. Null once it has worked; else why not, in words, or "" when the user has been told already. */
export async function troubleWith(
  call: () => Promise<ApiResponse | void>,
  { failed, refused = failed }: FailureTexts,
): Promise<string | null> {
  try {
    const reply = await call()
    return !reply || succeeded(reply) ? null : messageOf(reply, refused)
  } catch (failure) {
    return messageOf(failure, failed)
  }
}

interface AttemptTexts extends FailureTexts {
  /** Covers the page while the call runs. */
  loading?: string
}

/** Sends a change. True when the backend has agreed; if not, the user reads why. */
export async function attempt(call: () => Promise<ApiResponse>, { loading, ...texts }: AttemptTexts): Promise<boolean> {
  if (loading) showLoading(loading)
  const trouble = await troubleWith(call, texts)
  if (loading) hideLoading()
  if (trouble) showToast({ title: trouble })
  return trouble === null
}
