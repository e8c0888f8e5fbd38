import { POINT_ACTIVITY } from '../../services/endpoints/shop'
import { POINT_RECORD, SIGN_IN } from '../../services/endpoints/users'
import { hasSucceeded, type ApiResponse, type PageQuery, type PageResult } from '../../services/reply'
import { withoutErrorToasts, request } from '../../services/request'
import { log } from '../../shell/log'
import { getProduct } from '../shop/product'

export interface SignInSummary {
  todaySignIn: boolean
  /** Days in a row. */
  continuousDay: number
  totalDay: number
}

/** One change of the user's points; what was spent is negative. */
export interface PointRecord {
  id: number
  title?: string
  description?: string
  point: number
  /** Milliseconds since the epoch. */
  createTime: number
}

/** Something that can be had for points, and perhaps some money. */
export interface PointActivityRecord {
  id: number
  /** The product of the shop. */
  spuId: number
  spuName?: string
  picUrl?: string
  point: number
  /** Fen. */
  price?: number
  /** Fen. */
  marketPrice?: number
  stock: number
  totalStock: number
  /** A value of `EXCHANGE_STATUS`. */
  status: number
  /** The rest stands only in the record that `getPointActivity` gives. */
  picUrls?: string[]
  remark?: string
  products?: PointActivityProduct[]
}

interface PointActivityProduct {
  spuId: number
  skuId: number
  discountType?: number
  discountPercent?: number
  /** Fen. */
  discountPrice?: number
}

export const getSignInSummary = () => request<SignInSummary>({ url: SIGN_IN.GET_SUMMARY })

/** Signs the user in for today; the answer tells the reward. */
export const signInToday = () => request<{ point?: number }>({ url: SIGN_IN.CREATE, method: 'POST' })

/** `addStatus`: only what was earned, or only what was spent. */
export const listPointRecords = (query: PageQuery & { addStatus?: boolean }) =>
  request<PageResult<PointRecord>>({ url: POINT_RECORD.PAGE, data: query })

export const listPointActivities = (page: PageQuery) =>
  request<PageResult<PointActivityRecord>>({ url: POINT_ACTIVITY.PAGE, data: page })

/** One offer, with name and pictures of its product as the shop has them now. */
export async function getPointActivity(id: string): Promise<ApiResponse<PointActivityRecord>> {
  const reply = await request<PointActivityRecord>({ url: POINT_ACTIVITY.GET_DETAIL, data: { id } })
  if (!hasSucceeded(reply) || !reply.data) return reply
  const activity = { ...reply.data }
  try {
    const { data: product } = activity.spuId ? await withoutErrorToasts(() => getProduct(activity.spuId)) : {}
    if (product) {
      activity.spuName = product.name
      activity.picUrl = product.picUrl
      if (product.sliderPicUrls?.length) activity.picUrls = product.sliderPicUrls
    }
  } catch (failure) {
    log('warn', 'data/points', '商品详情', failure)
  }
  activity.spuName ||= '积分商品'
  return { ...reply, data: activity }
}

/** Offers to look at beside another one; the user hears of no trouble with them. */
export const listPointActivitiesById = (ids: number[]) =>
  withoutErrorToasts(() =>
    request<PointActivityRecord[]>({ url: POINT_ACTIVITY.LIST_BY_IDS, data: { ids: ids.join() } }),
  )
