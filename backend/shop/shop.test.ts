import { afterAll, beforeAll, expect, test } from 'vitest'
import { ADDRESS, CART, COUPON, COUPON_TEMPLATE, PRODUCT_SPU, TRADE_ORDER } from '../../app/services/endpoints/shop'
import { startBackend } from '../testing'

let backend: Awaited<ReturnType<typeof startBackend>>
let token: string
let guest: string

beforeAll(async () => {
  backend = await startBackend()
  ;({ owner: token, guest } = await backend.signInSampleUsers())
})
afterAll(() => backend.stop())

const get = (path: string, as = token) => backend.call(path, { token: as })
const send = (method: string, path: string, body: unknown, as = token) =>
  backend.call(path, { method, body, token: as })

test.each([
  ['', 52, undefined],
  ['categoryId=1', undefined, undefined],
  ['sortField=price&sortAsc=true', 52, 'price'],
  ['sortField=salesCount&sortAsc=false', 52, '-salesCount'],
  ['sortField=rating&sortAsc=false', 52, '-rating'],
])('filters and sorts products for the query "%s"', async (query, total, order) => {
  const { data } = await backend.call(`${PRODUCT_SPU.PAGE}?pageNo=1&pageSize=100&${query}`)
  if (total) expect(data.total).toBe(total)
  if (query.startsWith('category'))
    expect(new Set(data.list.map(({ categoryId }: { categoryId: number }) => categoryId))).toEqual(new Set([1]))
  if (!order) return
  const values: number[] = data.list.map((product: Record<string, number>) => product[order.replace('-', '')]!)
  expect(values).toEqual([...values].sort((a, b) => (order.startsWith('-') ? b - a : a - b)))
})

test('finds products for every suggested keyword', async () => {
  for (const word of ['宠物食品', '智能喂食器', '猫粮', '狗粮', '宠物玩具', '智能项圈', '绿植', '花盆']) {
    const { data } = await backend.call(`${PRODUCT_SPU.PAGE}?keyword=${encodeURIComponent(word)}`)
    expect(data.total, word).toBeGreaterThan(0)
  }
})

test('adds to an existing cart item, refuses more than the stock, and lists unavailable products separately', async () => {
  const getCounts = async () => {
    const { data } = await get(CART.LIST)
    return [data.validList, data.invalidList].map((list: { sku: { id: number }; count: number }[]) =>
      list.map(({ sku, count }) => [sku.id, count]),
    )
  }
  await send('POST', CART.ADD, { skuId: 5171, count: 2 })
  expect(await getCounts()).toEqual([
    [
      [5171, 3],
      [5011, 2],
      [5031, 1],
    ],
    [[5531, 1]],
  ])
  expect(await send('POST', CART.ADD, { skuId: 5171, count: 500 })).toMatchObject({ msg: '库存不足，最多购买126件' })
  expect(await send('POST', CART.ADD, { skuId: 5491, count: 1 })).toMatchObject({ msg: '已售罄' })
  expect(await send('PUT', CART.UPDATE, { id: 3, count: 1.5 })).toMatchObject({ msg: '参数 count 不正确' })
  await send('DELETE', CART.DELETE, { ids: [1, 2, 3, 4] }, guest)
  expect((await getCounts())[0]).toHaveLength(3)
})

test('gives each user a coupon only once', async () => {
  const { data } = await backend.call(COUPON_TEMPLATE.PAGE)
  const claimCoupon = (id: number) => send('POST', `${COUPON.TAKE}?templateId=${id}`, { templateId: id })
  const [claimedCoupon, unclaimedCoupon] = data.list
  expect(await claimCoupon(claimedCoupon.id)).toMatchObject({ msg: '已经领取过了' })
  const { data: id } = await claimCoupon(unclaimedCoupon.id)
  expect(await claimCoupon(unclaimedCoupon.id)).toMatchObject({ msg: '已经领取过了' })
  expect((await get(`${COUPON.GET}?id=${id}`)).data).toMatchObject({ templateId: unclaimedCoupon.id, status: 1 })
})

test('keeps only one default address', async () => {
  const address = {
    name: '周周',
    mobile: '13800000003',
    areaId: '110105000000',
    detailAddress: '1号',
    defaultStatus: true,
  }
  const { data: id } = await send('POST', ADDRESS.CREATE, address)
  const getDefaultIds = async () =>
    (await get(ADDRESS.LIST)).data
      .filter((entry: typeof address) => entry.defaultStatus)
      .map((entry: { id: number }) => entry.id)
  expect(await getDefaultIds()).toEqual([id])
  await send('PUT', ADDRESS.UPDATE, { ...address, id: 1 })
  expect(await getDefaultIds()).toEqual([1])
  expect(await send('PUT', ADDRESS.UPDATE, { ...address, id: 1 }, guest)).toMatchObject({ code: 404 })
})

test('returns correct sums for every order, and only to its buyer', async () => {
  const { data } = await get(`${TRADE_ORDER.PAGE}?pageNo=1&pageSize=50`)
  expect(data.total).toBe(9)
  for (const { id } of data.list) {
    const { data: order } = await get(`${TRADE_ORDER.GET_DETAIL}?id=${id}&sync=false`)
    const itemsPrice = order.items.reduce(
      (sum: number, item: { payPrice: number; count: number }) => sum + item.payPrice * item.count,
      0,
    )
    const { totalPrice, discountPrice, couponPrice, pointPrice, vipPrice, deliveryPrice, payPrice } = order
    expect(payPrice).toBe(totalPrice - discountPrice - couponPrice - pointPrice - vipPrice + deliveryPrice)
    expect(itemsPrice + deliveryPrice).toBe(payPrice)
    expect((await get(`${TRADE_ORDER.GET_DETAIL}?id=${id}`, guest)).code).toBe(404)
  }
})
