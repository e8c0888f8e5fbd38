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

test('five more tries, each after a longer wait, also when there is no token for them', async () => {
  const asked: number[] = []
  const answer = () => {
    asked.push(Date.now())
    return asked.length === 1 ? { code: 0, data: 'token' } : new Error('offline')
  }
  stubBackend({ 'GET /app-api/iot/device/getwstoken': answer })
  await createDeviceSocket({ open: () => {}, message: () => {} }).connect()
  opened[0].fail()
  await vi.advanceTimersByTimeAsync(120_000)
  const waits = asked.slice(1).map((time, index) => time - asked[index])
  expect(waits).toEqual([2000, 4000, 8000, 16_000, 30_000])
})

test('a connection that was closed on purpose, and one that never got a token, stay closed', async () => {
  const answers: Record<string, unknown> = { 'GET /app-api/iot/device/getwstoken': { code: 0, data: 'token' } }
  const calls = stubBackend(answers)
  const socket = createDeviceSocket({ open: () => {}, message: () => {} })
  await socket.connect()
  opened[0].onclose?.({ code: 1000 })
  answers['GET /app-api/iot/device/getwstoken'] = { code: 0 }
  await socket.connect()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(calls).toHaveLength(2)
})
