import { afterEach, expect, test, vi } from 'vitest'
import { cartCache } from '../../../data/shop/cart'
import { saveLoginData } from '../../../services/session'
import { storage } from '../../../shell/storage'
import { stubBackend } from '../../../testing/backend'
import { mountPage, tapButton } from '../../../testing/mount'
import CartPage from './CartPage.vue'

afterEach(() => void vi.unstubAllGlobals())

const row = (id: number, count: number, price: number, selected?: boolean) => ({
  id,
  count,
  selected,
  spu: { id, name: `商品${id}` },
  sku: { id, price, stock: 9 },
})

async function openCart(replies: Record<string, unknown>) {
  const validList = [row(1, 3, 990), row(2, 1, 250), row(3, 5, 100, false)]
  const calls = stubBackend({
    'GET /app-api/trade/cart/list': { code: 0, data: { validList, invalidList: [row(4, 1, 100)] } },
    ...replies,
  })
  const { host } = mountPage(CartPage)
  const waitForText = (text: string) => vi.waitFor(() => expect(host.textContent).toContain(text))
  await waitForText('商品4')
  const getSentChanges = () => calls.filter(({ method }) => method === 'PUT').map(({ body }) => body)
  return {
    host,
    waitForText,
    getSentChanges,
    validList,
    findButtons: (label: string) => host.querySelectorAll<HTMLElement>(`[aria-label="${label}"]`),
  }
}

test('shows the number of selected pieces, and stores the number of all pieces on the phone', async () => {
  const { waitForText } = await openCart({})
  await waitForText('¥32.20')
  await waitForText('已选4件商品')
  expect(storage.get('cartCount')).toBe(9)
})

test('shows several quick taps immediately, and sends them as one change after the running request', async () => {
  let answer = (_reply: unknown) => {}
  const { findButtons, getSentChanges, waitForText, validList } = await openCart({
    'PUT /app-api/trade/cart/update-count': () => new Promise((resolve) => (answer = resolve)),
  })
  const [more] = findButtons('增加')
  for (let tap = 0; tap < 4; tap++) more!.click()
  await waitForText('已选8件商品')
  more!.click()
  await waitForText('已选9件商品')
  validList[0]!.count = 7
  answer({ code: 0 })
  await vi.waitFor(() => expect(getSentChanges()).toHaveLength(2))
  expect(getSentChanges()).toEqual([
    { id: 1, count: 7 },
    { id: 1, count: 8 },
  ])
})

test('does not apply a change twice if its replies are lost and the user continues to tap', async () => {
  const replies: ((reply: unknown) => void)[] = []
  const { findButtons, getSentChanges, validList } = await openCart({
    'PUT /app-api/trade/cart/update-count': () => new Promise((resolve) => replies.push(resolve)),
  })
  for (let tap = 0; tap < 2; tap++) {
    findButtons('增加')[0]!.click()
    await vi.waitFor(() => expect(replies).toHaveLength(1))
  }
  validList[0]!.count = 4
  for (const [index, answer] of [new Error(), new Error(), { code: 0 }].entries()) {
    await vi.waitFor(() => expect(replies).toHaveLength(index + 1))
    replies[index]!(answer)
  }
  expect(getSentChanges().map((change) => (change as { count: number }).count)).toEqual([4, 4, 5])
})

test('shows the old quantity again if the backend refuses a change', async () => {
  let refuse = (_reply: unknown) => {}
  const { findButtons, waitForText } = await openCart({
    'PUT /app-api/trade/cart/update-count': () => new Promise((resolve) => (refuse = resolve)),
  })
  findButtons('增加')[0]!.click()
  await waitForText('已选5件商品')
  refuse({ code: 1004, msg: '库存不足，最多购买3件' })
  await waitForText('已选4件商品')
  expect(storage.get('cartCount')).toBe(9)
})

test('keeps products that another page has added, sends only the changed row, and does not continue to the order if that is refused', async () => {
  const createReply = (lamps: number) => ({ code: 0, data: { validList: [row(1, lamps, 990), row(2, 1, 250)] } })
  saveLoginData({ userId: 1, accessToken: 'a' })
  cartCache.setCachedData(createReply(1).data)
  let answer = (_reply: unknown) => {}
  const calls = stubBackend({
    'GET /app-api/trade/cart/list': () => new Promise((resolve) => (answer = resolve)),
    'PUT /app-api/trade/cart/update-count': { code: 1004, msg: '库存不足，最多购买1件' },
  })
  const { host } = mountPage(CartPage)
  const waitForText = (text: string) => vi.waitFor(() => expect(host.textContent).toContain(text))
  await waitForText('已选2件商品')
  host.querySelectorAll<HTMLElement>('[aria-label=增加]')[1]!.click()
  await waitForText('已选3件商品')
  await tapButton('结算')
  answer(createReply(4))
  await vi.waitFor(() => expect(document.body.textContent).toContain('最多购买1件'))
  expect(calls.flatMap(({ method, body }) => (method === 'PUT' ? [body] : []))).toEqual([{ id: 2, count: 2 }])
  answer(createReply(4))
  await waitForText('已选5件商品')
  // The toast is still visible. There is no order page in this test, so an attempt to open it would show another toast.
  expect(document.body.textContent).toContain('最多购买1件')
})

test('does not continue to the order if the cart has changed in the meantime', async () => {
  saveLoginData({ userId: 1, accessToken: 'a' })
  cartCache.setCachedData({ validList: [row(1, 1, 990)] })
  let answer = (_reply: unknown) => {}
  stubBackend({ 'GET /app-api/trade/cart/list': () => new Promise((resolve) => (answer = resolve)) })
  const { host } = mountPage(CartPage)
  await vi.waitFor(() => expect(host.textContent).toContain('已选1件商品'))
  await tapButton('结算')
  answer({ code: 0, data: { validList: [row(1, 1, 990, false)] } })
  await vi.waitFor(() => expect(document.body.textContent).toContain('购物车有变化，请确认后再结算'))
})

test('deletes a row only after its new quantity is saved, because the backend would refuse the change otherwise', async () => {
  let answer: ((reply: unknown) => void) | undefined
  const { findButtons, host } = await openCart({
    'PUT /app-api/trade/cart/update-count': () => new Promise((resolve) => (answer = resolve)),
    'DELETE /app-api/trade/cart/delete': () => ({ code: answer ? 1004 : 0 }),
  })
  findButtons('增加')[0]!.click()
  await vi.waitFor(() => expect(answer).toBeDefined())
  await tapButton('编辑')
  findButtons('删除商品1')[0]!.click()
  await vi.waitFor(() => expect(document.body.textContent).toContain('确定要删除'))
  await tapButton('删除')
  answer!({ code: 0 })
  answer = undefined
  await vi.waitFor(() => expect(host.textContent).not.toContain('商品1'))
})

test('reduces a quantity above the stock to the stock with one tap', async () => {
  const { findButtons, getSentChanges } = await openCart({
    'GET /app-api/trade/cart/list': { code: 0, data: { validList: [row(4, 400, 990)] } },
    'PUT /app-api/trade/cart/update-count': { code: 0 },
  })
  findButtons('减少')[0]!.click()
  await vi.waitFor(() => expect(getSentChanges()).toEqual([{ id: 4, count: 9 }]))
})
