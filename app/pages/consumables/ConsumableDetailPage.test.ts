import { afterEach, expect, test, vi } from 'vitest'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import ConsumableDetailPage from './ConsumableDetailPage.vue'

const RECORD = '/app-api/pet/app/consumable-record'
afterEach(() => void vi.unstubAllGlobals())

test('a new cycle begins by the clock at home, wherever the phone is', async () => {
  const record = { id: 7, name: '过滤棉', replaceDays: 30, timeZone: 'Pacific/Kiritimati' }
  const calls = stubBackend({
    [`GET ${RECORD}/detail`]: { code: 0, data: record },
    [`PUT ${RECORD}/complete`]: { code: 0, data: true },
  })
  mountPage(ConsumableDetailPage, '/pages/test/test?recordId=7')
  await vi.waitFor(() => tapButton('重置使用'))
  await vi.waitFor(() => tapButton('确认重置'))
  const told = await vi.waitUntil(() => calls.find(({ method }) => method === 'PUT')?.query.lastTime)
  expect(told).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d$/)
  expect(Math.abs(Date.parse(`${told}+14:00`) - Date.now())).toBeLessThan(10_000)
})
