import { afterEach, expect, test, vi } from 'vitest'
import { downloadFile, sendHttpRequest } from './http'
import { simulatedPhone } from './simulated-phone'

afterEach(() => {
  simulatedPhone.network = null
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Returns a promise that rejects when the request is aborted, and never resolves. */
const waitForAbort = (signal: AbortSignal) =>
  new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))

test.each<[string, (signal: AbortSignal) => unknown]>([
  ['gets no reply', waitForAbort],
  ['gets only half a reply', (signal) => ({ headers: new Headers(), text: () => waitForAbort(signal) })],
])('stops a request that %s after the timeout', async (_, reply) => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async (_: string, { signal }: { signal: AbortSignal }) => reply(signal))
  const outcome = sendHttpRequest({ url: '/api/a', timeout: 5000 }).catch((error) => error.errMsg)
  await vi.advanceTimersByTimeAsync(5000)
  expect(await outcome).toBe('request:fail timeout')
})

test('requests only files of the app itself without a network', async () => {
  const fetch = vi.fn(async () => new Response('{"a":1}'))
  vi.stubGlobal('fetch', fetch)
  simulatedPhone.network = 'none'
  await expect(sendHttpRequest({ url: '/api/a' })).rejects.toMatchObject({ errMsg: 'request:fail network is down' })
  await expect(downloadFile({ url: '/api/a' })).rejects.toMatchObject({ errMsg: 'downloadFile:fail network is down' })
  expect(fetch).not.toHaveBeenCalled()
  expect((await sendHttpRequest({ url: '/static/json/a.json' })).body).toEqual({ a: 1 })
})
