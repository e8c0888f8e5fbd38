import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stubBackend } from '../testing/backend'
import { createDeviceSocket } from './device-socket'

const opened: FailingSocket[] = []
class FailingSocket {
  onerror?: () => void
  onclose?: (event: { code: number }) => void
  constructor() {
    opened.push(this)
  }
  close() {}
  fail() {
    this.onerror?.()
    this.onclose?.({ code: 1006 })
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', FailingSocket)
  opened.length = 0
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('reconnects with increasing delays, and immediately when the network is back', async () => {
  const requestTimes: number[] = []
  const replyOnce = () => {
    requestTimes.push(Date.now())
    return requestTimes.length === 1 ? { code: 0, data: 'token' } : new Error('offline')
  }
  stubBackend({ 'GET /app-api/iot/device/getwstoken': replyOnce })
  const socket = createDeviceSocket({ onConnected: () => {}, onMessage: () => {} })
  await socket.connect()
  opened[0].fail()
  await vi.advanceTimersByTimeAsync(121_000)
  const waits = () => requestTimes.slice(1).map((time, index) => time - requestTimes[index])
  expect(waits()).toEqual([2000, 4000, 8000, 16_000, 30_000, 30_000, 30_000])
  window.dispatchEvent(new Event('online'))
  expect(requestTimes).toHaveLength(9)
  socket.disconnect()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(requestTimes).toHaveLength(9)
})
