import { afterEach, expect, test, vi } from 'vitest'
import { download, send } from './http'
import { simulatedPhone } from './simulated-phone'

afterEach(() => {
  simulatedPhone.network = null
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Silence until the call is given up. */
const never = (signal: AbortSignal) =>
  new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))

test.each<[string, (signal: AbortSignal) => unknown]>([
  ['is never answered', never],
  ['is answered by half', (signal) => ({ headers: new Headers(), text: () => never(signal) })],
])('a call that %s ends in time', async (_, answer) => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async (_: string, { signal }: { signal: AbortSignal }) => answer(signal))
  const outcome = send({ url: '/api/a', timeout: 5000 }).catch((failure) => failure.errMsg)
  await vi.advanceTimersByTimeAsync(5000)
  expect(await outcome).toBe('request:fail timeout')
})

test('without a network only the files of the app are asked for', async () => {
  const fetch = vi.fn(async () => new Response('{"a":1}'))
  vi.stubGlobal('fetch', fetch)
  simulatedPhone.network = 'none'
  await expect(send({ url: '/api/a' })).rejects.toMatchObject({ errMsg: 'request:fail network is down' })
  await expect(download({ url: '/api/a' })).rejects.toMatchObject({ errMsg: 'downloadFile:fail network is down' })
  expect(fetch).not.toHaveBeenCalled()
  expect((await send({ url: '/static/json/a.json' })).body).toEqual({ a: 1 })
})
