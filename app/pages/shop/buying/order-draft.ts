import { reactive, watch } from 'vue'
import type { CouponView } from '../../../data/shop/coupon'
import { storedCopy } from '../../../services/stored-copy'

/** What the user has chosen and written for an order. */
export interface OrderDraft {
  /** Undefined while the user has chosen none. */
  addressId?: number
  coupon: CouponView | null
  remark: string
}

const copy = storedCopy('order_draft')

/** The draft for these goods. The phone keeps one, past a reload and a failed payment, until it is paid. */
export function useOrderDraft(goods: string): OrderDraft {
  const kept = copy.get<{ goods: string; draft: OrderDraft }>()
  const draft = reactive<OrderDraft>(kept?.goods === goods ? kept.draft : { coupon: null, remark: '' })
  watch(draft, () => copy.set({ goods, draft }))
  return draft
}

export const forgetOrderDraft = (): unknown => copy.set(null)
