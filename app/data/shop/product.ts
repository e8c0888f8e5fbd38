import { FAVORITE, PRODUCT_SPU } from '../../services/endpoints/shop'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'

/** Something that the shop sells. Amounts are fen. */
export interface SpuRecord {
  id: number
  name: string
  /** One line that speaks for it. */
  introduction?: string
  price: number
  marketPrice?: number
  picUrl: string
  sliderPicUrls?: string[]
  stock: number
  salesCount: number
}

export interface FavoriteProduct {
  /** Of the mark, not of the product. */
  id: number
  spuId: number
  spuName?: string
  /** Fen. */
  price: number
  picUrl?: string
  /** Not every backend tells it. */
  salesCount?: number
}

export const getProduct = (id: number | string) =>
  request<SpuRecord>({ url: PRODUCT_SPU.GET_DETAIL, data: { id } })

export const listFavoriteProducts = (page: PageQuery) =>
  request<PageResult<FavoriteProduct>>({ url: FAVORITE.PAGE, data: page })

export const unmarkProduct = (spuId: number) =>
  request({ url: FAVORITE.DELETE, method: 'DELETE', data: { spuId } })
