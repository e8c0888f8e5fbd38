import { PROMOTED, PROMOTED_BY } from '../../app/data/general/codes'
import type { RewardActivity } from '../../app/data/shop/reward'
import { REWARD_ACTIVITY } from '../../app/services/endpoints/shop'
import { type Area, NOT_POSSIBLE, ok, open, pageOf, refuse } from '../core/area'
import { defineTable } from '../core/store'
import { OFFERS } from './catalogue'

const idsOf = (...kinds: string[]) => OFFERS.filter(({ kind }) => kinds.includes(kind)).map(({ id }) => id)

/** What large orders bring. Limits and reductions are fen, or pieces. */
const REWARDS = defineTable<RewardActivity>(
  'reward-activities',
  (): RewardActivity[] => [
    {
      id: 1,
      name: '全场满减',
      productScope: PROMOTED.EVERYTHING,
      conditionType: PROMOTED_BY.AMOUNT,
      rules: [{ limit: 9900, discountPrice: 1000, point: 50 }],
    },
    {
      id: 2,
      name: '水族多件包邮',
      productScope: PROMOTED.LISTED,
      productScopeValues: idsOf('aquarium'),
      conditionType: PROMOTED_BY.PIECES,
      rules: [{ limit: 3, freeDelivery: true }],
    },
    {
      id: 3,
      name: '智能设备送券',
      productScope: PROMOTED.LISTED,
      productScopeValues: idsOf('smart'),
      conditionType: PROMOTED_BY.AMOUNT,
      rules: [
        { limit: 19900, giveCouponTemplateCounts: { 102: 1 } },
        { limit: 49900, discountPrice: 5000, giveCouponTemplateCounts: { 102: 2, 103: 1 } },
      ],
    },
    {
      id: 4,
      name: '新客满减',
      productScope: PROMOTED.LISTED,
      productScopeValues: idsOf('food'),
      conditionType: PROMOTED_BY.AMOUNT,
      rules: [{ limit: 5900, discountPrice: 300 }],
    },
  ],
  { saved: false },
)

export const rewards: Area = ({ api, store }) => {
  const all = store.open(REWARDS)
  api.get(REWARD_ACTIVITY.PAGE, open, ({ input }) => ok(pageOf(all.all(), input)))
  api.get(REWARD_ACTIVITY.GET, open, ({ input }) => ok(all.get(input.text('id')) ?? refuse(NOT_POSSIBLE, '活动不存在')))
}
