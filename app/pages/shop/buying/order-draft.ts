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

/** After an hour, the user starts again with an empty draft. */
const MAX_AGE_MS = 3_600_000

interface StoredDraft {
  /** The path of the order page. It contains the products, so it tells different orders apart. */
  goods: string
  draft: OrderDraft
  /** When the draft was saved, in milliseconds since the epoch. */
  at: number
}

const getStorageKey = () => buildDraftKey('order')

export const deleteOrderDraft = (): void => storage.remove(getStorageKey())

/**
 * Loads the draft of an order or creates a new one. The draft is stored on the phone, so it survives a reload, a failed
 * payment and an expired session. It is deleted when the order is paid, when the user goes back from the order page, or
 * after an hour.
 */
export function useOrderDraft(orderPath: string) {
  const storedDraft = storage.get<StoredDraft>(getStorageKey())
  const canContinue = storedDraft?.goods === orderPath && Math.abs(Date.now() - storedDraft.at) < MAX_AGE_MS
  const draft = reactive<OrderDraft>(canContinue ? storedDraft.draft : { coupon: null, remark: '' })
  watch(draft, () => storage.trySet(getStorageKey(), { goods: orderPath, draft, at: Date.now() } satisfies StoredDraft))

  /**
   * Whether to keep the draft when the order page closes. True after the user has continued to the cashier page,
   * because a second attempt after a failed payment closes the order page too. The user then opens it again.
   */
  let isCashierOpen = false
  onShow(() => void (isCashierOpen = false))
  onUnload(() => isCashierOpen || !isLoggedIn() || deleteOrderDraft())
  return { draft, keepDraftForCashier: () => void (isCashierOpen = true) }
}
