import type { FavoriteProduct, SkuRecord, SpuRecord } from '../../app/data/shop/product'
import { FAVORITE, PRODUCT_SPU } from '../../app/services/endpoints/shop'
import { COLLECTOR, XIAOLIN } from '../users/accounts'
import { type Area, type Input, NOT_POSSIBLE, ok, open, pageOf, refuse, GONE } from '../core/area'
import { defineTable, type Store } from '../core/store'
import { categoryOf, type Offer, OFFERS, wordsOf } from './catalogue'
import { ratingOf } from './reviews'

const DAY = 86_400_000
const fen = (yuan: number) => Math.round(yuan * 100)
const picture = (name: string) => `/static/sample/${name}.jpg`

export interface Product extends SpuRecord {
  skus: SkuRecord[]
  keywords: string[]
  /** It was taken out of the shop, though it still lies in carts and among favourites. */
  isOffSale: boolean
}

/** Every combination of values, the last property changing fastest. */
const combinations = (choices: string[][]): number[][] =>
  choices.reduce<number[][]>((all, values) => all.flatMap((one) => values.map((_, value) => [...one, value])), [[]])

/** The variants of a product. The first has the price that stands in lists; the points mall sells it, too. */
function skusOf({ id, picture: file, price, choices = {}, prices, without, empty, isSoldOut }: Offer): SkuRecord[] {
  const properties = Object.entries(choices)
  return combinations(properties.map(([, values]) => values)).flatMap((combination, index) => {
    const names = combination.map((value, property) => properties[property]![1][value]!)
    if (without?.includes(names.join(' '))) return []
    const isEmpty = isSoldOut || empty?.includes(names.join(' '))
    return {
      id: id * 10 + 1 + index,
      price: fen(prices?.[combination[0]!] ?? price),
      stock: isEmpty ? 0 : 24 + ((id * 37 + (index + 1) * 53) % 180),
      picUrl: picture(`product/${file}`),
      properties: combination.map((value, property) => {
        const propertyId = id * 10 + 1 + property
        const valueId = propertyId * 10 + 1 + value
        return { propertyId, propertyName: properties[property]![0], valueId, valueName: names[property]! }
      }),
    }
  })
}

/**
 * What the shop sells. Nothing in the app changes it, so it isn't saved: what is on offer is always what the catalogue
 * says now.
 */
export const GOODS = defineTable<Product>(
  'goods',
  () =>
    OFFERS.map((offer, index) => {
      const skus = skusOf(offer)
      const file = `product/${offer.picture}`
      return {
        id: offer.id,
        name: offer.name,
        introduction: offer.line,
        description: [
          `<p>${offer.text}</p>`,
          ...(offer.details ?? []).map((name) => `<img src="${picture(name)}">`),
        ].join(''),
        price: fen(offer.price),
        marketPrice: fen(offer.before ?? 0),
        picUrl: picture(file),
        sliderPicUrls: [file, ...(offer.gallery ?? [])].map(picture),
        stock: skus.reduce((sum, { stock = 0 }) => sum + stock, 0),
        salesCount: offer.sold,
        categoryId: categoryOf(offer),
        keywords: wordsOf(offer),
        createTime: Date.now() - (OFFERS.length - index) * 6 * DAY,
        skus,
        isOffSale: !!offer.isOffSale,
      }
    }),
  { saved: false },
)

/** A variant that can be bought now, or not any more, with its product. */
export function findSku(store: Store, skuId: number) {
  const spu = store.open(GOODS).get(Math.floor(skuId / 10))
  const sku = spu?.skus.find(({ id }) => id === skuId)
  return spu && sku && { spu, sku }
}

interface Mark {
  id: number
  userId: number
  spuId: number
}

/** Which products users want to find again, oldest first. */
const MARKS = defineTable<Mark>('favorite-products', () => {
  const of = (userId: number, spuIds: number[]) => spuIds.map((spuId) => ({ userId, spuId }))
  const early = Array.from({ length: 16 }, (_, index) => 501 + index)
  return [...of(XIAOLIN, [503, 512, 507, 515, 511]), ...of(COLLECTOR, early)].map((mark, index) => ({
    ...mark,
    id: index + 1,
  }))
})

/** What a list can be sorted by. Without a wish, what many buy and like comes first. */
const ORDERS = new Map<string, (product: SpuRecord) => number>([
  ['', ({ salesCount, rating = 0 }) => 0.6 * salesCount + 400 * rating],
  ['price', ({ price }) => price],
  ['rating', ({ rating = 0 }) => rating],
  ['salesCount', ({ salesCount }) => salesCount],
  ['createTime', ({ createTime }) => Number(createTime)],
])

/** Each word of a search must stand somewhere in what is known of a product. */
function isFound({ name, introduction = '', keywords }: Product, input: Input) {
  const known = [name, introduction, ...keywords].join('\n').toLowerCase()
  return input
    .text('keyword')
    .toLowerCase()
    .split(/\s+/)
    .every((word) => known.includes(word))
}

/** The products of the shop and who likes them. */
export const goods: Area = ({ api, store }) => {
  const all = store.open(GOODS)
  const marks = store.open(MARKS)

  const recordOf = ({ isOffSale: _, ...product }: Product): SpuRecord => ({
    ...product,
    rating: ratingOf(store, product.id),
  })
  const markOf = (userId: number, input: Input) =>
    marks.where('userId', userId).find(({ spuId }) => String(spuId) === input.text('spuId'))

  api.get(PRODUCT_SPU.GET_DETAIL, open, ({ input }) => {
    const product = all.get(input.text('id'))
    return ok(product && !product.isOffSale ? recordOf(product) : refuse(GONE, '商品已下架'))
  })

  api.get(PRODUCT_SPU.PAGE, open, ({ input }) => {
    const found = all
      .filter(
        (product) => !product.isOffSale && input.takes('categoryId', product.categoryId) && isFound(product, input),
      )
      .map(recordOf)
    const valueOf = ORDERS.get(input.text('sortField')) ?? refuse(400, '参数 sortField 不正确')
    const direction = input.text('sortAsc') === 'true' ? 1 : -1
    found.sort((a, b) => direction * (valueOf(a) - valueOf(b)))
    const { list, total } = pageOf(found, input)
    return ok({ list: list.map(({ description: _, ...product }) => product), total })
  })

  api.get(FAVORITE.PAGE, ({ user, input }) => {
    const { list, total } = pageOf(marks.where('userId', user.id).reverse(), input)
    const favoriteOf = ({ id, spuId }: Mark): FavoriteProduct => {
      const { name, price, picUrl, salesCount } = all.get(spuId)!
      return { id, spuId, spuName: name, price, picUrl, salesCount }
    }
    return ok({ list: list.map(favoriteOf), total })
  })

  api.get(FAVORITE.CHECK, ({ user, input }) => ok(!!markOf(user.id, input)))

  api.post(FAVORITE.ADD, ({ user, input }) => {
    const product = all.get(input.text('spuId')) ?? refuse(NOT_POSSIBLE, '商品已下架')
    const mark = markOf(user.id, input) ?? marks.add({ userId: user.id, spuId: product.id })
    return ok(mark.id)
  })

  api.delete(FAVORITE.DELETE, ({ user, input }) => {
    const mark = markOf(user.id, input)
    if (mark) marks.remove(mark.id)
    return ok(true)
  })
}
