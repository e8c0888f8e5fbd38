import { messageOf, succeeded, type ApiResponse } from '../services/reply'
import { hideLoading, showLoading, showToast } from '../shell/feedback'

interface AttemptTexts {
  /** Covers the page while the call runs. */
  loading?: string
  /** For a failure that does not explain itself. */
  failed: string
  /** The same for a refusal. */
  refused?: string
}

/** Sends a change. True when the backend has agreed; if not, the user reads why. */
export async function attempt(
  call: () => Promise<ApiResponse>,
  { loading, failed, refused = failed }: AttemptTexts,
): Promise<boolean> {
  let trouble: string
  if (loading) showLoading(loading)
  try {
    const reply = await call()
    if (succeeded(reply)) return true
    trouble = messageOf(reply, refused)
  } catch (failure) {
    trouble = messageOf(failure, failed)
  } finally {
    if (loading) hideLoading()
  }
  if (trouble) showToast({ title: trouble })
  return false
}
