import { FAVORITE, PRODUCT_SPU } from '../../services/endpoints/shop'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { createKeyedResponseCache, type ResponseCache } from '../../services/response-cache'
import type { Time } from '../general/time-labels'

/** One property of a product variant, such as the colour white. */
export interface SkuProperty {
  propertyId: number
  propertyName: string
  valueId: number
  valueName: string
}

/** One variant of a product, such as a colour or size. Users buy variants, and the cart contains variants. */
export interface SkuRecord {
  id: number
  /** The price in fen. */
  price: number
  stock?: number
  picUrl?: string
  /** Missing if the product has only one variant. */
  properties?: SkuProperty[] | null
}

/**
 * Formats a product variant as a short text, such as "天空蓝 小号". Returns an empty text if the product has only one
 * variant.
 */
export const formatVariantName = ({ properties }: Partial<SkuRecord>): string =>
  [...(properties ?? [])]
    .sort((a, b) => a.propertyId - b.propertyId)
    .map(({ valueName }) => valueName)
    .join(' ')

type VariantProperties = readonly Pick<SkuProperty, 'propertyName' | 'valueName'>[] | null | undefined
/**
 * Formats a product variant with the names of its properties, such as "颜色: 天空蓝, 尺寸: 小号". Returns an empty text
 * if the product has only one variant.
 */
export const formatVariantProperties = (properties: VariantProperties, separator = ', '): string =>
  (properties ?? []).map(({ propertyName, valueName }) => `${propertyName}: ${valueName}`).join(separator)

/** A product in the shop. Amounts are in fen. */
export interface SpuRecord {
  id: number
  name: string
  /** A short text that advertises the product. */
  introduction?: string
  /** The description as HTML. */
  description?: string
  price: number
  /** The former price. */
  marketPrice?: number
  picUrl: string
  sliderPicUrls?: string[]
  stock: number
  salesCount: number
  categoryId?: number
  /**
   * Words by which a search finds the product, such as its brand, its type and the pets for which it is made. Only some
   * backends return them.
   */
  keywords?: string[]
  /** The average rating by buyers, from 1 to 5. Only some backends return it. */
  rating?: number
  createTime?: Time
  skus?: SkuRecord[]
}

export interface FavoriteProduct {
  /** The id of the favourite, not of the product. */
  id: number
  spuId: number
  spuName?: string
  /** The price in fen. */
  price: number
  picUrl?: string
  /** The number of sales. Only some backends return it. */
  salesCount?: number
}

/** How the backend sorts a list of products. */
export interface ProductSorting {
  sortField?: 'rating' | 'price' | 'createTime' | 'salesCount'
  sortAsc?: boolean
}

export interface ProductQuery extends ProductSorting {
  categoryId?: number
  keyword?: string
}

/** Returns the cache that stores a product on the phone. Pages show the stored product until the backend replies. */
export const getProductCache = (id: number | string): ResponseCache =>
  createKeyedResponseCache('products', () => String(id))

/** Stores a product from a list in its cache. Lists already contain most of its data. */
export function cacheProduct(product: SpuRecord): void {
  const cache = getProductCache(product.id)
  cache.setCachedData({ ...cache.getCachedData<SpuRecord>(), ...product })
}

export const getProduct = (id: number | string) => request<SpuRecord>({ url: PRODUCT_SPU.GET_DETAIL, data: { id } })

export const listProducts = (page: PageQuery, query: ProductQuery) =>
  request<PageResult<SpuRecord>>({ url: PRODUCT_SPU.PAGE, data: { ...page, ...query } })

export const listFavoriteProducts = (page: PageQuery) =>
  request<PageResult<FavoriteProduct>>({ url: FAVORITE.PAGE, data: page })

export const isFavoriteProduct = (spuId: string) =>
  request<boolean>({ url: FAVORITE.CHECK, data: { spuId }, isQuiet: true })

export const addFavoriteProduct = (spuId: number) => request({ url: FAVORITE.ADD, method: 'POST', data: { spuId } })

export const removeFavoriteProduct = (spuId: number) =>
  request({ url: FAVORITE.DELETE, method: 'DELETE', data: { spuId } })
