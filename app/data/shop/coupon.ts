import { COUPON, COUPON_TEMPLATE } from '../../services/endpoints/shop'
import { fillPath } from '../../services/fill-path'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { storage } from '../../shell/storage'
import { COUPON_SCOPE, COUPON_STATUS, DISCOUNT } from '../general/codes'
import { formatShortYuan } from '../general/money'
import { formatTime, parseTime, type Time } from '../general/time-labels'

/** A coupon as the backend keeps it. Amounts are fen. */
export interface CouponRecord {
  id: number
  /** What it was taken from; a template itself has none. */
  templateId?: number
  name?: string
  /** A value of `DISCOUNT`. */
  discountType: number
  discountPrice?: number
  /** 85: fifteen percent off. */
  discountPercent?: number
  /** The order must come to this much. */
  usePrice?: number
  /** A value of `COUPON_SCOPE`. */
  productScope?: number
  /** A value of `COUPON_STATUS`. */
  status: number
  validStartTime?: Time
  validEndTime?: Time
}

/** A coupon in words, and whether it can be used now. */
export interface CouponView {
  id: number
  /** "10.5" yuan, or "8.5折". */
  amount: string
  /** The least order, in yuan. */
  condition: string
  name: string
  startTime: string
  endTime: string
  description: string
  isAvailable: boolean
  /** Why it cannot be used. */
  reason: string
  /** Whoever reckons with the coupon takes its amounts from here. */
  rawData: CouponRecord
}

const SCOPES: Record<number, string> = {
  [COUPON_SCOPE.EVERYTHING]: '全场通用',
  [COUPON_SCOPE.CATEGORIES]: '指定分类可用',
  [COUPON_SCOPE.PRODUCTS]: '指定商品可用',
}

function amountOf({ discountType, discountPrice = 0, discountPercent = 0 }: CouponRecord): string {
  if (discountType === DISCOUNT.AMOUNT) return formatShortYuan(discountPrice)
  return discountType === DISCOUNT.SHARE ? `${discountPercent / 10}折` : '0'
}

/** "¥10.5" or "8.5折" */
export const couponValue = ({ amount, rawData }: CouponView): string =>
  rawData.discountType === DISCOUNT.SHARE ? amount : `¥${amount}`

/** "满99.5可用" */
export const couponCondition = ({ condition, rawData }: CouponView): string =>
  rawData.usePrice ? `满${condition}可用` : '无门槛'

export function transformCoupon(coupon: CouponRecord): CouponView {
  const { id, name, usePrice = 0, productScope = 0, status, validStartTime, validEndTime } = coupon
  const start = parseTime(validStartTime)
  const end = parseTime(validEndTime)
  const now = new Date()
  let reason = ''
  if (status !== COUPON_STATUS.USABLE) reason = '优惠券已失效'
  else if (start && now < start) reason = '未到使用时间'
  else if (end && now > end) reason = '优惠券已过期'
  return {
    id,
    amount: amountOf(coupon),
    condition: formatShortYuan(usePrice),
    name: name || '优惠券',
    startTime: formatTime(validStartTime, 'YYYY.MM.DD'),
    endTime: formatTime(validEndTime, 'YYYY.MM.DD'),
    description: SCOPES[productScope] ?? '',
    isAvailable: !reason && !!start && !!end,
    reason,
    rawData: coupon,
  }
}

/** How many fen an order lacks before the coupon can be used. */
export const missingFor = ({ rawData }: CouponView, order: number): number =>
  Math.max(0, (rawData.usePrice ?? 0) - order)

const CHOICE = 'selectedCoupon'

/** Leaves the choice for the order page, which takes it when it is shown again. Null: the order is to have no coupon. */
export const chooseCoupon = (coupon: CouponView | null): void => storage.set(CHOICE, coupon)

/** Hands over the choice, once; undefined when there is none. */
export function takeChosenCoupon(): CouponView | null | undefined {
  const coupon = storage.get<CouponView | null>(CHOICE)
  storage.remove(CHOICE)
  return coupon
}

/** How many fen the coupon takes off goods of that worth. */
export function discountOf({ rawData }: CouponView, goods: number): number {
  const { discountType, discountPrice = 0, discountPercent = 100 } = rawData
  if (discountType === DISCOUNT.AMOUNT) return discountPrice
  return discountType === DISCOUNT.SHARE ? goods - Math.round((goods * discountPercent) / 100) : 0
}

export const listCoupons = (page: PageQuery) => request<PageResult<CouponRecord>>({ url: COUPON.PAGE, data: page })

/** Coupons that anybody can take; a template's `id` is what `takeCoupon` wants. */
export const listCouponTemplates = (page: PageQuery) =>
  request<PageResult<CouponRecord>>({ url: COUPON_TEMPLATE.PAGE, data: page, isQuiet: true })

/** One of the user's own coupons. */
export const getCoupon = (id: number) => request<CouponRecord>({ url: COUPON.GET, data: { id }, isQuiet: true })

export const takeCoupon = (templateId: number) =>
  request({ url: fillPath(COUPON.TAKE, { templateId }), method: 'POST', data: { templateId } })
