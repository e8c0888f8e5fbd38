import type { SpaceRecord } from '../../data/spaces/space'
import { RequestFailure, type ApiResponse } from '../../services/reply'
import { trackEventAsync } from '../../services/tracker'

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
