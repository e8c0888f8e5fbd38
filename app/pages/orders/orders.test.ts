import { afterEach, expect, test, vi } from 'vitest'
import { stubBackend } from '../../testing/backend'
import { mountPage } from '../../testing/mount'
import { toOrderListItem } from './order-card'
import { formatBill } from './order-detail'
import { getOrderActions } from './order-view'
import OrderCenterPage from './OrderCenterPage.vue'

afterEach(() => void vi.unstubAllGlobals())

const withItems = (...afterSaleStatus: (number | null)[]) => ({
  items: afterSaleStatus.map((status, id) => ({ id, afterSaleStatus: status })),
})
test.each([
  [{ status: 0 }, 'unpaid', '取消订单 立即支付'],
  [{ status: 10, ...withItems(null, 0) }, 'unshipped', '联系商家 申请退款'],
  [{ status: 10, ...withItems(null, 1) }, 'aftersale', '查看进度'],
  [{ status: 30, commentStatus: false }, 'unevaluated', '申请售后 评价'],
  [{ status: 30, commentStatus: true }, 'completed', '再次购买 申请售后'],
  [{ status: 50 }, 'unknown', ''],
])('for the order %o, returns the status %s and the buttons "%s"', (record, status, buttons) => {
  const order = toOrderListItem({ id: 1, ...record })
  const buttonLabels = getOrderActions(order.status).map(({ label }) => label)
  expect([order.status, buttonLabels.join(' ')]).toEqual([status, buttons])
})

test('lists prices, fees and discounts that add up to the paid amount', () => {
  const reductions = { discountPrice: 2000, couponPrice: 3000, pointPrice: 500, vipPrice: 299 }
  const bill = formatBill({ id: 1, status: 30, totalPrice: 29900, ...reductions, deliveryPrice: 800, payPrice: 24901 })
  const sum = bill
    .filter(({ look }) => !look || look === 'off')
    .reduce((total, { value }) => total + Number(value.replace('¥', '')), 0)
  expect(sum).toBeCloseTo(249.01)
  expect(bill.at(-1)!.value).toBe('¥249.01')
  expect(bill.filter(({ look }) => look === 'part').map(({ value }) => value)).toEqual(['-¥30.00', '-¥5.00', '-¥2.99'])
})

test('finds an order with an after-sales case behind many newer orders', async () => {
  const orders = Array.from({ length: 35 }, (_, index) => ({
    id: 35 - index,
    no: `N${35 - index}`,
    status: 30,
    ...withItems(index === 32 ? 10 : null),
  }))
  const calls = stubBackend({
    'GET /app-api/trade/order/page': ({ query: { pageNo, pageSize } }: { query: Record<string, string> }) => {
      const from = (Number(pageNo) - 1) * Number(pageSize)
      return { code: 0, data: { list: orders.slice(from, from + Number(pageSize)), total: orders.length } }
    },
  })
  const { host } = mountPage(OrderCenterPage, '/pages/test/test?type=aftersale')
  await vi.waitFor(() => expect(host.textContent).toContain('订单号: N3'))
  expect(host.querySelectorAll('article')).toHaveLength(1)
  expect(calls.map(({ query }) => query.pageNo)).toEqual(['1', '2', '3', '4'])
})
