import { afterEach, expect, test, vi } from 'vitest'
import type { SpuRecord } from '../../../data/shop/product'
import { stubBackend, type RecordedRequest } from '../../../testing/backend'
import { BEST_SELLING, BRANDS, SORTS, createPriceRanges, getSortFromQuery, useProducts } from './useProducts'

afterEach(() => void vi.unstubAllGlobals())

test.each([
  [9999, ['¥100以下']],
  [10000, ['¥100-300']],
  [30000, ['¥100-300', '¥300-500']],
  [50000, ['¥300-500']],
  [50001, ['¥500以上']],
])('%i fen are in the price ranges %o', (price, names) => {
  const [, ...ranges] = createPriceRanges([100, 300, 500])
  expect(ranges.filter(({ from, to }) => price >= from && price <= to).map(({ name }) => name)).toEqual(names)
})

test('reads the sorting from a query, where the order only matters for prices and an unknown name sorts nothing', () => {
  const getSortKey = (sort?: string, order?: string) =>
    getSortFromQuery({ ...(sort && { sort }), ...(order && { order }) }).key
  expect([
    getSortKey(),
    getSortKey('sales', 'asc'),
    getSortKey('price', 'asc'),
    getSortKey('price'),
    getSortKey('rating'),
  ]).toEqual(['default', 'sales', 'price_asc', 'price_desc', 'rating'])
  expect(getSortFromQuery({ sort: 'magic' })).toMatchObject({ key: 'magic', order: {} })
})

test('sends the sorting to the backend, shows the reply to the latest request, and filters it by price and chips', async () => {
  const product = (id: number, price: number, keywords: string[]): SpuRecord =>
    ({ id, name: `商品${id}`, price, keywords }) as SpuRecord
  const replies: ((reply: unknown) => void)[] = []
  const calls: RecordedRequest[] = stubBackend({
    'GET /app-api/product/spu/page': () => new Promise((resolve) => replies.push(resolve)),
  })
  const { list, visibleProducts, changeFilters, toggleSalesSort } = useProducts(() => ({ categoryId: 3 }), {
    priceLimits: [50, 100],
    chipGroups: [BRANDS, { name: '适用对象', chips: ['猫咪', '小型犬'] }],
  })
  void list.refresh()
  changeFilters({ sort: SORTS[2]! })
  await vi.waitFor(() => expect(replies).toHaveLength(2))
  const all = [
    product(1, 100, ['青沅', '猫咪']),
    product(2, 100, ['慢屋', '猫咪']),
    product(3, 9000, ['青沅', '小型犬']),
  ]
  replies[1]!({ code: 0, data: { list: all, total: 3 } })
  replies[0]!({ code: 0, data: { list: [product(9, 1, [])], total: 1 } })
  await vi.waitFor(() => expect(visibleProducts.value).toHaveLength(3))
  expect(calls.map(({ query }) => query)).toEqual([
    { pageNo: '1', pageSize: '20', categoryId: '3' },
    { pageNo: '1', pageSize: '20', categoryId: '3', sortField: 'price', sortAsc: 'true' },
  ])

  changeFilters({ chips: ['青沅', '猫咪', '小型犬'] })
  expect(visibleProducts.value.map(({ id }) => id)).toEqual([1, 3])
  changeFilters({ price: createPriceRanges([50, 100])[1]! })
  expect(visibleProducts.value.map(({ id }) => id)).toEqual([1])
  toggleSalesSort()
  await vi.waitFor(() => expect(replies).toHaveLength(3))
  expect(calls[2]!.query).toMatchObject({ sortField: BEST_SELLING.order.sortField, sortAsc: 'false' })
})
