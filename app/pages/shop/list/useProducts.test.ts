import { afterEach, expect, test, vi } from 'vitest'
import type { SpuRecord } from '../../../data/shop/product'
import { stubBackend, type RecordedRequest } from '../../../testing/backend'
import { BEST_SELLING, BRANDS, SORTS, rangesBetween, sortFromLink, useProducts } from './useProducts'

afterEach(() => void vi.unstubAllGlobals())

test.each([
  [9999, ['¥100以下']],
  [10000, ['¥100-300']],
  [30000, ['¥100-300', '¥300-500']],
  [50000, ['¥300-500']],
  [50001, ['¥500以上']],
])('%i fen lie in %o', (price, names) => {
  const [, ...ranges] = rangesBetween([100, 300, 500])
  expect(ranges.filter(({ from, to }) => price >= from && price <= to).map(({ name }) => name)).toEqual(names)
})

test('a link names a sort, its order counts for the price alone, and an unknown one sorts nothing', () => {
  const keyOf = (sort?: string, order?: string) => sortFromLink({ ...(sort && { sort }), ...(order && { order }) }).key
  expect([keyOf(), keyOf('sales', 'asc'), keyOf('price', 'asc'), keyOf('price'), keyOf('rating')]).toEqual([
    'default',
    'sales',
    'price_asc',
    'price_desc',
    'rating',
  ])
  expect(sortFromLink({ sort: 'magic' })).toMatchObject({ key: 'magic', order: {} })
})

test('sorts go to the backend, and of two answers the one to the newest choice stays', async () => {
  const product = (id: number, price: number, keywords: string[]): SpuRecord =>
    ({ id, name: `商品${id}`, price, keywords }) as SpuRecord
  const answers: ((reply: unknown) => void)[] = []
  const calls: RecordedRequest[] = stubBackend({
    'GET /app-api/product/spu/page': () => new Promise((resolve) => answers.push(resolve)),
  })
  const { list, products, choose, toggleSales } = useProducts(() => ({ categoryId: 3 }), {
    amounts: [50, 100],
    groups: [BRANDS, { name: '适用对象', chips: ['猫咪', '小型犬'] }],
  })
  void list.refresh()
  choose({ sort: SORTS[2]! })
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  const all = [
    product(1, 100, ['青沅', '猫咪']),
    product(2, 100, ['慢屋', '猫咪']),
    product(3, 9000, ['青沅', '小型犬']),
  ]
  answers[1]!({ code: 0, data: { list: all, total: 3 } })
  answers[0]!({ code: 0, data: { list: [product(9, 1, [])], total: 1 } })
  await vi.waitFor(() => expect(products.value).toHaveLength(3))
  expect(calls.map(({ query }) => query)).toEqual([
    { pageNo: '1', pageSize: '20', categoryId: '3' },
    { pageNo: '1', pageSize: '20', categoryId: '3', sortField: 'price', sortAsc: 'true' },
  ])

  choose({ chips: ['青沅', '猫咪', '小型犬'] })
  expect(products.value.map(({ id }) => id)).toEqual([1, 3])
  choose({ price: rangesBetween([50, 100])[1]! })
  expect(products.value.map(({ id }) => id)).toEqual([1])
  toggleSales()
  await vi.waitFor(() => expect(answers).toHaveLength(3))
  expect(calls[2]!.query).toMatchObject({ sortField: BEST_SELLING.order.sortField, sortAsc: 'false' })
})
