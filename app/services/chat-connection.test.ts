import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stubBackend } from '../testing/backend'
import { chatWebSocketManager } from './chat-connection'
import { AUTH } from './endpoints/users'
import { clearAuthStorage, getAccessToken, saveLoginData } from './session'

/** Stands in for the browser's websocket. */
class FakeSocket {
  static OPEN = 1
  readyState = 0
  sent: string[] = []
  onopen?: () => void
  onclose?: (event: { code: number }) => void
  constructor(readonly url: string) {
    sockets.push(this)
  }
  open() {
    this.readyState = 1
    this.onopen?.()
  }
  close(code = 1006) {
    this.readyState = 3
    this.onclose?.({ code })
  }
  send(text: string) {
    this.sent.push(text)
  }
}
let sockets: FakeSocket[] = []

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', FakeSocket)
  sockets = []
  saveLoginData({ userId: 1, accessToken: 'secret' })
})
afterEach(() => {
  clearAuthStorage()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('the connection opens with the session and closes with it', () => {
  expect(sockets[0].url).toMatch(/\/api\/pet\/chat\/ws\/secret$/)
  clearAuthStorage()
  expect(sockets[0].readyState).toBe(3)
  vi.advanceTimersByTime(600_000)
  chatWebSocketManager.onAppShow()
  expect(sockets).toHaveLength(1)
})

test('a lost connection is tried again ten times, later and later, and at the next return to the app', () => {
  const waits = [2, 4, 8, 16, 30, 30, 30, 30, 30, 30]
  for (const [index, seconds] of waits.entries()) {
    sockets.at(-1)!.close()
    vi.advanceTimersByTime(seconds * 1000 - 1)
    expect(sockets).toHaveLength(index + 1)
    vi.advanceTimersByTime(1)
    expect(sockets).toHaveLength(index + 2)
  }
  sockets.at(-1)!.close()
  vi.advanceTimersByTime(600_000)
  expect(sockets).toHaveLength(11)
  chatWebSocketManager.onAppShow()
  sockets.at(-1)!.open()
  sockets.at(-1)!.close()
  vi.advanceTimersByTime(2000)
  expect(sockets).toHaveLength(13)
})

test('a refused token is renewed, and tried less and less often when that does not help', async () => {
  const calls = stubBackend({
    [`POST ${AUTH.REFRESH_TOKEN}`]: () => ({ code: 0, data: { accessToken: `new-${calls.length}` } }),
  })
  saveLoginData({ refreshToken: 'good' })
  for (const [index, seconds] of [2, 4, 8].entries()) {
    sockets.at(-1)!.open()
    sockets.at(-1)!.close(1008)
    await vi.waitFor(() => expect([getAccessToken(), vi.getTimerCount()]).toEqual([`new-${index + 1}`, 1]), {
      interval: 0,
    })
    vi.advanceTimersByTime(seconds * 1000 - 1)
    expect(sockets).toHaveLength(index + 1)
    vi.advanceTimersByTime(1)
    expect(sockets.at(-1)!.url).toMatch(`/new-${index + 1}`)
  }
})

test('a return to the app sends a heartbeat; in the background nothing is tried', () => {
  sockets[0].open()
  chatWebSocketManager.onAppHide()
  chatWebSocketManager.onAppShow()
  expect(sockets[0].sent.map((text) => JSON.parse(text))).toEqual([
    { type: 'heartbeat', data: { timestamp: Date.now() } },
  ])
  sockets[0].close()
  chatWebSocketManager.onAppHide()
  vi.advanceTimersByTime(600_000)
  expect(sockets).toHaveLength(1)
})
