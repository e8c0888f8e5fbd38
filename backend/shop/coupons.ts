import { COUPON_SCOPE, COUPON_STATUS, DISCOUNT } from '../../app/data/general/codes'
import type { CouponRecord } from '../../app/data/shop/coupon'
import { COUPON, COUPON_TEMPLATE } from '../../app/services/endpoints/shop'
import { FRIEND, XIAOLIN } from '../users/accounts'
import { type Area, NOT_POSSIBLE, ok, open, pageOf, refuse, GONE } from '../core/area'
import { defineTable } from '../core/store'

interface Coupon extends CouponRecord {
  userId: number
}

const DAY = 86_400_000
const { AMOUNT, SHARE } = DISCOUNT
const { EVERYTHING, CATEGORIES, PRODUCTS } = COUPON_SCOPE
const { USABLE, USED } = COUPON_STATUS

/** The first moment of a day so many days from now; the last one for the end of a coupon. */
const from = (days: number) => new Date().setHours(0, 0, 0, 0) + days * DAY
const until = (days: number) => from(days + 1) - 1000

const coupon = (
  id: number,
  name: string,
  usePrice: number,
  days: [start: number, end: number],
  more: Partial<CouponRecord>,
): CouponRecord => ({
  id,
  name,
  discountType: AMOUNT,
  usePrice,
  productScope: EVERYTHING,
  status: USABLE,
  validStartTime: from(days[0]),
  validEndTime: until(days[1]),
  ...more,
})

/** What anybody can take; a campaign that is over is among them. */
const TEMPLATES = defineTable<CouponRecord>(
  'coupon-templates',
  () => [
    coupon(101, '水族用品9折券', 0, [-10, 20], { discountType: SHARE, discountPercent: 90, productScope: CATEGORIES }),
    coupon(102, '5元优惠券', 5000, [-10, 50], { discountPrice: 500 }),
    coupon(103, '10元优惠券', 9900, [-10, 50], { discountPrice: 1000 }),
    coupon(104, '开学季满减', 20000, [-90, -60], { discountPrice: 3000 }),
  ],
  { saved: false },
)

/** From which template a sample coupon was taken; most of them are long gone. */
const TEMPLATE_OF: Record<number, number> = { 1: 104, 2: 92, 4: 94, 5: 95, 6: 96, 7: 97, 8: 97, 9: 101 }

/** The coupons that users hold, the latest last. */
const COUPONS = defineTable<Coupon>(
  'coupons',
  () =>
    [
      coupon(1, '开学季满减', 20000, [-90, -60], { discountPrice: 3000 }),
      coupon(2, '猫粮专享', 9900, [-40, 5], { discountPrice: 1500, productScope: CATEGORIES, status: USED }),
      coupon(4, '水族用品85折', 10000, [-10, 20], {
        discountType: SHARE,
        discountPercent: 85,
        productScope: CATEGORIES,
      }),
      coupon(5, '智能设备立减', 50000, [-5, 25], { discountPrice: 8000, productScope: PRODUCTS }),
      coupon(6, '老朋友回来啦', 9950, [-2, 28], { discountPrice: 1050 }),
      coupon(7, '新人无门槛券', 0, [-1, 29], { discountPrice: 500 }),
      coupon(8, '新人无门槛券', 0, [-1, 29], { discountPrice: 500 }),
      coupon(9, '水族用品9折券', 0, [-10, 20], { discountType: SHARE, discountPercent: 90, productScope: CATEGORIES }),
    ].map((one) => ({ ...one, templateId: TEMPLATE_OF[one.id], userId: one.id === 8 ? FRIEND : XIAOLIN })),
  { upgrade: (saved) => ({ templateId: TEMPLATE_OF[saved.id], ...saved }) },
)

export const coupons: Area = ({ api, store }) => {
  const all = store.open(COUPONS)
  const templates = store.open(TEMPLATES)

  api.get(COUPON.PAGE, ({ user, input }) => {
    const mine = all.where('userId', user.id).filter(({ status }) => input.takes('status', status))
    return ok(pageOf(mine.reverse(), input))
  })

  api.get(COUPON.GET, ({ user, input }) =>
    ok(all.where('userId', user.id).find(({ id }) => String(id) === input.text('id')) ?? refuse(GONE, '优惠券不存在')),
  )

  api.get(COUPON_TEMPLATE.PAGE, open, ({ input }) => ok(pageOf(templates.all(), input)))

  api.post(COUPON.TAKE, ({ user, input }) => {
    const { id: templateId, ...template } =
      templates.get(input.text('templateId')) ?? refuse(NOT_POSSIBLE, '优惠券不存在')
    if (Number(template.validEndTime) < Date.now()) refuse(NOT_POSSIBLE, '活动已经结束')
    if (all.where('userId', user.id).some((coupon) => coupon.templateId === templateId))
      refuse(NOT_POSSIBLE, '已经领取过了')
    return ok(all.add({ ...template, templateId, userId: user.id, status: USABLE }).id)
  })
}
