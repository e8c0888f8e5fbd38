import { REWARD_ACTIVITY } from '../../services/endpoints/shop'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'

/** One level of a promotion, with the rewards for an order that is large enough. Amounts are in fen. */
export interface RewardRule {
  /** The minimum size of the order, in fen or pieces. `RewardActivity.conditionType` defines the unit. */
  limit?: number
  discountPrice?: number
  freeDelivery?: boolean
  point?: number
  /** The coupons that the buyer gets. Each key is the id of a coupon template, its value is the number of coupons. */
  giveCouponTemplateCounts?: Record<string, number> | null
}

/** A promotion that rewards large orders. */
export interface RewardActivity {
  id: number
  name?: string
  /** A value of `PROMOTION_SCOPE`. */
  productScope: number
  productScopeValues?: number[]
  /**
   * Whether the limits in `rules` are amounts or numbers of pieces: a value of `PROMOTION_LIMIT`. Some promotions have
   * the value 1, which also means amounts.
   */
  conditionType: number
  rules?: RewardRule[]
}

export const listRewardPromotions = (page: PageQuery) =>
  request<PageResult<RewardActivity>>({ url: REWARD_ACTIVITY.PAGE, data: page, isQuiet: true })

export const getRewardPromotion = (id: number) =>
  request<RewardActivity>({ url: REWARD_ACTIVITY.GET, data: { id }, isQuiet: true })
