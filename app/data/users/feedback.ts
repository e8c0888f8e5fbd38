import { OPINION_FEEDBACK } from '../../services/endpoints/users'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { createOnce } from '../general/create-once'
import type { Time } from '../general/time-labels'

/** What a user tells the makers of the app. */
export interface NewFeedback {
  /** A value of the dictionary `opinion_feedback_scene_type`. */
  sceneType: string
  problemDesc: string
  satisfaction: string
  /** JSON text of a list of addresses, as is `videoUrls`. */
  imageUrls: string
  videoUrls: string
  version: string
  deviceId?: string
  name?: string
  phone?: string
  wechatNo?: string
  /** Names the device. */
  issueContext?: string
}

export interface FeedbackRecord {
  id: number
  sceneType?: string | number
  sceneTypeName?: string
  /** A value of the dictionary `opinion_feedback_status`: 0 waiting, 1 in work, 2 solved, 3 closed. */
  status?: number | string
  statusName?: string
  createTime?: Time
  problemDesc?: string
  reply?: string | null
  issueContext?: string
  /** Lists of addresses in any of the forms that `readUrls` knows. */
  imageUrls?: unknown
  videoUrls?: unknown
  videoThumbs?: unknown
}

const unquote = (text: string) => text.replaceAll('"', '').trim()

/** Addresses that come as a list, as its JSON text, as JSON text of that, or with commas between them. */
export function readUrls(told: unknown): string[] {
  let value = told
  for (let layer = 0; layer < 3 && typeof value === 'string'; layer++) {
    try {
      value = JSON.parse(value)
    } catch {
      break
    }
  }
  if (typeof value === 'string') value = value.split(',')
  return Array.isArray(value) ? value.map((one) => unquote(String(one ?? ''))).filter(Boolean) : []
}

export const createFeedback = (data: NewFeedback) =>
  createOnce({
    kind: 'feedback',
    record: data,
    create: () => request<number>({ url: OPINION_FEEDBACK.CREATE, method: 'POST', data }),
    list: () => listFeedback({ pageNo: 1, pageSize: 20 }),
    isSame: ({ problemDesc }) => problemDesc === data.problemDesc,
  })

export const listFeedback = (page: PageQuery) =>
  request<PageResult<FeedbackRecord>>({ url: OPINION_FEEDBACK.PAGE, data: page })

export const getFeedback = (id: number | string) => request<FeedbackRecord>({ url: OPINION_FEEDBACK.GET, data: { id } })
