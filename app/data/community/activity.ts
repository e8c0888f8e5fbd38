import { COMMUNITY } from '../../services/endpoints/community'
import { fillPath } from '../../services/fill-path'
import { hasSucceeded, type ApiResponse, type PageQuery, type PageResult } from '../../services/reply'
import { request } from '../../services/request'
import type { Time } from '../general/time-labels'
import type { Id } from './person'

/** An event of the community, such as a meeting, for which users can register. */
export interface ActivityRecord {
  id: number
  title?: string
  description?: string
  /** The full text. Many activities have only a `description`. */
  content?: string
  contactInfo?: string
  coverImage?: string
  organizer?: string
  location?: string
  startTime?: Time
  endTime?: Time
  registrationStartTime?: Time
  registrationEndTime?: Time
  currentParticipants?: number
  maxParticipants?: number
  /** A value of `ACTIVITY_STATUS`. */
  status?: number
  isRecommended?: boolean
  /** Whether the signed-in user takes part. */
  hasRegistered?: boolean
}

export interface ActivityParticipant {
  id: Id
  userId?: Id
  userName?: string
  userAvatar?: string
  /** Only present for the signed-in user. */
  contactInfo?: string
  registrationTime?: Time
}

export const listMyActivities = () => request<ActivityRecord[]>({ url: COMMUNITY.ACTIVITY_MY_ACTIVITIES })

export const getActivity = (id: Id) => request<ActivityRecord>({ url: COMMUNITY.ACTIVITY_GET, data: { id } })

/** Requests whether the signed-in user takes part in an activity. */
export const getRegistrationStatus = (activityId: Id) =>
  request<boolean>({ url: COMMUNITY.ACTIVITY_CHECK_REGISTRATION, data: { activityId } })

export const listParticipants = (activityId: Id, page: PageQuery) =>
  request<PageResult<ActivityParticipant>>({
    url: COMMUNITY.ACTIVITY_PARTICIPANT_PAGE,
    data: { id: activityId, ...page },
  })

/**
 * Registers the signed-in user for an activity, or cancels the registration. If the request fails, the backend may
 * still have processed it, so this function checks the registration before it reports an error.
 */
async function changeRegistration(activityId: Id, isJoining: boolean): Promise<ApiResponse> {
  const url = isJoining ? COMMUNITY.ACTIVITY_REGISTER : COMMUNITY.ACTIVITY_UNREGISTER
  const data = isJoining ? { contactInfo: '' } : {}
  try {
    return await request({ url: fillPath(url, { activityId }), method: 'POST', data })
  } catch (error) {
    const reply = await getRegistrationStatus(activityId).catch(() => null)
    if (hasSucceeded(reply) && reply.data === isJoining) return { code: 0 }
    throw error
  }
}

export const registerForActivity = (activityId: Id) => changeRegistration(activityId, true)
export const unregisterFromActivity = (activityId: Id) => changeRegistration(activityId, false)
