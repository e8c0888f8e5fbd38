import type { FavoriteProduct, SkuRecord, SpuRecord } from '../../app/data/shop/product'
import { FAVORITE, PRODUCT_SPU } from '../../app/services/endpoints/shop'
import { COLLECTOR, XIAOLIN } from '../users/accounts'
import { type RouteModule, type Input, NOT_POSSIBLE, ok, publicRoute, paginate, refuse, GONE } from '../core/routes'
import { defineTable, type Store } from '../core/store'
import { getCategoryId, type Offer, OFFERS, getKeywords } from './catalogue'
import { getAverageRating } from './reviews'

const DAY = 86_400_000
const toFen = (yuan: number) => Math.round(yuan * 100)
const buildPictureUrl = (name: string) => `/static/sample/${name}.jpg`

export interface ShopProduct extends SpuRecord {
  skus: SkuRecord[]
  keywords: string[]
  /** True when the shop doesn't sell the product any more. It may still be in carts and among favourites. */
  isOffSale: boolean
}

/** Returns all combinations of values as lists of indexes. The last property changes fastest. */
const createCombinations = (choices: string[][]): number[][] =>
  choices.reduce<number[][]>(
    (combinations, values) => combinations.flatMap((combination) => values.map((_, index) => [...combination, index])),
    [[]],
  )

/** Creates the variants of a product. Lists show the price of the first one, which can also be bought with points. */
function createSkus({
  id,
  picture: file,
  price,
  choices = {},
  prices,
  missingVariants,
  soldOutVariants,
  isSoldOut,
}: Offer): SkuRecord[] {
  const properties = Object.entries(choices)
  return createCombinations(properties.map(([, values]) => values)).flatMap((combination, index) => {
    const names = combination.map((valueIndex, propertyIndex) => properties[propertyIndex]![1][valueIndex]!)
    if (missingVariants?.includes(names.join(' '))) return []
    const isEmpty = isSoldOut || soldOutVariants?.includes(names.join(' '))
    return {
      id: id * 10 + 1 + index,
      price: toFen(prices?.[combination[0]!] ?? price),
      stock: isEmpty ? 0 : 24 + ((id * 37 + (index + 1) * 53) % 180),
      picUrl: buildPictureUrl(`product/${file}`),
      properties: combination.map((valueIndex, propertyIndex) => {
        const propertyId = id * 10 + 1 + propertyIndex
        const valueId = propertyId * 10 + 1 + valueIndex
        return { propertyId, propertyName: properties[propertyIndex]![0], valueId, valueName: names[propertyIndex]! }
      }),
    }
  })
}

/** All products of the shop. They are not saved, so that changes in the catalogue take effect at the next start. */
export const GOODS = defineTable<ShopProduct>(
  'goods',
  () =>
    OFFERS.map((offer, index) => {
      const skus = createSkus(offer)
      const file = `product/${offer.picture}`
      return {
        id: offer.id,
        name: offer.name,
        introduction: offer.slogan,
        description: [
          `<p>${offer.text}</p>`,
          ...(offer.details ?? []).map((name) => `<img src="${buildPictureUrl(name)}">`),
        ].join(''),
        price: toFen(offer.price),
        marketPrice: toFen(offer.previousPrice ?? 0),
        picUrl: buildPictureUrl(file),
        sliderPicUrls: [file, ...(offer.gallery ?? [])].map(buildPictureUrl),
        stock: skus.reduce((sum, { stock = 0 }) => sum + stock, 0),
        salesCount: offer.soldCount,
        categoryId: getCategoryId(offer),
        keywords: getKeywords(offer),
        createTime: Date.now() - (OFFERS.length - index) * 6 * DAY,
        skus,
        isOffSale: !!offer.isOffSale,
      }
    }),
  { saved: false },
)

/** Finds a variant and its product, even if it is no longer sold. */
export function findSku(store: Store, skuId: number) {
  const spu = store.open(GOODS).get(Math.floor(skuId / 10))
  const sku = spu?.skus.find(({ id }) => id === skuId)
  return spu && sku && { spu, sku }
}

interface FavoriteMark {
  id: number
  userId: number
  spuId: number
}

/** Products that users have marked as favourites, oldest first. */
const FAVORITES = defineTable<FavoriteMark>('favorite-products', () => {
  const createFavoriteMarks = (userId: number, spuIds: number[]) => spuIds.map((spuId) => ({ userId, spuId }))
  const firstProducts = Array.from({ length: 16 }, (_, index) => 501 + index)
  return [
    ...createFavoriteMarks(XIAOLIN, [503, 512, 507, 515, 511]),
    ...createFavoriteMarks(COLLECTOR, firstProducts),
  ].map((mark, index) => ({
    ...mark,
    id: index + 1,
  }))
})

/**
 * Functions that return the value by which a list of products is sorted. The first one is the default, which combines
 * sales and rating.
 */
const SORT_VALUES = new Map<string, (product: SpuRecord) => number>([
  ['', ({ salesCount, rating = 0 }) => 0.6 * salesCount + 400 * rating],
  ['price', ({ price }) => price],
  ['rating', ({ rating = 0 }) => rating],
  ['salesCount', ({ salesCount }) => salesCount],
  ['createTime', ({ createTime }) => Number(createTime)],
])

/** Whether the texts of a product contain every word of a search. */
function matchesKeyword({ name, introduction = '', keywords }: ShopProduct, input: Input) {
  const searchedText = [name, introduction, ...keywords].join('\n').toLowerCase()
  return input
    .text('keyword')
    .toLowerCase()
    .split(/\s+/)
    .every((word) => searchedText.includes(word))
}

/** Routes for the products of the shop and for favourites. */
export const goods: RouteModule = ({ api, store }) => {
  const table = store.open(GOODS)
  const favorites = store.open(FAVORITES)

  const toSpuRecord = ({ isOffSale: _, ...product }: ShopProduct): SpuRecord => ({
    ...product,
    rating: getAverageRating(store, product.id),
  })
  const findFavorite = (userId: number, input: Input) =>
    favorites.where('userId', userId).find(({ spuId }) => String(spuId) === input.text('spuId'))

  api.get(PRODUCT_SPU.GET_DETAIL, publicRoute, ({ input }) => {
    const product = table.get(input.text('id'))
    return ok(product && !product.isOffSale ? toSpuRecord(product) : refuse(GONE, '商品已下架'))
  })

  api.get(PRODUCT_SPU.PAGE, publicRoute, ({ input }) => {
    const products = table
      .filter(
        (product) =>
          !product.isOffSale && input.matchesFilter('categoryId', product.categoryId) && matchesKeyword(product, input),
      )
      .map(toSpuRecord)
    const getSortValue = SORT_VALUES.get(input.text('sortField')) ?? refuse(400, '参数 sortField 不正确')
    const direction = input.text('sortAsc') === 'true' ? 1 : -1
    products.sort((a, b) => direction * (getSortValue(a) - getSortValue(b)))
    const { list, total } = paginate(products, input)
    return ok({ list: list.map(({ description: _, ...product }) => product), total })
  })

  api.get(FAVORITE.PAGE, ({ user, input }) => {
    const { list, total } = paginate(favorites.where('userId', user.id).reverse(), input)
    const toFavoriteProduct = ({ id, spuId }: FavoriteMark): FavoriteProduct => {
      const { name, price, picUrl, salesCount } = table.get(spuId)!
      return { id, spuId, spuName: name, price, picUrl, salesCount }
    }
    return ok({ list: list.map(toFavoriteProduct), total })
  })

  api.get(FAVORITE.CHECK, ({ user, input }) => ok(!!findFavorite(user.id, input)))

  api.post(FAVORITE.ADD, ({ user, input }) => {
    const product = table.get(input.text('spuId')) ?? refuse(NOT_POSSIBLE, '商品已下架')
    const favorite = findFavorite(user.id, input) ?? favorites.add({ userId: user.id, spuId: product.id })
    return ok(favorite.id)
  })

  api.delete(FAVORITE.DELETE, ({ user, input }) => {
    const favorite = findFavorite(user.id, input)
    if (favorite) favorites.remove(favorite.id)
    return ok(true)
  })
}
