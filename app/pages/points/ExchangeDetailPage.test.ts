import { afterEach, expect, test, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { stubBackend } from '../../testing/backend'
import { mountPage } from '../../testing/mount'
import ExchangeDetailPage from './ExchangeDetailPage.vue'

afterEach(() => void vi.unstubAllGlobals())

test.each([
  { offer: {}, button: '立即兑换' },
  { offer: { point: 101 }, button: '积分不足' },
  { offer: { point: 101, stock: 0 }, button: '已售罄' },
  { offer: { stock: 0, status: 0 }, button: '活动已结束' },
])('if the user has 100 points, the button for $offer is $button', async ({ offer, button }) => {
  saveLoginData({ userId: 1, userInfo: { id: 1, nickname: '', avatar: '', mobile: '', point: 100 } })
  const activity = { id: 7, spuId: 1, point: 100, stock: 1, totalStock: 1, status: 1, ...offer }
  const calls = stubBackend({
    'GET /app-api/promotion/point-activity/get-detail': { code: 0, data: activity },
    'GET /app-api/promotion/point-activity/list-by-ids': {
      code: 0,
      data: [{ ...activity, id: 1024, spuName: '别的' }],
    },
  })
  const { host } = mountPage(ExchangeDetailPage, '/pages/test/test?id=1025')
  const exchange = await vi.waitUntil(() => host.querySelector<HTMLButtonElement>('footer .button'))
  expect([exchange.textContent!.trim(), exchange.disabled]).toEqual([button, button !== '立即兑换'])
  expect(calls.find(({ path }) => path.endsWith('list-by-ids'))!.query).toEqual({ ids: '1024,1026,1027' })
})
