import { CART } from '../../services/endpoints/shop'
import { request } from '../../services/request'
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

export interface CartLists {
  validList?: CartRecord[]
  /** Off sale or sold out. */
  invalidList?: CartRecord[]
}

export const getCart = () => request<CartLists>({ url: CART.LIST })

/** Puts pieces of a variant into the cart, on top of those that are there already. */
export const addToCart = (skuId: number, count: number) =>
  request({ url: CART.ADD, method: 'POST', data: { skuId, count } })

export const setCartCount = (id: number, count: number) =>
  request({ url: CART.UPDATE, method: 'PUT', data: { id, count } })

export const selectInCart = (ids: number[], selected: boolean) =>
  request({ url: CART.UPDATE_SELECTED, method: 'PUT', data: { ids, selected } })

export const removeFromCart = (ids: number[]) => request({ url: CART.DELETE, method: 'DELETE', data: { ids } })
