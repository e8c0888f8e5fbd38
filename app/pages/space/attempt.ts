import type { SpaceRecord } from '../../data/space'
import { messageOf, RequestFailure, succeeded, type ApiResponse } from '../../services/reply'
import { trackEventAsync } from '../../services/tracker'
import { hideLoading, showLoading, showToast } from '../../shell/feedback'

interface AttemptTexts {
  /** Covers the page while the call runs. */
  loading?: string
  /** For a failure that does not explain itself. */
  failed: string
  /** The same for a refusal. */
  refused?: string
}

/** True when the backend has agreed; if not, the user reads why. */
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

/** Counts how the backend answers a change, refusals included. */
export async function counted(
  eventName: string,
  { id, catatoryId }: SpaceRecord,
  call: Promise<ApiResponse>,
): Promise<ApiResponse> {
  const count = (status: unknown) =>
    trackEventAsync(eventName, { space_id: id || '-', catatoryId: catatoryId || '-', status })
  try {
    const reply = await call
    count(reply.code)
    return reply
  } catch (failure) {
    if (failure instanceof RequestFailure) count(failure.code)
    throw failure
  }
}
