import type { CartRecord } from '../../app/data/shop/cart'
import { CART } from '../../app/services/endpoints/shop'
import { COLLECTOR, XIAOLIN } from '../users/accounts'
import { type RouteModule, type Input, NOT_POSSIBLE, ok, refuse } from '../core/routes'
import { defineTable } from '../core/store'
import { findSku } from './goods'

interface CartItem {
  id: number
  userId: number
  skuId: number
  count: number
  selected: boolean
}

/** Items in the carts of all users, oldest first. */
const CART_ITEMS = defineTable<CartItem>('cart', () => {
  const createItem = (id: number, userId: number, skuId: number, count: number, selected = true): CartItem => ({
    id,
    userId,
    skuId,
    count,
    selected,
  })
  // The samples contain an item that is no longer sold, a count that is larger than the stock, and a cart with almost
  // every product.
  return [
    createItem(1, XIAOLIN, 5531, 1),
    createItem(2, XIAOLIN, 5031, 1, false),
    createItem(3, XIAOLIN, 5011, 2),
    createItem(4, XIAOLIN, 5171, 1),
    createItem(5, COLLECTOR, 5161, 400),
    ...Array.from({ length: 34 }, (_, index) =>
      createItem(6 + index, COLLECTOR, (517 + index) * 10 + 1, 1 + (index % 4)),
    ),
  ]
})

export const cart: RouteModule = ({ api, store }) => {
  const table = store.open(CART_ITEMS)

  function toCartRecord({ id, count, selected, skuId }: CartItem): CartRecord & { isValid: boolean } {
    const product = findSku(store, skuId)
    if (!product) return { id, count, selected, isValid: false }
    const { spu, sku } = product
    const { name, picUrl, isOffSale } = spu
    return { id, count, selected, spu: { id: spu.id, name, picUrl }, sku, isValid: !isOffSale && !!sku.stock }
  }
  function getRequestedItems(userId: number, { fields: { ids = [] } }: Input) {
    const wantedIds = new Set([ids].flat().map(String))
    return table.where('userId', userId).filter(({ id }) => wantedIds.has(String(id)))
  }

  /** Refuses a count that is invalid or larger than the stock. */
  function checkItemCount(skuId: number, count: number) {
    const { spu, sku } = findSku(store, skuId) ?? refuse(NOT_POSSIBLE, '商品已下架')
    if (spu.isOffSale) refuse(NOT_POSSIBLE, '商品已下架')
    if (!Number.isInteger(count) || count < 1) refuse(400, '参数 count 不正确')
    if (count > sku.stock!) refuse(NOT_POSSIBLE, sku.stock ? `库存不足，最多购买${sku.stock}件` : '已售罄')
  }

  api.get(CART.LIST, ({ user }) => {
    const records = table.where('userId', user.id).reverse().map(toCartRecord)
    const getCartRecords = (areValid: boolean) =>
      records.filter(({ isValid }) => isValid === areValid).map(({ isValid: _, ...record }) => record)
    return ok({ validList: getCartRecords(true), invalidList: getCartRecords(false) })
  })

  api.post(CART.ADD, ({ user, input }) => {
    const skuId = input.number('skuId') ?? refuse(400, '参数 skuId 不正确')
    const count = input.number('count') ?? 1
    const item = table.where('userId', user.id).find((item) => item.skuId === skuId)
    checkItemCount(skuId, count)
    checkItemCount(skuId, count + (item?.count ?? 0))
    if (item) table.update(item.id, { count: item.count + count, selected: true })
    return ok((item ?? table.add({ userId: user.id, skuId, count, selected: true })).id)
  })

  api.put(CART.UPDATE, ({ user, input }) => {
    const item = table.where('userId', user.id).find(({ id }) => String(id) === input.text('id'))
    const count = input.number('count') ?? 0
    if (!item) return refuse(NOT_POSSIBLE, '商品已不在购物车里')
    // A smaller count is always allowed, even if it is still larger than the stock.
    if (count > item.count || count < 1 || !Number.isInteger(count)) checkItemCount(item.skuId, count)
    table.update(item.id, { count })
    return ok(true)
  })

  api.put(CART.UPDATE_SELECTED, ({ user, input }) => {
    for (const { id } of getRequestedItems(user.id, input))
      table.update(id, { selected: input.text('selected') !== 'false' })
    return ok(true)
  })

  api.delete(CART.DELETE, ({ user, input }) => {
    for (const { id } of getRequestedItems(user.id, input)) table.remove(id)
    return ok(true)
  })
}
