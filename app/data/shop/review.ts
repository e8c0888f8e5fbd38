import { PRODUCT_COMMENT } from '../../services/endpoints/shop'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import type { Time } from '../general/time-labels'
import type { SkuProperty } from './product'

/** A buyer's review of a product. */
export interface ReviewRecord {
  id: number
  anonymous?: boolean
  userNickname?: string
  userAvatar?: string
  /** The number of stars, from 1 to 5. */
  scores?: number
  content?: string
  /** The URLs of the buyer's pictures. Some backends return them as JSON text. */
  picUrls?: string[] | string | null
  createTime?: Time
  /** The properties of the product variant that was bought. */
  skuProperties?: SkuProperty[] | null
}

const ALL_REVIEWS = 0

export const listReviews = (spuId: string, page: PageQuery) =>
  request<PageResult<ReviewRecord>>({ url: PRODUCT_COMMENT.PAGE, data: { spuId, type: ALL_REVIEWS, ...page } })
