import { CART } from '../../services/endpoints/shop'
import { isOutcomeUnknown, type ApiResponse } from '../../services/reply'
import { newKey, quietly, request } from '../../services/request'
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

export const getCart = () => request<CartLists>({ url: CART.LIST })

/** The same for those who only count: nobody hears of trouble. */
export const peekIntoCart = () => quietly(getCart)

/** A call whose answer was lost, and the key by which the backend knows it again. */
let unanswered: { pieces: string; key: string } | undefined

/**
 * Puts pieces of a variant into the cart, on top of those that are there already. The same tap after a lost answer
 * doesn't put them in twice.
 */
export async function addToCart(skuId: number, count: number): Promise<ApiResponse> {
  const pieces = `${count} of ${skuId}`
  const key = unanswered?.pieces === pieces ? unanswered.key : newKey()
  unanswered = undefined
  const call = { url: CART.ADD, method: 'POST', data: { skuId, count }, header: { 'Idempotency-Key': key } } as const
  return request(call).catch((failure) => {
    if (isOutcomeUnknown(failure)) unanswered = { pieces, key }
    throw failure
  })
}

export const setCartCount = (id: number, count: number) =>
  request({ url: CART.UPDATE, method: 'PUT', data: { id, count } })

export const selectInCart = (ids: number[], selected: boolean) =>
  request({ url: CART.UPDATE_SELECTED, method: 'PUT', data: { ids, selected } })

export const removeFromCart = (ids: number[]) => request({ url: CART.DELETE, method: 'DELETE', data: { ids } })
