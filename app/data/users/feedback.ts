import { OPINION_FEEDBACK } from '../../services/endpoints/users'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { createRecordOnce } from '../general/create-once'
import type { Time } from '../general/time-labels'

/** Feedback that a user sends to the developers of the app. */
export interface NewFeedback {
  /** A value of the dictionary `opinion_feedback_scene_type`. */
  sceneType: string
  problemDesc: string
  satisfaction: string
  /** `imageUrls` and `videoUrls` are lists of URLs as JSON text. */
  imageUrls: string
  videoUrls: string
  version: string
  deviceId?: string
  name?: string
  phone?: string
  wechatNo?: string
  /** The name of the device that the feedback is about. */
  issueContext?: string
}

export interface FeedbackRecord {
  id: number
  sceneType?: string | number
  sceneTypeName?: string
  /**
   * A value of the dictionary `opinion_feedback_status`: 0 for waiting, 1 for in progress, 2 for solved, 3 for closed.
   */
  status?: number | string
  statusName?: string
  createTime?: Time
  problemDesc?: string
  reply?: string | null
  issueContext?: string
  /** Lists of URLs in one of several forms. Read them with `parseUrls`. */
  imageUrls?: unknown
  videoUrls?: unknown
  videoThumbs?: unknown
}

export const createFeedback = (data: NewFeedback) =>
  createRecordOnce({
    kind: 'feedback',
    record: data,
    sendCreateRequest: () => request<number>({ url: OPINION_FEEDBACK.CREATE, method: 'POST', data }),
    loadExistingRecords: () => listFeedback({ pageNo: 1, pageSize: 20 }),
    isDuplicate: (existingFeedback) => existingFeedback.problemDesc === data.problemDesc,
  })

export const listFeedback = (page: PageQuery) =>
  request<PageResult<FeedbackRecord>>({ url: OPINION_FEEDBACK.PAGE, data: page })

export const getFeedback = (id: number | string) => request<FeedbackRecord>({ url: OPINION_FEEDBACK.GET, data: { id } })
