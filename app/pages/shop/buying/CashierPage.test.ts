import { afterEach, expect, test, vi } from 'vitest'
import { storage } from '../../../shell/storage'
import { stubBackend } from '../../../testing/backend'
import { mountPage, tapButton } from '../../../testing/mount'
import CashierPage from './CashierPage.vue'

afterEach(() => void vi.unstubAllGlobals())

const LIST = 'GET /app-api/pay/channel/list'
const ONE = 'GET /app-api/pay/channel/get'
const channel = (code: string, status = 1) => ({ id: code.length, code, status })

const open = () =>
  mountPage(CashierPage, `/pages/test/test?orderInfo=${encodeURIComponent(JSON.stringify({ orderId: 'PET1' }))}`).host

test.each<[string, Record<string, unknown>, offered: string[]]>([
  ['the enabled ones', { [LIST]: { code: 0, data: [channel('wx_app'), channel('bank_card', 0)] } }, ['微信支付']],
  ['one without a name', { [LIST]: { code: 0, data: [channel('coins')] } }, ['coins']],
  [
    'its own where all are disabled',
    { [LIST]: { code: 0, data: [channel('wx_app', 0)] } },
    ['微信支付', '支付宝', '银行卡支付'],
  ],
  [
    'those that answer singly when the list cannot be had',
    {
      [LIST]: { code: 1004, msg: 'no' },
      [ONE]: ({ query }: { query: { code: string } }) => ({
        code: 0,
        data: channel(query.code, Number(query.code === 'alipay_wap')),
      }),
    },
    ['支付宝'],
  ],
])('the cashier offers %s', async (_, answers, offered) => {
  stubBackend(answers)
  const host = open()
  const names = () => [...host.querySelectorAll('[role=radio] b')].map((name) => name.textContent)
  await vi.waitFor(() => expect(names()).toEqual(offered))
})

test('an order whose time is over, also while the app was closed, is not paid', async () => {
  stubBackend({ [LIST]: { code: 0, data: [channel('wx_app')] } })
  storage.set('copy_pay_until', { orderId: 'PET1', until: Date.now() + 1500 })
  const host = open()
  await vi.waitFor(() => expect(host.textContent).toMatch(/00:0[12]/))
  await vi.waitFor(() => expect(host.textContent).toContain('支付已超时'), 4000)
  await tapButton('确认支付')
  expect(document.body.textContent).not.toContain('正在支付')
})
