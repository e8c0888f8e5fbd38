import { messageOf, succeeded, type ApiResponse } from '../services/reply'
import { hideLoading, showLoading, showToast } from '../shell/feedback'

interface FailureTexts {
  /** For a failure that does not explain itself. */
  failed: string
  /** The same for a refusal. */
  refused?: string
}

/** Sends a change. Answers why it did not go through, in words for the user; empty when it has worked. */
export async function troubleWith(
  call: () => Promise<ApiResponse | void>,
  { failed, refused = failed }: FailureTexts,
): Promise<string> {
  try {
    const reply = await call()
    return !reply || succeeded(reply) ? '' : messageOf(reply, refused)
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
  return !trouble
}
