import type { CouponRecord } from '../../app/data/shop/coupon'
import { COUPON } from '../../app/services/endpoints/shop'
import { FRIEND, XIAOLIN } from '../users/accounts'
import { type Area, ok, pageOf } from '../core/area'
import { defineTable } from '../core/store'

interface Coupon extends CouponRecord {
  userId: number
}

const DAY = 86_400_000
const AMOUNT = 1
const SHARE = 2
const USABLE = 1
const USED = 2

/** The first moment of a day so many days from now; the last one for the end of a coupon. */
const from = (days: number) => new Date().setHours(0, 0, 0, 0) + days * DAY
const until = (days: number) => from(days + 1) - 1000

/** The coupons that users hold, the latest last. */
export const COUPONS = defineTable<Coupon>('coupons', () => {
  const coupon = (
    id: number,
    name: string,
    usePrice: number,
    days: [start: number, end: number],
    more: Partial<Coupon>,
  ): Coupon => ({
    id,
    userId: XIAOLIN,
    name,
    discountType: AMOUNT,
    usePrice,
    productScope: 1,
    status: USABLE,
    validStartTime: from(days[0]),
    validEndTime: until(days[1]),
    ...more,
  })
  return [
    coupon(1, '开学季满减', 20000, [-90, -60], { discountPrice: 3000 }),
    coupon(2, '猫粮专享', 9900, [-40, 5], { discountPrice: 1500, productScope: 2, status: USED }),
    coupon(4, '水族用品85折', 10000, [-10, 20], { discountType: SHARE, discountPercent: 85, productScope: 2 }),
    coupon(5, '智能设备立减', 50000, [-5, 25], { discountPrice: 8000, productScope: 3 }),
    coupon(6, '老朋友回来啦', 9950, [-2, 28], { discountPrice: 1050 }),
    coupon(7, '新人无门槛券', 0, [-1, 29], { discountPrice: 500 }),
    coupon(8, '新人无门槛券', 0, [-1, 29], { discountPrice: 500, userId: FRIEND }),
  ]
})

export const coupons: Area = ({ api, store }) => {
  const all = store.open(COUPONS)

  api.get(COUPON.PAGE, ({ user, input }) => {
    const mine = all.where('userId', user.id).filter(({ status }) => input.takes('status', status))
    return ok(pageOf(mine.reverse(), input))
  })
}
