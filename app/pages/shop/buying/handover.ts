import type { AddressView } from '../../../data/shop/address'
import { toFen } from '../../../data/general/money'
import { showToast } from '../../../shell/overlays'

/** What the order page hands to the cashier. Amounts are numbers in yuan. No backend knows this order. */
export interface LocalOrder {
  /** "PET" and the time of the order. */
  orderId: string
  productId: string
  skuId: number | string
  productName: string
  productSpec: string
  productImage: string
  productQuantity: number
  /** All goods, before any reduction. */
  productPrice: number
  deliveryFee: number
  couponDiscount: number
  totalAmount: number
  address: AddressView
  deliveryMethod: string
  remark: string
  createTime: string
}

/** What the cashier hands to the result page. */
export interface PayResult extends Pick<
  LocalOrder,
  'orderId' | 'totalAmount' | 'productName' | 'productImage' | 'productPrice' | 'createTime'
> {
  status: 'success' | 'failed'
  paymentMethod: string
  paymentCode: string
  channelId: number | ''
  /** "" where nobody knows. */
  failReason: string
}

/**
 * The record that another page has put into an address; null when it cannot be read, and the user is told `trouble`.
 */
export function readHandover<Value extends object>(text: string, trouble = ''): Partial<Value> | null {
  try {
    const value: unknown = JSON.parse(text)
    if (value && typeof value === 'object') return value as Partial<Value>
  } catch {
    // Said below.
  }
  if (trouble) showToast({ title: trouble })
  return null
}

/** "¥65.88", with no more decimals than needed; "¥" alone for an amount that nobody has told. */
export function yuan(amount: number | undefined, sign = '¥'): string {
  const fen = toFen(amount ?? '')
  return sign + (Number.isNaN(fen) ? '' : fen / 100)
}
