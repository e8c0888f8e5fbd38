import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { overlays, hideToast, findVisibleLoadingMask } from '../../shell/overlays'
import { simulatedPhone } from '../../shell/simulated-phone'
import { stubBackend } from '../../testing/backend'
import { mountPage } from '../../testing/mount'
import NoNetworkPage from './NoNetworkPage.vue'

const PROBE = 'GET /app-api/iot/scene/list'

beforeEach(hideToast)
afterEach(() => {
  simulatedPhone.network = null
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

async function openPageAndCheck() {
  const { host } = mountPage(NoNetworkPage)
  await vi.waitFor(() => expect(host.querySelectorAll('button')).toHaveLength(2))
  vi.useFakeTimers()
  host.querySelectorAll('button')[1].click()
}

test.each<[string, unknown, string]>([
  ['the backend replies', { code: 0, data: [] }, '网络已恢复'],
  ['the backend replies with 401', { code: 401, msg: '账号未登录' }, '网络已恢复'],
  ['the server is broken', new Response('', { status: 502 }), '网络仍然无法访问'],
  ['there is no reply', new TypeError('Failed to fetch'), '网络仍然无法访问'],
])('reports the network state if %s', async (_, reply, toast) => {
  stubBackend({ [PROBE]: reply })
  await openPageAndCheck()
  await vi.waitFor(() => expect(findVisibleLoadingMask()).toBeUndefined())
  expect(overlays.toast?.title).toBe(toast)
})

test('waits five seconds for a reply', async () => {
  stubBackend({ [PROBE]: () => new Promise((resolve) => setTimeout(() => resolve({ code: 0 }), 6000)) })
  await openPageAndCheck()
  await vi.advanceTimersByTimeAsync(4999)
  expect(findVisibleLoadingMask()?.title).toBe('检测中...')
  await vi.advanceTimersByTimeAsync(1)
  expect(overlays.toast?.title).toBe('网络仍然无法访问')
  await vi.advanceTimersByTimeAsync(1500)
  expect(overlays.toast?.title).toBe('网络仍然无法访问')
})

test('sends no request in airplane mode', async () => {
  const calls = stubBackend({})
  simulatedPhone.network = 'none'
  await openPageAndCheck()
  await vi.waitFor(() => expect(overlays.toast?.title).toBe('设备未连接网络'))
  expect(calls).toEqual([])
})
