import { FAVORITE, PRODUCT_SPU } from '../../services/endpoints/shop'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { createResponseCacheByKey, type ResponseCache } from '../../services/response-cache'
import type { Time } from '../general/time-labels'

/** One value that makes a variant, such as the colour white. */
export interface SkuProperty {
  propertyId: number
  propertyName: string
  valueId: number
  valueName: string
}

/** One variant of a product; this is what is put into the cart and bought. */
export interface SkuRecord {
  id: number
  /** Fen. */
  price: number
  stock?: number
  picUrl?: string
  /** None for a product that comes in one way only. */
  properties?: SkuProperty[] | null
}

/** "天空蓝 小号", while it is being bought; "" for a product that comes in one way only. */
export const nameVariant = ({ properties }: Partial<SkuRecord>): string =>
  [...(properties ?? [])]
    .sort((one, other) => one.propertyId - other.propertyId)
    .map(({ valueName }) => valueName)
    .join(' ')

/** "颜色: 天空蓝, 尺寸: 小号", where it lies among others; "" as above. */
export const describeVariant = (
  properties: readonly Pick<SkuProperty, 'propertyName' | 'valueName'>[] | null | undefined,
  separator = ', ',
): string => (properties ?? []).map(({ propertyName, valueName }) => `${propertyName}: ${valueName}`).join(separator)

/** Something that the shop sells. Amounts are fen. */
export interface SpuRecord {
  id: number
  name: string
  /** One line that speaks for it. */
  introduction?: string
  /** HTML. */
  description?: string
  price: number
  /** What it used to cost. */
  marketPrice?: number
  picUrl: string
  sliderPicUrls?: string[]
  stock: number
  salesCount: number
  categoryId?: number
  /** Brand, kind and for whom, as people search for it. Not every backend tells this. */
  keywords?: string[]
  /** What buyers gave it on average, out of five. Not every backend tells it. */
  rating?: number
  createTime?: Time
  skus?: SkuRecord[]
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

/** What the backend can put a list of products in order by. */
export interface ProductOrder {
  sortField?: 'rating' | 'price' | 'createTime' | 'salesCount'
  sortAsc?: boolean
}

export interface ProductQuery extends ProductOrder {
  categoryId?: number
  keyword?: string
}

/** A product as this phone last saw it, to be shown until the backend answers. */
export const copyOfProduct = (id: number | string): ResponseCache =>
  createResponseCacheByKey('products', () => String(id))

/** Lists know most of a product already. */
export function rememberProduct(product: SpuRecord): void {
  const copy = copyOfProduct(product.id)
  copy.set({ ...copy.get<SpuRecord>(), ...product })
}

export const getProduct = (id: number | string) => request<SpuRecord>({ url: PRODUCT_SPU.GET_DETAIL, data: { id } })

export const listProducts = (page: PageQuery, query: ProductQuery) =>
  request<PageResult<SpuRecord>>({ url: PRODUCT_SPU.PAGE, data: { ...page, ...query } })

export const listFavoriteProducts = (page: PageQuery) =>
  request<PageResult<FavoriteProduct>>({ url: FAVORITE.PAGE, data: page })

export const isProductMarked = (spuId: string) =>
  request<boolean>({ url: FAVORITE.CHECK, data: { spuId }, isQuiet: true })

export const markProduct = (spuId: number) => request({ url: FAVORITE.ADD, method: 'POST', data: { spuId } })

export const unmarkProduct = (spuId: number) => request({ url: FAVORITE.DELETE, method: 'DELETE', data: { spuId } })
