import type { CartRecord } from '../../app/data/shop/cart'
import { CART } from '../../app/services/endpoints/shop'
import { COLLECTOR, XIAOLIN } from '../users/accounts'
import { type Area, type Input, NOT_POSSIBLE, ok, refuse } from '../core/area'
import { defineTable } from '../core/store'
import { findSku } from './goods'

interface Row {
  id: number
  userId: number
  skuId: number
  count: number
  selected: boolean
}

/** What users have put into their carts, oldest first. */
const ROWS = defineTable<Row>('cart', () => {
  const row = (id: number, userId: number, skuId: number, count: number, selected = true): Row => ({
    id,
    userId,
    skuId,
    count,
    selected,
  })
  // One that is no longer sold, one of which more is wanted than there is, and one of nearly everything.
  return [
    row(1, XIAOLIN, 5531, 1),
    row(2, XIAOLIN, 5031, 1, false),
    row(3, XIAOLIN, 5011, 2),
    row(4, XIAOLIN, 5171, 1),
    row(5, COLLECTOR, 5161, 400),
    ...Array.from({ length: 34 }, (_, index) => row(6 + index, COLLECTOR, (517 + index) * 10 + 1, 1 + (index % 4))),
  ]
})

export const cart: Area = ({ api, store }) => {
  const all = store.open(ROWS)

  function recordOf({ id, count, selected, skuId }: Row): CartRecord & { isValid: boolean } {
    const found = findSku(store, skuId)
    if (!found) return { id, count, selected, isValid: false }
    const { spu, sku } = found
    const { name, picUrl, isOffSale } = spu
    return { id, count, selected, spu: { id: spu.id, name, picUrl }, sku, isValid: !isOffSale && !!sku.stock }
  }
  function mine(userId: number, { all: { ids = [] } }: Input) {
    const wanted = new Set([ids].flat().map(String))
    return all.where('userId', userId).filter(({ id }) => wanted.has(String(id)))
  }

  /** How many pieces of a variant may lie in a cart. */
  function checkCount(skuId: number, count: number) {
    const { spu, sku } = findSku(store, skuId) ?? refuse(NOT_POSSIBLE, '商品已下架')
    if (spu.isOffSale) refuse(NOT_POSSIBLE, '商品已下架')
    if (!Number.isInteger(count) || count < 1) refuse(400, '参数 count 不正确')
    if (count > sku.stock!) refuse(NOT_POSSIBLE, sku.stock ? `库存不足，最多购买${sku.stock}件` : '已售罄')
  }

  api.get(CART.LIST, ({ user }) => {
    const records = all.where('userId', user.id).reverse().map(recordOf)
    const listOf = (wanted: boolean) =>
      records.filter(({ isValid }) => isValid === wanted).map(({ isValid: _, ...record }) => record)
    return ok({ validList: listOf(true), invalidList: listOf(false) })
  })

  api.post(CART.ADD, ({ user, input }) => {
    const skuId = input.number('skuId') ?? refuse(400, '参数 skuId 不正确')
    const count = input.number('count') ?? 1
    const row = all.where('userId', user.id).find((one) => one.skuId === skuId)
    checkCount(skuId, count)
    checkCount(skuId, count + (row?.count ?? 0))
    if (row) all.update(row.id, { count: row.count + count, selected: true })
    return ok((row ?? all.add({ userId: user.id, skuId, count, selected: true })).id)
  })

  api.put(CART.UPDATE, ({ user, input }) => {
    const row = all.where('userId', user.id).find(({ id }) => String(id) === input.text('id'))
    const count = input.number('count') ?? 0
    if (!row) return refuse(NOT_POSSIBLE, '商品已不在购物车里')
    // Fewer is always possible, also when there is less than lies in the cart.
    if (count > row.count || count < 1) checkCount(row.skuId, count)
    all.update(row.id, { count })
    return ok(true)
  })

  api.put(CART.UPDATE_SELECTED, ({ user, input }) => {
    for (const { id } of mine(user.id, input)) all.update(id, { selected: input.text('selected') !== 'false' })
    return ok(true)
  })

  api.delete(CART.DELETE, ({ user, input }) => {
    for (const { id } of mine(user.id, input)) all.remove(id)
    return ok(true)
  })
}
