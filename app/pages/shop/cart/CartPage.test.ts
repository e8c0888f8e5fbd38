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

async function openCart(answers: Record<string, unknown>) {
  const validList = [row(1, 3, 990), row(2, 1, 250), row(3, 5, 100, false)]
  const calls = stubBackend({
    'GET /app-api/trade/cart/list': { code: 0, data: { validList, invalidList: [row(4, 1, 100)] } },
    ...answers,
  })
  const { host } = mountPage(CartPage)
  const reads = (text: string) => vi.waitFor(() => expect(host.textContent).toContain(text))
  await reads('商品4')
  const sent = () => calls.filter(({ method }) => method === 'PUT').map(({ body }) => body)
  return {
    host,
    reads,
    sent,
    validList,
    button: (label: string) => host.querySelectorAll<HTMLElement>(`[aria-label="${label}"]`),
  }
}

test('the bar counts the pieces of ticked rows, and the phone those of all', async () => {
  const { reads } = await openCart({})
  await reads('¥32.20')
  await reads('已选4件商品')
  expect(storage.get('cartCount')).toBe(9)
})

test('quick steps show at once and reach the backend as one, after the one that is under way', async () => {
  let answer = (_reply: unknown) => {}
  const { button, sent, reads, validList } = await openCart({
    'PUT /app-api/trade/cart/update-count': () => new Promise((resolve) => (answer = resolve)),
  })
  const [more] = button('增加')
  for (let tap = 0; tap < 4; tap++) more!.click()
  await reads('已选8件商品')
  more!.click()
  await reads('已选9件商品')
  validList[0]!.count = 7
  answer({ code: 0 })
  await vi.waitFor(() => expect(sent()).toHaveLength(2))
  expect(sent()).toEqual([
    { id: 1, count: 7 },
    { id: 1, count: 8 },
  ])
})

test('a step whose answers were lost is not put in twice, though the user taps on', async () => {
  const answers: ((reply: unknown) => void)[] = []
  const { button, sent, validList } = await openCart({
    'PUT /app-api/trade/cart/update-count': () => new Promise((resolve) => answers.push(resolve)),
  })
  for (let tap = 0; tap < 2; tap++) {
    button('增加')[0]!.click()
    await vi.waitFor(() => expect(answers).toHaveLength(1))
  }
  validList[0]!.count = 4
  for (const [place, answer] of [new Error(), new Error(), { code: 0 }].entries()) {
    await vi.waitFor(() => expect(answers).toHaveLength(place + 1))
    answers[place]!(answer)
  }
  expect(sent().map((change) => (change as { count: number }).count)).toEqual([4, 4, 5])
})

test('what the backend refuses goes back to what it was', async () => {
  let refuse = (_reply: unknown) => {}
  const { button, reads } = await openCart({
    'PUT /app-api/trade/cart/update-count': () => new Promise((resolve) => (refuse = resolve)),
  })
  button('增加')[0]!.click()
  await reads('已选5件商品')
  refuse({ code: 1004, msg: '库存不足，最多购买3件' })
  await reads('已选4件商品')
  expect(storage.get('cartCount')).toBe(9)
})

test('a late list keeps what another page has put in; only the touched row is sent, and 结算 stays when that is refused', async () => {
  const told = (lamps: number) => ({ code: 0, data: { validList: [row(1, lamps, 990), row(2, 1, 250)] } })
  saveLoginData({ userId: 1, accessToken: 'a' })
  cartCache.set(told(1).data)
  let answer = (_reply: unknown) => {}
  const calls = stubBackend({
    'GET /app-api/trade/cart/list': () => new Promise((resolve) => (answer = resolve)),
    'PUT /app-api/trade/cart/update-count': { code: 1004, msg: '库存不足，最多购买1件' },
  })
  const { host } = mountPage(CartPage)
  const reads = (text: string) => vi.waitFor(() => expect(host.textContent).toContain(text))
  await reads('已选2件商品')
  host.querySelectorAll<HTMLElement>('[aria-label=增加]')[1]!.click()
  await reads('已选3件商品')
  await tapButton('结算')
  answer(told(4))
  await vi.waitFor(() => expect(document.body.textContent).toContain('最多购买1件'))
  expect(calls.flatMap(({ method, body }) => (method === 'PUT' ? [body] : []))).toEqual([{ id: 2, count: 2 }])
  answer(told(4))
  await reads('已选5件商品')
  // There is no order page here, so a try to open it would say so.
  expect(document.body.textContent).toContain('最多购买1件')
})

test('结算 goes on only with what the user has seen', async () => {
  saveLoginData({ userId: 1, accessToken: 'a' })
  cartCache.set({ validList: [row(1, 1, 990)] })
  let answer = (_reply: unknown) => {}
  stubBackend({ 'GET /app-api/trade/cart/list': () => new Promise((resolve) => (answer = resolve)) })
  const { host } = mountPage(CartPage)
  await vi.waitFor(() => expect(host.textContent).toContain('已选1件商品'))
  await tapButton('结算')
  answer({ code: 0, data: { validList: [row(1, 1, 990, false)] } })
  await vi.waitFor(() => expect(document.body.textContent).toContain('购物车有变化，请确认后再结算'))
})

test('a row is deleted after the step that is on its way, which would be refused otherwise', async () => {
  let answer: ((reply: unknown) => void) | undefined
  const { button, host } = await openCart({
    'PUT /app-api/trade/cart/update-count': () => new Promise((resolve) => (answer = resolve)),
    'DELETE /app-api/trade/cart/delete': () => ({ code: answer ? 1004 : 0 }),
  })
  button('增加')[0]!.click()
  await vi.waitFor(() => expect(answer).toBeDefined())
  await tapButton('编辑')
  button('删除商品1')[0]!.click()
  await vi.waitFor(() => expect(document.body.textContent).toContain('确定要删除'))
  await tapButton('删除')
  answer!({ code: 0 })
  answer = undefined
  await vi.waitFor(() => expect(host.textContent).not.toContain('商品1'))
})

test('of more than there is, one tap leaves what there is', async () => {
  const { button, sent } = await openCart({
    'GET /app-api/trade/cart/list': { code: 0, data: { validList: [row(4, 400, 990)] } },
    'PUT /app-api/trade/cart/update-count': { code: 0 },
  })
  button('减少')[0]!.click()
  await vi.waitFor(() => expect(sent()).toEqual([{ id: 4, count: 9 }]))
})
