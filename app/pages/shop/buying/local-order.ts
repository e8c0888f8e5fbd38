import type { AddressView } from '../../../data/shop/address'
import { toFen } from '../../../data/general/money'
import { showToast } from '../../../shell/overlays'

/**
 * The order that the order page passes to the cashier page. Amounts are in yuan. The order exists only on the phone,
 * and the backend doesn't know it.
 */
export interface LocalOrder {
  /** "PET", followed by the time of the order in milliseconds. */
  orderId: string
  productId: string
  skuId: number | string
  productName: string
  productSpec: string
  productImage: string
  productQuantity: number
  /** The price of all products before discounts. */
  productPrice: number
  deliveryFee: number
  couponDiscount: number
  totalAmount: number
  address: AddressView
  deliveryMethod: string
  remark: string
  createTime: string
}

/** The result that the cashier page passes to the result page. */
export interface PayResult extends Pick<
  LocalOrder,
  'orderId' | 'totalAmount' | 'productName' | 'productImage' | 'productPrice' | 'createTime'
> {
  status: 'success' | 'failed'
  paymentMethod: string
  paymentCode: string
  channelId: number | ''
  /** Why the payment has failed, or "" if that is unknown. */
  failReason: string
}

/**
 * Parses a record that another page has passed as JSON text. Returns null if the text is invalid, and shows `errorText`
 * in a toast unless it is empty.
 */
export function parseJsonOrShowError<Value extends object>(json: string, errorText = ''): Partial<Value> | null {
  try {
    const value: unknown = JSON.parse(json)
    if (value && typeof value === 'object') return value as Partial<Value>
  } catch {
    // The toast below reports the invalid text.
  }
  if (errorText) showToast({ title: errorText })
  return null
}

/**
 * Formats an amount in yuan with as few decimals as possible, such as "¥65.9". For an unknown amount, returns only the
 * currency sign.
 */
export function formatAmount(amount: number | undefined, currencySign = '¥'): string {
  const fen = toFen(amount ?? '')
  return currencySign + (Number.isNaN(fen) ? '' : fen / 100)
}
