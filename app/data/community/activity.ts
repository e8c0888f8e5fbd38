import { COMMUNITY } from '../../services/endpoints/community'
import { fillPath } from '../../services/fill-path'
import { hasSucceeded, type ApiResponse, type PageQuery, type PageResult } from '../../services/reply'
import { request } from '../../services/request'
import type { Time } from '../general/time-labels'
import type { Id } from './person'

/** A meeting of the community that one can sign up for. */
export interface ActivityRecord {
  id: number
  title?: string
  description?: string
  /** The full text; many have the description alone. */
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
  /** The signed-in user takes part. */
  hasRegistered?: boolean
}

export interface ActivityParticipant {
  id: Id
  userId?: Id
  userName?: string
  userAvatar?: string
  /** Of the signed-in user alone. */
  contactInfo?: string
  registrationTime?: Time
}

export const listMyActivities = () => request<ActivityRecord[]>({ url: COMMUNITY.ACTIVITY_MY_ACTIVITIES })

export const getActivity = (id: Id) => request<ActivityRecord>({ url: COMMUNITY.ACTIVITY_GET, data: { id } })

/** Whether the signed-in user takes part. */
export const checkRegistration = (activityId: Id) =>
  request<boolean>({ url: COMMUNITY.ACTIVITY_CHECK_REGISTRATION, data: { activityId } })

export const listParticipants = (id: Id, page: PageQuery) =>
  request<PageResult<ActivityParticipant>>({ url: COMMUNITY.ACTIVITY_PARTICIPANT_PAGE, data: { id, ...page } })

/** What was lost on its way back has worked all the same, so after a failure the backend says how things stand. */
async function changeRegistration(activityId: Id, joins: boolean): Promise<ApiResponse> {
  const url = joins ? COMMUNITY.ACTIVITY_REGISTER : COMMUNITY.ACTIVITY_UNREGISTER
  const data = joins ? { contactInfo: '' } : {}
  try {
    return await request({ url: fillPath(url, { activityId }), method: 'POST', data })
  } catch (failure) {
    const reply = await checkRegistration(activityId).catch(() => null)
    if (hasSucceeded(reply) && reply.data === joins) return { code: 0 }
    throw failure
  }
}

export const registerFor = (activityId: Id) => changeRegistration(activityId, true)
export const unregisterFrom = (activityId: Id) => changeRegistration(activityId, false)
