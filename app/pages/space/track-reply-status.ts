import type { SpaceRecord } from '../../data/spaces/space'
import { RequestFailure, type ApiResponse } from '../../services/reply'
import { trackEventAsync } from '../../services/tracker'

/**
 * Waits for the reply to a request that changes a space, and adds its status to the usage statistics, also after an
 * error.
 */
export async function trackEventWithReplyStatus(
  eventName: string,
  { id, catatoryId }: SpaceRecord,
  request: Promise<ApiResponse>,
): Promise<ApiResponse> {
  const trackEvent = (replyStatus: unknown) =>
    trackEventAsync(eventName, { space_id: id || '-', catatoryId: catatoryId || '-', status: replyStatus })
  try {
    const reply = await request
    trackEvent(reply.code)
    return reply
  } catch (failure) {
    if (failure instanceof RequestFailure) trackEvent(failure.code)
    throw failure
  }
}
