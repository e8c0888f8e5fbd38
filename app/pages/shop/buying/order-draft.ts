import { reactive, watch } from 'vue'
import type { CouponView } from '../../../data/shop/coupon'
import { buildDraftKey, isLoggedIn } from '../../../services/session'
import { onShow, onUnload } from '../../../shell/page'
import { storage } from '../../../shell/storage'

/** What the user has chosen and written for an order. */
export interface OrderDraft {
  /** Undefined while the user has chosen none. */
  addressId?: number
  coupon: CouponView | null
  remark: string
}

/** ms. Whoever comes back later, by whatever way the order was left, begins a new one. */
const KEPT = 3_600_000

interface Kept {
  goods: string
  draft: OrderDraft
  at: number
}

/** It outlives an expired sign-in. */
const key = () => buildDraftKey('order')

export const forgetOrderDraft = (): void => storage.remove(key())

/**
 * The draft for these goods. The phone keeps it past a reload, a failed payment and an expired sign-in, until it is
 * paid, the user goes back from the order or an hour has passed.
 */
export function useOrderDraft(goods: string) {
  const kept = storage.get<Kept>(key())
  const isSame = kept?.goods === goods && Math.abs(Date.now() - kept.at) < KEPT
  const draft = reactive<OrderDraft>(isSame ? kept.draft : { coupon: null, remark: '' })
  watch(draft, () => storage.trySet(key(), { goods, draft, at: Date.now() } satisfies Kept))

  /** From the cashier on, the way back after a failed payment leads past this page. */
  let isAtCashier = false
  onShow(() => void (isAtCashier = false))
  onUnload(() => isAtCashier || !isLoggedIn() || forgetOrderDraft())
  return { draft, keepForCashier: () => void (isAtCashier = true) }
}
