import { GONE } from '../../services/endpoints/general'
import { CART } from '../../services/endpoints/shop'
import { isOutcomeUnknown, hasSucceeded, type ApiResponse } from '../../services/reply'
import { withoutErrorToasts, request, requestOnce } from '../../services/request'
import { createResponseCache } from '../../services/response-cache'
import type { SkuRecord } from './product'

/** One row of the user's cart. */
export interface CartRecord {
  id: number
  count?: number
  /** Only false takes the tick away. */
  selected?: boolean
  spu?: { id: number; name?: string; picUrl?: string }
  sku?: SkuRecord
}

interface CartLists {
  validList?: CartRecord[]
  /** Off sale or sold out. */
  invalidList?: CartRecord[]
}

/** The cart as this phone last knew it, to be shown until the backend answers. */
export const copyOfCart = createResponseCache('cart')

export const getCart = () => request<CartLists>({ url: CART.LIST })

/** The same for those who only count: nobody hears of trouble. */
export const peekIntoCart = () => withoutErrorToasts(getCart)

/**
 * Puts pieces of a variant into the cart, on top of those that are there already. The same tap after a lost answer
 * doesn't put them in twice.
 */
export const addToCart = (skuId: number, count: number) =>
  requestOnce({ url: CART.ADD, method: 'POST', data: { skuId, count } })

/**
 * Puts pieces into a row or takes some out, and answers how many it has then. The backend wants the whole number, which
 * is asked for first: another page or phone may have changed it.
 */
export async function changeCartCount(id: number, more: number): Promise<ApiResponse<number>> {
  const { data: cart, ...reply } = await getCart()
  if (!hasSucceeded(reply)) return reply
  const row = cart?.validList?.find((one) => one.id === id)
  if (!row) return { code: GONE, msg: '商品已下架或已从购物车移除' }
  const count = Math.max(1, (row.count || 1) + more)
  const change = () => request({ url: CART.UPDATE, method: 'PUT', data: { id, count } })
  // The number is whole, so it does no harm twice.
  const again = (failure: unknown) => (isOutcomeUnknown(failure) ? change() : Promise.reject(failure))
  return { ...(await change().catch(again)), data: count }
}

export const selectInCart = (ids: number[], selected: boolean) =>
  request({ url: CART.UPDATE_SELECTED, method: 'PUT', data: { ids, selected } })

export const removeFromCart = (ids: number[]) => request({ url: CART.DELETE, method: 'DELETE', data: { ids } })
