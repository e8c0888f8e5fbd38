import { expect, test } from 'vitest'
import {
  formatCouponCondition,
  formatCouponValue,
  getDiscountAmount,
  getMissingAmount,
  transformCoupon,
  type CouponRecord,
} from './coupon'

const DAY = 86_400_000
const coupon = (fields: Partial<CouponRecord>) =>
  transformCoupon({
    id: 1,
    discountType: 1,
    discountPrice: 1050,
    usePrice: 950,
    status: 1,
    validStartTime: Date.now() - DAY,
    validEndTime: Date.now() + DAY,
    ...fields,
  })

test.each<[string, Partial<CouponRecord>, [value: string, condition: string]]>([
  ['an amount in yuan', {}, ['¥10.5', '满9.5可用']],
  ['a share of the price', { discountType: 2, discountPercent: 85, usePrice: 10000 }, ['8.5折', '满100可用']],
  ['no minimum order', { discountPrice: 500, usePrice: 0 }, ['¥5', '无门槛']],
])('formats a coupon with %s', (_, fields, texts) => {
  const view = coupon(fields)
  expect([formatCouponValue(view), formatCouponCondition(view)]).toEqual(texts)
})

test.each<[Partial<CouponRecord>, [isAvailable: boolean, reason: string]]>([
  [{}, [true, '']],
  [{ status: 2 }, [false, '优惠券已失效']],
  [{ validStartTime: Date.now() + DAY }, [false, '未到使用时间']],
  [{ validEndTime: Date.now() - DAY / 2 }, [false, '优惠券已过期']],
  [{ validStartTime: '2020-01-01 00:00:00' }, [true, '']],
  [{ validEndTime: 'soon' }, [false, '']],
])('tells whether a coupon with %o can be used, and why not', (fields, expected) => {
  const { isAvailable, reason } = coupon(fields)
  expect([isAvailable, reason]).toEqual(expected)
})

test('returns how many fen are missing until an order is large enough for a coupon', () => {
  expect([9950, 10000, 12000].map((order) => getMissingAmount(coupon({ usePrice: 10000 }), order))).toEqual([50, 0, 0])
})

test.each<[productAmount: number, coupon: Partial<CouponRecord>, discount: number]>([
  [6588, { discountType: 2, discountPercent: 90 }, 659],
  [5, { discountType: 2, discountPercent: 50 }, 2],
  [6588, {}, 1050],
  [500, {}, 1050],
  [500, { discountType: 3 }, 0],
])('for products worth %i fen, a coupon with %o gives a discount of %i fen', (productAmount, fields, discount) => {
  expect(getDiscountAmount(coupon(fields), productAmount)).toBe(discount)
})
