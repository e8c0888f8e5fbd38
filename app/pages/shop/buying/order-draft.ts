import { reactive, watch } from 'vue'
import type { CouponView } from '../../../data/shop/coupon'
import { buildDraftKey, isLoggedIn } from '../../../services/session'
import { onShow, onUnload } from '../../../shell/page'
import { storage } from '../../../shell/storage'

/** What the user has selected and written for an order. */
export interface OrderDraft {
  /** Undefined if the user has not selected an address. */
  addressId?: number
  coupon: CouponView | null
  remark: string
}

/** Maximum age of a stored draft. After an hour, the user starts again with an empty one. */
const MAX_AGE_MS = 3_600_000

interface StoredDraft {
  /** The path of the order page, with the products in its query. The draft is only used for the same products. */
  goods: string
  draft: OrderDraft
  /** When the draft was saved, in milliseconds since the epoch. */
  at: number
}

const buildOrderDraftKey = () => buildDraftKey('order')

export const deleteOrderDraft = (): void => storage.remove(buildOrderDraftKey())

/**
 * Loads the draft of an order or creates a new one. The draft is stored on the phone, so it survives a reload, a failed
 * payment and an expired session. It is deleted when the order is paid, when the user goes back from the order page, or
 * after an hour.
 */
export function useOrderDraft(orderPagePath: string) {
  const storedDraft = storage.get<StoredDraft>(buildOrderDraftKey())
  const canContinue = storedDraft?.goods === orderPagePath && Math.abs(Date.now() - storedDraft.at) < MAX_AGE_MS
  const draft = reactive<OrderDraft>(canContinue ? storedDraft.draft : { coupon: null, remark: '' })
  watch(draft, () =>
    storage.trySet(buildOrderDraftKey(), { goods: orderPagePath, draft, at: Date.now() } satisfies StoredDraft),
  )

  /**
   * Whether the user has continued to the cashier page. Then the draft is kept when the order page closes, because a
   * second attempt after a failed payment closes that page too, before the user opens it again.
   */
  let isCashierOpen = false
  onShow(() => void (isCashierOpen = false))
  onUnload(() => isCashierOpen || !isLoggedIn() || deleteOrderDraft())
  return { draft, keepDraftForCashier: () => void (isCashierOpen = true) }
}
