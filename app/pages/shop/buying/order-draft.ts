import { reactive, watch } from 'vue'
import type { CouponView } from '../../../data/shop/coupon'
import { storedCopy } from '../../../services/stored-copy'
import { onShow, onUnload } from '../../../shell/page'

/** What the user has chosen and written for an order. */
export interface OrderDraft {
  /** Undefined while the user has chosen none. */
  addressId?: number
  coupon: CouponView | null
  remark: string
}

const copy = storedCopy('order_draft')

export const forgetOrderDraft = (): unknown => copy.set(null)

/**
 * The draft for these goods. The phone keeps it past a reload and a failed payment, until it is paid or the user goes
 * back from the order.
 */
export function useOrderDraft(goods: string) {
  const kept = copy.get<{ goods: string; draft: OrderDraft }>()
  const draft = reactive<OrderDraft>(kept?.goods === goods ? kept.draft : { coupon: null, remark: '' })
  watch(draft, () => copy.set({ goods, draft }))

  /** From the cashier on, the way back after a failed payment leads past this page. */
  let isAtCashier = false
  onShow(() => void (isAtCashier = false))
  onUnload(() => isAtCashier || forgetOrderDraft())
  return { draft, keepForCashier: () => void (isAtCashier = true) }
}
