import { REWARD_ACTIVITY } from '../../services/endpoints/shop'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'

/** One step of a promotion: what an order that is large enough brings. Amounts are fen. */
export interface RewardRule {
  /** Fen or pieces, as the activity's `conditionType` says. */
  limit?: number
  discountPrice?: number
  freeDelivery?: boolean
  point?: number
  /** How many coupons of which template. */
  giveCouponTemplateCounts?: Record<string, number> | null
}

export interface RewardActivity {
  id: number
  name?: string
  /** A value of `PROMOTED`. */
  productScope: number
  productScopeValues?: number[]
  /** A value of `PROMOTED_BY`; 1 is an amount, too. */
  conditionType: number
  rules?: RewardRule[]
}

export const listRewardActivities = (page: PageQuery) =>
  request<PageResult<RewardActivity>>({ url: REWARD_ACTIVITY.PAGE, data: page, isQuiet: true })

export const getRewardActivity = (id: number) =>
  request<RewardActivity>({ url: REWARD_ACTIVITY.GET, data: { id }, isQuiet: true })
