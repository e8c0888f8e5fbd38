import { COMMUNITY } from '../../services/endpoints/community'
import { request } from '../../services/request'
import type { Id } from './person'

/** Something that many talk about; the title has no "#". */
export interface TopicRecord {
  id: Id
  title: string
  partakeCount?: number
}

/** A head under which posts stand. */
export interface CategoryNode {
  id: Id
  name: string
  /** 1 for ideas, 2 for articles. */
  type?: number
  children?: CategoryNode[] | null
}

export const listRecommendedTopics = (limit = 20) =>
  request<TopicRecord[]>({ url: COMMUNITY.DISCUSS_RECOMMENDED, data: { limit } })

/** Three levels of them, for one type of post. */
export const listCategories = (type: 1 | 2) => request<CategoryNode[]>({ url: COMMUNITY.CATEGORY_TREE, data: { type } })
