import { COMMUNITY } from '../../services/endpoints/community'
import { request } from '../../services/request'
import type { Time } from '../general/time-labels'

/** A meeting of the community that one can sign up for. */
export interface ActivityRecord {
  id: number
  title?: string
  description?: string
  coverImage?: string
  location?: string
  startTime?: Time
  endTime?: Time
  currentParticipants?: number
  maxParticipants?: number
  /** 0 draft, 1 open for signing up, 2 under way, 3 over, 4 called off. */
  status?: number
  isRecommended?: boolean
}

export const listMyActivities = () => request<ActivityRecord[]>({ url: COMMUNITY.ACTIVITY_MY_ACTIVITIES })
