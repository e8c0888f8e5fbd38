import { POINT_ACTIVITY } from '../../services/endpoints/shop'
import { POINT_RECORD, SIGN_IN } from '../../services/endpoints/users'
import { hasSucceeded, type ApiResponse, type PageQuery, type PageResult } from '../../services/reply'
import { withoutErrorToasts, request } from '../../services/request'
import { log } from '../../shell/log'
import { getProduct } from '../shop/product'

/** The user's daily check-ins, for which they get points. */
export interface SignInSummary {
  todaySignIn: boolean
  /** The number of consecutive days with a check-in. */
  continuousDay: number
  totalDay: number
}

/** One change of the user's points. `point` is negative if points were spent. */
export interface PointRecord {
  id: number
  title?: string
  description?: string
  point: number
  /** Milliseconds since the epoch. */
  createTime: number
}

/** An offer that users can buy with points, and in some cases with additional money. */
export interface PointActivityRecord {
  id: number
  /** The id of the product in the shop. */
  spuId: number
  spuName?: string
  picUrl?: string
  point: number
  /** The price in fen. */
  price?: number
  /** The former price in fen. */
  marketPrice?: number
  stock: number
  totalStock: number
  /** A value of `EXCHANGE_STATUS`. */
  status: number
  /** `picUrls` and the fields after it are only returned by `getPointOffer`. */
  picUrls?: string[]
  remark?: string
  products?: PointActivityProduct[]
}

interface PointActivityProduct {
  spuId: number
  skuId: number
  discountType?: number
  discountPercent?: number
  /** The discount in fen. */
  discountPrice?: number
}

export const getCheckInSummary = () => request<SignInSummary>({ url: SIGN_IN.GET_SUMMARY })

/** Records the user's check-in for today. The reply contains the number of points for it. */
export const checkInToday = () => request<{ point?: number }>({ url: SIGN_IN.CREATE, method: 'POST' })

interface PointRecordQuery extends PageQuery {
  /** If true, lists only earned points. If false, lists only spent points. */
  addStatus?: boolean
}
/** Requests one page of the changes to the user's points. */
export const listPointRecords = (query: PointRecordQuery) =>
  request<PageResult<PointRecord>>({ url: POINT_RECORD.PAGE, data: query })

/** Requests one page of the offers that users can buy with points. */
export const listPointOffers = (page: PageQuery) =>
  request<PageResult<PointActivityRecord>>({ url: POINT_ACTIVITY.PAGE, data: page })

/** Requests one offer. The name and pictures of its product are those that the shop shows now. */
export async function getPointOffer(offerId: string): Promise<ApiResponse<PointActivityRecord>> {
  const reply = await request<PointActivityRecord>({ url: POINT_ACTIVITY.GET_DETAIL, data: { id: offerId } })
  if (!hasSucceeded(reply) || !reply.data) return reply
  const activity = { ...reply.data }
  try {
    const { data: product } = activity.spuId ? await withoutErrorToasts(() => getProduct(activity.spuId)) : {}
    if (product) {
      activity.spuName = product.name
      activity.picUrl = product.picUrl
      if (product.sliderPicUrls?.length) activity.picUrls = product.sliderPicUrls
    }
  } catch (error) {
    log('warn', 'data/points', '商品详情', error)
  }
  activity.spuName ||= '积分商品'
  return { ...reply, data: activity }
}

/**
 * Requests several offers by their ids. Shows no error toasts, because they are only shown as suggestions beside
 * another offer.
 */
export const listPointOffersByIds = (offerIds: number[]) =>
  withoutErrorToasts(() =>
    request<PointActivityRecord[]>({ url: POINT_ACTIVITY.LIST_BY_IDS, data: { ids: offerIds.join() } }),
  )
