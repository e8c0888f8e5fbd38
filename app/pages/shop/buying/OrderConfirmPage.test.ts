import { afterEach, expect, test, vi } from 'vitest'
import { buildBuyNowPath } from '../../../data/shop/checkout'
import { saveLoginData } from '../../../services/session'
import { stubBackend } from '../../../testing/backend'
import { mountPage, tapButton } from '../../../testing/mount'
import OrderConfirmPage from './OrderConfirmPage.vue'

afterEach(() => void vi.unstubAllGlobals())

test('uses the current price from the backend, and does not submit an order if the price can not be loaded', async () => {
  saveLoginData({ userId: 1, accessToken: 'a' })
  const product = { id: 512, skus: [{ id: 5121, price: 21900 }] }
  const replies: Record<string, unknown> = {
    'GET /app-api/product/spu/get-detail': { code: 0, data: product },
    'GET /app-api/member/address/list': {
      code: 0,
      data: [{ id: 1, name: '小林', mobile: '13800000001', areaName: '杭州市' }],
    },
  }
  const calls = stubBackend(replies)
  const item = { productId: '512', skuId: 5121, name: '水草补光灯', spec: '30cm ×1', quantity: 3, image: '/lamp.png' }
  const { host } = mountPage(OrderConfirmPage, buildBuyNowPath({ ...item, price: '¥199.00', totalPrice: '597.00' }))
  const waitForText = (text: string) => vi.waitFor(() => expect(host.textContent).toContain(text))
  await waitForText('￥657')

  replies['GET /app-api/product/spu/get-detail'] = { code: 1004, msg: '商城正在盘点' }
  await tapButton('提交订单')
  await vi.waitFor(() => expect(document.querySelector('.toast-area')?.textContent).toContain('商城正在盘点'), 4000)
  expect(calls.length).toBeGreaterThan(3)
})
