import { COUPON_SCOPE, COUPON_STATUS, DISCOUNT } from '../../app/data/general/codes'
import type { CouponRecord } from '../../app/data/shop/coupon'
import { COUPON, COUPON_TEMPLATE } from '../../app/services/endpoints/shop'
import { FRIEND, XIAOLIN } from '../users/accounts'
import { type RouteModule, NOT_POSSIBLE, ok, publicRoute, paginate, refuse, GONE } from '../core/routes'
import { defineTable } from '../core/store'

interface Coupon extends CouponRecord {
  userId: number
}

const DAY = 86_400_000
const { AMOUNT, SHARE } = DISCOUNT
const { EVERYTHING, CATEGORIES, PRODUCTS } = COUPON_SCOPE
const { USABLE, USED } = COUPON_STATUS

/** Returns when a day begins, a number of days from now. `getDayEnd` returns when it ends. */
const getDayStart = (daysFromNow: number) => new Date().setHours(0, 0, 0, 0) + daysFromNow * DAY
const getDayEnd = (daysFromNow: number) => getDayStart(daysFromNow + 1) - 1000

const createCoupon = (
  id: number,
  name: string,
  usePrice: number,
  days: [start: number, end: number],
  otherFields: Partial<CouponRecord>,
): CouponRecord => ({
  id,
  name,
  discountType: AMOUNT,
  usePrice,
  productScope: EVERYTHING,
  status: USABLE,
  validStartTime: getDayStart(days[0]),
  validEndTime: getDayEnd(days[1]),
  ...otherFields,
})

/** Coupons that every user can get. One of them has expired. */
const COUPON_TEMPLATES = defineTable<CouponRecord>(
  'coupon-templates',
  () => [
    createCoupon(101, '水族用品9折券', 0, [-10, 20], {
      discountType: SHARE,
      discountPercent: 90,
      productScope: CATEGORIES,
    }),
    createCoupon(102, '5元优惠券', 5000, [-10, 50], { discountPrice: 500 }),
    createCoupon(103, '10元优惠券', 9900, [-10, 50], { discountPrice: 1000 }),
    createCoupon(104, '开学季满减', 20000, [-90, -60], { discountPrice: 3000 }),
  ],
  { saved: false },
)

/** Template of each sample coupon. Most of these templates no longer exist. */
const SAMPLE_TEMPLATE_IDS: Record<number, number> = { 1: 104, 2: 92, 4: 94, 5: 95, 6: 96, 7: 97, 8: 97, 9: 101 }

/** Coupons of all users, oldest first. */
const COUPONS = defineTable<Coupon>(
  'coupons',
  () =>
    [
      createCoupon(1, '开学季满减', 20000, [-90, -60], { discountPrice: 3000 }),
      createCoupon(2, '猫粮专享', 9900, [-40, 5], { discountPrice: 1500, productScope: CATEGORIES, status: USED }),
      createCoupon(4, '水族用品85折', 10000, [-10, 20], {
        discountType: SHARE,
        discountPercent: 85,
        productScope: CATEGORIES,
      }),
      createCoupon(5, '智能设备立减', 50000, [-5, 25], { discountPrice: 8000, productScope: PRODUCTS }),
      createCoupon(6, '老朋友回来啦', 9950, [-2, 28], { discountPrice: 1050 }),
      createCoupon(7, '新人无门槛券', 0, [-1, 29], { discountPrice: 500 }),
      createCoupon(8, '新人无门槛券', 0, [-1, 29], { discountPrice: 500 }),
      createCoupon(9, '水族用品9折券', 0, [-10, 20], {
        discountType: SHARE,
        discountPercent: 90,
        productScope: CATEGORIES,
      }),
    ].map((sampleCoupon) => ({
      ...sampleCoupon,
      templateId: SAMPLE_TEMPLATE_IDS[sampleCoupon.id],
      userId: sampleCoupon.id === 8 ? FRIEND : XIAOLIN,
    })),
  { upgradeSavedRecord: (saved) => ({ templateId: SAMPLE_TEMPLATE_IDS[saved.id], ...saved }) },
)

export const coupons: RouteModule = ({ api, store }) => {
  const table = store.open(COUPONS)
  const templates = store.open(COUPON_TEMPLATES)

  api.get(COUPON.PAGE, ({ user, input }) => {
    const userCoupons = table.where('userId', user.id).filter(({ status }) => input.matchesFilter('status', status))
    return ok(paginate(userCoupons.reverse(), input))
  })

  api.get(COUPON.GET, ({ user, input }) =>
    ok(
      table.where('userId', user.id).find(({ id }) => String(id) === input.text('id')) ?? refuse(GONE, '优惠券不存在'),
    ),
  )

  api.get(COUPON_TEMPLATE.PAGE, publicRoute, ({ input }) => ok(paginate(templates.getAllRecords(), input)))

  api.post(COUPON.TAKE, ({ user, input }) => {
    const { id: templateId, ...template } =
      templates.get(input.text('templateId')) ?? refuse(NOT_POSSIBLE, '优惠券不存在')
    if (Number(template.validEndTime) < Date.now()) refuse(NOT_POSSIBLE, '活动已经结束')
    if (table.where('userId', user.id).some((coupon) => coupon.templateId === templateId))
      refuse(NOT_POSSIBLE, '已经领取过了')
    return ok(table.add({ ...template, templateId, userId: user.id, status: USABLE }).id)
  })
}
