import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { h } from 'vue'
import { usePagedList } from '../../composables/usePagedList'
import { useRecord } from '../../composables/useRecord'
import { RequestFailure } from '../../services/reply'
import { request } from '../../services/request'
import { createResponseCache } from '../../services/response-cache'
import { overlays } from '../../shell/overlays'
import { simulatedPhone } from '../../shell/simulated-phone'
import { mountComponent } from '../../testing/mount'
import LoadedContent from './LoadedContent.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each([
  ['requests again after a server error, and keeps the cached data', 500, '年糕', 5],
  ['removes a record that has been deleted, and does not request it again', 404, '返回', 1],
])('%s', async (_, code, shown, times) => {
  createResponseCache('pet').setCachedData({ name: '年糕' })
  const ask = vi.fn(() => Promise.reject(new RequestFailure(200, code, '没有', null)))
  const { host } = mountComponent({
    setup() {
      const source = useRecord<{ name: string }>(ask, { cache: createResponseCache('pet') })
      return () => h(LoadedContent, { source }, { default: ({ data }: { data: { name: string } }) => data.name })
    },
  })
  await vi.advanceTimersByTimeAsync(35_000)
  expect(host.textContent).toContain(shown)
  expect(host.textContent!.includes('年糕')).toBe(shown === '年糕')
  expect(ask).toHaveBeenCalledTimes(times)
})

test('shows a lost connection on the page, but not in a toast', async () => {
  simulatedPhone.network = 'none'
  onTestFinished(() => void (simulatedPhone.network = null))
  const { host } = mountComponent({
    setup() {
      const source = useRecord<string>(() => request({ url: '/pet' }))
      return () => h(LoadedContent, { source })
    },
  })
  await vi.advanceTimersByTimeAsync(0)
  expect(host.textContent).toContain('您的网络故障了')
  expect(overlays.toast).toBeNull()
})

test('shows nothing before the first reply, not even that the list is empty', async () => {
  const { host } = mountComponent({
    setup() {
      const source = usePagedList(async () => {
        await new Promise((answer) => setTimeout(answer, 200))
        return { code: 0, data: [] }
      })
      return () => h(LoadedContent, { source }, { default: () => `${source.total.value} 张` })
    },
  })
  await vi.advanceTimersByTimeAsync(100)
  expect(host.textContent).toBe('')
  await vi.advanceTimersByTimeAsync(100)
  expect(host.textContent).toBe('0 张')
})
