import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pageStack, startRouter } from '../shell/page-stack'
import { simulatedPhone } from '../shell/simulated-phone'
import { storage } from '../shell/storage'
import { stubBackend, type RecordedRequest } from '../testing/backend'
import { loadBlankPage } from '../testing/mount'
import { activateTracker, flushTrackQueue, trackEvent, trackEventAsync } from './tracker'

let calls: RecordedRequest[]
const sentNames = () => calls.map(({ body }) => (body as { eventName: string }).eventName)
const track = (count: number) => {
  for (let i = 0; i < count; i++) trackEventAsync('点灯')
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  calls = stubBackend({ 'POST /app-api/system/user-track/send': { code: 0 } })
})
afterEach(async () => {
  await flushTrackQueue()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('drops events before the user has given consent', async () => {
  track(20)
  await trackEvent('点灯')
  activateTracker()
  await flushTrackQueue()
  expect(calls).toHaveLength(0)
  expect(storage.get('user_privacy_consented')).toBe(true)
})

test('sends events five seconds after the last one', async () => {
  activateTracker()
  track(8)
  await vi.advanceTimersByTimeAsync(4999)
  track(1)
  await vi.advanceTimersByTimeAsync(4999)
  expect(calls).toHaveLength(0)
  await vi.advanceTimersByTimeAsync(1)
  await flushTrackQueue()
  expect(calls).toHaveLength(9)
})

test('sends ten events immediately, but one after the other', async () => {
  activateTracker()
  track(9)
  expect(calls).toHaveLength(0)
  track(1)
  expect(calls).toHaveLength(1)
  await flushTrackQueue()
  expect(calls).toHaveLength(10)
})

test('sends the queued events when the app is hidden, and tracks hiding and showing', async () => {
  activateTracker()
  track(1)
  simulatedPhone.hideApp()
  await vi.advanceTimersByTimeAsync(0)
  expect(sentNames()).toEqual(['点灯'])
  simulatedPhone.showApp()
  await vi.advanceTimersByTimeAsync(5000)
  await flushTrackQueue()
  expect(sentNames()).toEqual(['点灯', 'app_hide', 'app_show'])
})

test('sends the current page with an event, but without its query', async () => {
  activateTracker()
  await trackEvent('开始')
  expect(calls[0].body).toMatchObject({ url: '', title: '', referrer: '', eventData: {} })
  history.replaceState(null, '', '/web?title=活动&url=secret')
  void startRouter([{ path: 'web', title: '网页', loadComponent: loadBlankPage }], { entry: '/web' })
  await trackEvent('看', { id: 1 })
  pageStack.splice(0)
  expect(calls[1].body).toMatchObject({ url: '/web', title: '活动', eventName: '看', eventData: { id: 1 } })
  expect(JSON.stringify(calls[1].body)).not.toContain('secret')
})

test('resolves even if the network fails', async () => {
  activateTracker()
  stubBackend({ 'POST /app-api/system/user-track/send': new TypeError('dead') })
  await expect(trackEvent('点灯')).resolves.toBeUndefined()
})
