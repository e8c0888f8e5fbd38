import { GONE } from '../../services/endpoints/general'
import { CART } from '../../services/endpoints/shop'
import { isOutcomeUnknown, hasSucceeded, type ApiResponse } from '../../services/reply'
import { withoutErrorToasts, request, requestWithoutDuplicates } from '../../services/request'
import { createResponseCache } from '../../services/response-cache'
import type { SkuRecord } from './product'

/** One row of the user's cart. */
export interface CartRecord {
  id: number
  count?: number
  /** Whether the row is selected for the order. Only false means no, because the field may be missing. */
  selected?: boolean
  spu?: { id: number; name?: string; picUrl?: string }
  sku?: SkuRecord
}

interface CartLists {
  validList?: CartRecord[]
  /** Products that are sold out or no longer offered. */
  invalidList?: CartRecord[]
}

/** Stores the last known cart on the phone. It is shown until the backend replies. */
export const cartCache = createResponseCache('cart')

export const getCart = () => request<CartLists>({ url: CART.LIST })

/** Requests the cart without showing error toasts. For pages that only show the number of products in it. */
export const getCartWithoutErrorToasts = () => withoutErrorToasts(getCart)

/**
 * Adds pieces of a product variant to the cart, in addition to those that are already in it. If the connection breaks
 * and the user tries again, they are not added twice.
 */
export const addToCart = (skuId: number, count: number) =>
  requestWithoutDuplicates({ url: CART.ADD, method: 'POST', data: { skuId, count } })

/**
 * Adds pieces to a row of the cart and returns the new number. A negative `difference` removes pieces. The backend
 * needs the total number. The current one is requested first, because another page or phone may have changed it.
 */
export async function changeCartCount(rowId: number, difference: number): Promise<ApiResponse<number>> {
  const { data: cart, ...reply } = await getCart()
  if (!hasSucceeded(reply)) return reply
  const row = cart?.validList?.find(({ id }) => id === rowId)
  if (!row) return { code: GONE, msg: '商品已下架或已从购物车移除' }
  const count = Math.max(1, (row.count || 1) + difference)
  const sendPieceCount = () => request({ url: CART.UPDATE, method: 'PUT', data: { id: rowId, count } })
  // The request contains the total number of pieces, so it does no harm if the backend receives it twice.
  const retryIfReplyWasLost = (error: unknown) => (isOutcomeUnknown(error) ? sendPieceCount() : Promise.reject(error))
  return { ...(await sendPieceCount().catch(retryIfReplyWasLost)), data: count }
}

export const setCartRowsSelected = (rowIds: number[], isSelected: boolean) =>
  request({ url: CART.UPDATE_SELECTED, method: 'PUT', data: { ids: rowIds, selected: isSelected } })

export const removeFromCart = (rowIds: number[]) =>
  request({ url: CART.DELETE, method: 'DELETE', data: { ids: rowIds } })
