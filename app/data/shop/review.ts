import { PRODUCT_COMMENT } from '../../services/endpoints/shop'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import type { Time } from '../general/time-labels'
import type { SkuProperty } from './product'

/** What a buyer says of a product. */
export interface ReviewRecord {
  id: number
  anonymous?: boolean
  userNickname?: string
  userAvatar?: string
  /** Stars, one to five. */
  scores?: number
  content?: string
  /** Some backends send the list as its JSON text. */
  picUrls?: string[] | string | null
  createTime?: Time
  /** The variant that was bought. */
  skuProperties?: SkuProperty[] | null
}

const EVERY_KIND = 0

export const listReviews = (spuId: string, page: PageQuery) =>
  request<PageResult<ReviewRecord>>({ url: PRODUCT_COMMENT.PAGE, data: { spuId, type: EVERY_KIND, ...page } })
