import { COUPON, COUPON_TEMPLATE } from '../../services/endpoints/shop'
import { fillPath } from '../../services/fill-path'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { storage } from '../../shell/storage'
import { COUPON_SCOPE, COUPON_STATUS, DISCOUNT } from '../general/codes'
import { formatYuanWithMinimalDecimals } from '../general/money'
import { formatTime, parseTime, type Time } from '../general/time-labels'

/** A coupon as the backend returns it. Amounts are in fen. */
export interface CouponRecord {
  id: number
  /** The id of the coupon template from which the user's coupon was made. A template itself doesn't have it. */
  templateId?: number
  name?: string
  /** A value of `DISCOUNT`. */
  discountType: number
  discountPrice?: number
  /** The share of the price that remains to be paid: 85 means a discount of 15 percent. */
  discountPercent?: number
  /** The minimum amount of the order. */
  usePrice?: number
  /** A value of `COUPON_SCOPE`. */
  productScope?: number
  /** A value of `COUPON_STATUS`. */
  status: number
  validStartTime?: Time
  validEndTime?: Time
}

/** A coupon with its texts for the user, and whether it can be used now. */
export interface CouponView {
  id: number
  /** The discount: "10.5" for 10.5 yuan, or "8.5折" for 85 percent of the price. */
  amount: string
  /** The minimum amount of the order, in yuan. */
  condition: string
  name: string
  startTime: string
  endTime: string
  description: string
  isAvailable: boolean
  /** Why the coupon can't be used, or an empty text. */
  reason: string
  /** The coupon from the backend. Use its amounts for calculations. */
  rawData: CouponRecord
}

const SCOPES: Record<number, string> = {
  [COUPON_SCOPE.EVERYTHING]: '全场通用',
  [COUPON_SCOPE.CATEGORIES]: '指定分类可用',
  [COUPON_SCOPE.PRODUCTS]: '指定商品可用',
}

function formatDiscount({ discountType, discountPrice = 0, discountPercent = 0 }: CouponRecord): string {
  if (discountType === DISCOUNT.AMOUNT) return formatYuanWithMinimalDecimals(discountPrice)
  return discountType === DISCOUNT.SHARE ? `${discountPercent / 10}折` : '0'
}

/** Formats the discount of a coupon, such as "¥10.5" or "8.5折". */
export const formatCouponValue = ({ amount, rawData }: CouponView): string =>
  rawData.discountType === DISCOUNT.SHARE ? amount : `¥${amount}`

/** Formats the minimum amount of an order, such as "满99.5可用". */
export const formatCouponCondition = ({ condition, rawData }: CouponView): string =>
  rawData.usePrice ? `满${condition}可用` : '无门槛'

/** Converts a coupon from the backend into the form that pages show, and checks whether it can be used now. */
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
    amount: formatDiscount(coupon),
    condition: formatYuanWithMinimalDecimals(usePrice),
    name: name || '优惠券',
    startTime: formatTime(validStartTime, 'YYYY.MM.DD'),
    endTime: formatTime(validEndTime, 'YYYY.MM.DD'),
    description: SCOPES[productScope] ?? '',
    isAvailable: !reason && !!start && !!end,
    reason,
    rawData: coupon,
  }
}

/** Returns how many fen are missing until an order is large enough for the coupon. */
export const getMissingAmount = ({ rawData }: CouponView, orderAmount: number): number =>
  Math.max(0, (rawData.usePrice ?? 0) - orderAmount)

const STORAGE_KEY = 'selectedCoupon'

/**
 * Stores which coupon the user has selected. The order page reads it when it is shown again. Null means that the order
 * uses no coupon.
 */
export const saveSelectedCoupon = (coupon: CouponView | null): void => storage.set(STORAGE_KEY, coupon)

/**
 * Returns the coupon that the user has selected for an order, and removes it from the storage. Returns undefined if
 * there is none.
 */
export function takeSelectedCoupon(): CouponView | null | undefined {
  const coupon = storage.get<CouponView | null>(STORAGE_KEY)
  storage.remove(STORAGE_KEY)
  return coupon
}

/** Returns the discount in fen that the coupon gives for products of this amount. */
export function getDiscountAmount({ rawData }: CouponView, productAmount: number): number {
  const { discountType, discountPrice = 0, discountPercent = 100 } = rawData
  if (discountType === DISCOUNT.AMOUNT) return discountPrice
  return discountType === DISCOUNT.SHARE ? productAmount - Math.round((productAmount * discountPercent) / 100) : 0
}

export const listCoupons = (page: PageQuery) => request<PageResult<CouponRecord>>({ url: COUPON.PAGE, data: page })

/** Requests the coupon templates from which every user can get a coupon with `claimCoupon`. */
export const listCouponTemplates = (page: PageQuery) =>
  request<PageResult<CouponRecord>>({ url: COUPON_TEMPLATE.PAGE, data: page, isQuiet: true })

/** Requests one of the user's own coupons. */
export const getCoupon = (id: number) => request<CouponRecord>({ url: COUPON.GET, data: { id }, isQuiet: true })

/** Adds a coupon to the user's own coupons. */
export const claimCoupon = (templateId: number) =>
  request({ url: fillPath(COUPON.TAKE, { templateId }), method: 'POST', data: { templateId } })
