import { afterEach, expect, test, vi } from 'vitest'
import { mountComponent, unmountAll } from '../testing/mount'
import { onDemand } from './on-demand'

afterEach(() => {
  unmountAll()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a part whose code could not be loaded is drawn as soon as it can', async () => {
  vi.useFakeTimers()
  const load = vi.fn(async () => ({ render: () => '风扇' }))
  const failure = new TypeError('Failed to fetch')
  vi.stubGlobal('fetch', () => Promise.reject(failure))
  load.mockRejectedValueOnce(failure).mockRejectedValueOnce(failure)
  const { host } = mountComponent(onDemand(load))
  await vi.advanceTimersByTimeAsync(5000)
  expect(host.textContent).toBe('')
  await vi.advanceTimersByTimeAsync(5000)
  expect(host.textContent).toBe('风扇')
  expect(load).toHaveBeenCalledTimes(3)
})
