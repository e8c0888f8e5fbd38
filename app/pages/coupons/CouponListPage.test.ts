import { afterEach, expect, test, vi } from 'vitest'
import type { CouponRecord } from '../../data/shop/coupon'
import { storage } from '../../shell/storage'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import CouponListPage from './CouponListPage.vue'

afterEach(() => void vi.unstubAllGlobals())

const coupon = (id: number, usePrice: number): CouponRecord => ({
  id,
  name: `券${id}`,
  discountType: 1,
  discountPrice: 500,
  usePrice,
  status: 1,
  validStartTime: '2020-01-01 00:00:00',
  validEndTime: Date.now() + 86_400_000,
})

test.each<{ query: string; choice?: string; chosen: number | null }>([
  { query: 'orderAmount=99.5', choice: '券1', chosen: 1 },
  { query: 'orderAmount=99.5&selectedCouponId=1', chosen: 1 },
  { query: 'orderAmount=99.5&selectedCouponId=1', choice: '不使用优惠券', chosen: null },
  { query: 'orderAmount=99.5&selectedCouponId=2', chosen: null },
  { query: 'orderAmount=50', chosen: null },
])('for an order with $query, the choice $choice stores coupon $chosen', async ({ query, choice, chosen }) => {
  stubBackend({
    'GET /app-api/promotion/coupon/page': { code: 0, data: { list: [coupon(1, 9950), coupon(2, 10000)], total: 2 } },
  })
  const { host } = mountPage(CouponListPage, `/pages/test/test?mode=select&${query}`)
  await vi.waitFor(() => expect(host.textContent).toContain('券2'))
  expect(host.textContent).toContain(query === 'orderAmount=50' ? '还差¥49.5可用' : '还差¥0.5可用')
  const radio = [...host.querySelectorAll<HTMLElement>('[role=radio]')].find((radioButton) =>
    radioButton.textContent!.includes(choice!),
  )
  radio?.click()
  await tapButton('确定')
  const stored = storage.get<{ rawData: CouponRecord } | null>('selectedCoupon')
  expect(stored === null ? null : stored?.rawData.id).toBe(chosen)
})

test('keeps the coupon of an order if the user confirms before the list is loaded', async () => {
  storage.set('selectedCoupon', { id: 1 })
  stubBackend({ 'GET /app-api/promotion/coupon/page': () => new Promise(() => {}) })
  const { host } = mountPage(CouponListPage, '/pages/test/test?mode=select&orderAmount=99.5&selectedCouponId=1')
  await vi.waitFor(() => expect(host.textContent).toContain('确定'))
  await tapButton('确定')
  expect(storage.get('selectedCoupon')).toEqual({ id: 1 })
})
