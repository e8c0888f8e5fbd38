import { expect, test } from 'vitest'
import { couponCondition, couponValue, discountOf, missingFor, transformCoupon, type CouponRecord } from './coupon'

const DAY = 86_400_000
const coupon = (more: Partial<CouponRecord>) =>
  transformCoupon({
    id: 1,
    discountType: 1,
    discountPrice: 1050,
    usePrice: 950,
    status: 1,
    validStartTime: Date.now() - DAY,
    validEndTime: Date.now() + DAY,
    ...more,
  })

test.each<[string, Partial<CouponRecord>, [value: string, condition: string]]>([
  ['half yuan', {}, ['¥10.5', '满9.5可用']],
  ['a share of the price', { discountType: 2, discountPercent: 85, usePrice: 10000 }, ['8.5折', '满100可用']],
  ['no least order', { discountPrice: 500, usePrice: 0 }, ['¥5', '无门槛']],
])('%s', (_, more, texts) => {
  const view = coupon(more)
  expect([couponValue(view), couponCondition(view)]).toEqual(texts)
})

test.each<[Partial<CouponRecord>, [isAvailable: boolean, reason: string]]>([
  [{}, [true, '']],
  [{ status: 2 }, [false, '优惠券已失效']],
  [{ validStartTime: Date.now() + DAY }, [false, '未到使用时间']],
  [{ validEndTime: Date.now() - DAY / 2 }, [false, '优惠券已过期']],
  [{ validStartTime: '2020-01-01 00:00:00' }, [true, '']],
  [{ validEndTime: 'soon' }, [false, '']],
])('%o can be used or says why not', (more, expected) => {
  const { isAvailable, reason } = coupon(more)
  expect([isAvailable, reason]).toEqual(expected)
})

test('what an order lacks is reckoned in fen', () => {
  expect([9950, 10000, 12000].map((order) => missingFor(coupon({ usePrice: 10000 }), order))).toEqual([50, 0, 0])
})

test.each<[goods: number, coupon: Partial<CouponRecord>, off: number]>([
  [6588, { discountType: 2, discountPercent: 90 }, 659],
  [5, { discountType: 2, discountPercent: 50 }, 2],
  [6588, {}, 1050],
  [500, {}, 1050],
  [500, { discountType: 3 }, 0],
])('off goods for %i fen %o takes %i', (goods, more, off) => {
  expect(discountOf(coupon(more), goods)).toBe(off)
})
