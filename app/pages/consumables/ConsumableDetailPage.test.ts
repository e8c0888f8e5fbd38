import { afterEach, expect, test, vi } from 'vitest'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import ConsumableDetailPage from './ConsumableDetailPage.vue'

const RECORD = '/app-api/pet/app/consumable-record'
afterEach(() => void vi.unstubAllGlobals())

test('starts a new cycle with the time in the time zone of the device, wherever the phone is', async () => {
  const record = { id: 7, name: '过滤棉', replaceDays: 30, timeZone: 'Pacific/Kiritimati' }
  const calls = stubBackend({
    [`GET ${RECORD}/detail`]: { code: 0, data: record },
    [`PUT ${RECORD}/complete`]: { code: 0, data: true },
  })
  mountPage(ConsumableDetailPage, '/pages/test/test?recordId=7')
  await vi.waitFor(() => tapButton('重置使用'))
  await vi.waitFor(() => tapButton('确认重置'))
  const sentTime = await vi.waitUntil(() => calls.find(({ method }) => method === 'PUT')?.query.lastTime)
  expect(sentTime).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d$/)
  expect(Math.abs(Date.parse(`${sentTime}+14:00`) - Date.now())).toBeLessThan(10_000)
})
