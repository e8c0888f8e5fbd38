import { PROMOTION_SCOPE, PROMOTION_LIMIT } from '../../app/data/general/codes'
import type { RewardActivity } from '../../app/data/shop/reward'
import { REWARD_ACTIVITY } from '../../app/services/endpoints/shop'
import { type RouteModule, NOT_POSSIBLE, ok, publicRoute, paginate, refuse } from '../core/routes'
import { defineTable } from '../core/store'
import { OFFERS } from './catalogue'

const getProductIds = (...productCategories: string[]) =>
  OFFERS.filter(({ kind }) => productCategories.includes(kind)).map(({ id }) => id)

/** Rewards for large orders. `limit` is an amount in fen or a number of products. */
const REWARDS = defineTable<RewardActivity>(
  'reward-activities',
  (): RewardActivity[] => [
    {
      id: 1,
      name: '全场满减',
      productScope: PROMOTION_SCOPE.EVERYTHING,
      conditionType: PROMOTION_LIMIT.AMOUNT,
      rules: [{ limit: 9900, discountPrice: 1000, point: 50 }],
    },
    {
      id: 2,
      name: '水族多件包邮',
      productScope: PROMOTION_SCOPE.LISTED,
      productScopeValues: getProductIds('aquarium'),
      conditionType: PROMOTION_LIMIT.PIECES,
      rules: [{ limit: 3, freeDelivery: true }],
    },
    {
      id: 3,
      name: '智能设备送券',
      productScope: PROMOTION_SCOPE.LISTED,
      productScopeValues: getProductIds('smart'),
      conditionType: PROMOTION_LIMIT.AMOUNT,
      rules: [
        { limit: 19900, giveCouponTemplateCounts: { 102: 1 } },
        { limit: 49900, discountPrice: 5000, giveCouponTemplateCounts: { 102: 2, 103: 1 } },
      ],
    },
    {
      id: 4,
      name: '新客满减',
      productScope: PROMOTION_SCOPE.LISTED,
      productScopeValues: getProductIds('food'),
      conditionType: PROMOTION_LIMIT.AMOUNT,
      rules: [{ limit: 5900, discountPrice: 300 }],
    },
  ],
  { saved: false },
)

export const rewards: RouteModule = ({ api, store }) => {
  const table = store.open(REWARDS)
  api.get(REWARD_ACTIVITY.PAGE, publicRoute, ({ input }) => ok(paginate(table.getAllRecords(), input)))
  api.get(REWARD_ACTIVITY.GET, publicRoute, ({ input }) =>
    ok(table.get(input.text('id')) ?? refuse(NOT_POSSIBLE, '活动不存在')),
  )
}
