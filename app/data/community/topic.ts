import { COMMUNITY } from '../../services/endpoints/community'
import { request } from '../../services/request'
import type { Id } from './person'

/** A popular topic. The title is stored without "#". */
export interface TopicRecord {
  id: Id
  title: string
  partakeCount?: number
}

/** A category of posts, with its subcategories. */
export interface CategoryNode {
  id: Id
  name: string
  /** 1 for ideas, 2 for articles. */
  type?: number
  children?: CategoryNode[] | null
}

export const listRecommendedTopics = (limit = 20) =>
  request<TopicRecord[]>({ url: COMMUNITY.DISCUSS_RECOMMENDED, data: { limit } })

/** Requests the categories for ideas (1) or articles (2). The tree has three levels. */
export const listPostCategories = (postType: 1 | 2) =>
  request<CategoryNode[]>({ url: COMMUNITY.CATEGORY_TREE, data: { type: postType } })
