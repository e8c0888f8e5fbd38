import { afterEach, expect, test, vi } from 'vitest'
import { storage } from '../../../shell/storage'
import { stubBackend } from '../../../testing/backend'
import { mountPage, tapButton } from '../../../testing/mount'
import CashierPage from './CashierPage.vue'

afterEach(() => void vi.unstubAllGlobals())

const LIST = 'GET /app-api/pay/channel/list'
const SINGLE = 'GET /app-api/pay/channel/get'
const channel = (code: string, status = 1) => ({ id: code.length, code, status })

const openCashier = () =>
  mountPage(CashierPage, `/pages/test/test?orderInfo=${encodeURIComponent(JSON.stringify({ orderId: 'PET1' }))}`).host

test.each<[string, Record<string, unknown>, offeredNames: string[]]>([
  ['the enabled methods', { [LIST]: { code: 0, data: [channel('wx_app'), channel('bank_card', 0)] } }, ['微信支付']],
  ['a method that the app has no name for', { [LIST]: { code: 0, data: [channel('coins')] } }, ['coins']],
  [
    'built-in methods if all others are disabled',
    { [LIST]: { code: 0, data: [channel('wx_app', 0)] } },
    ['微信支付', '支付宝', '银行卡支付'],
  ],
  [
    'methods that it has requested one by one if the list can not be loaded',
    {
      [LIST]: { code: 1004, msg: 'no' },
      [SINGLE]: ({ query }: { query: { code: string } }) => ({
        code: 0,
        data: channel(query.code, Number(query.code === 'alipay_wap')),
      }),
    },
    ['支付宝'],
  ],
])('offers %s', async (_, replies, offeredNames) => {
  stubBackend(replies)
  const host = openCashier()
  const getNames = () => [...host.querySelectorAll('[role=radio] b')].map((name) => name.textContent)
  await vi.waitFor(() => expect(getNames()).toEqual(offeredNames))
})

test('refuses to pay after the time limit, which also runs while the app is closed', async () => {
  stubBackend({ [LIST]: { code: 0, data: [channel('wx_app')] } })
  storage.set('copy_pay_until', { orderId: 'PET1', until: Date.now() + 1500 })
  const host = openCashier()
  await vi.waitFor(() => expect(host.textContent).toMatch(/00:0[12]/))
  await vi.waitFor(() => expect(host.textContent).toContain('支付已超时'), 4000)
  await tapButton('确认支付')
  expect(document.body.textContent).not.toContain('正在支付')
})
