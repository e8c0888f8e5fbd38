import { COMMUNITY } from '../../services/endpoints/community'
import { fillPath } from '../../services/fill-path'
import type { PageQuery, PageResult } from '../../services/reply'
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
  /** 0 draft, 1 open for signing up, 2 under way, 3 over, 4 called off. */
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

export const registerFor = (activityId: Id) =>
  request({
    url: fillPath(COMMUNITY.ACTIVITY_REGISTER, { activityId }),
    method: 'POST',
    data: { contactInfo: '' },
  })

export const unregisterFrom = (activityId: Id) =>
  request({ url: fillPath(COMMUNITY.ACTIVITY_UNREGISTER, { activityId }), method: 'POST' })
