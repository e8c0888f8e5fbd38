import { afterEach, expect, test, vi } from 'vitest'
import { mountComponent, unmountAll } from '../testing/mount'
import { defineLazyComponent } from './on-demand'

afterEach(() => {
  unmountAll()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('renders a component as soon as its code can be loaded', async () => {
  vi.useFakeTimers()
  const load = vi.fn(async () => ({ render: () => '风扇' }))
  const failure = new TypeError('Failed to fetch')
  vi.stubGlobal('fetch', () => Promise.reject(failure))
  load.mockRejectedValueOnce(failure).mockRejectedValueOnce(failure)
  const { host } = mountComponent(defineLazyComponent(load))
  await vi.advanceTimersByTimeAsync(5000)
  expect(host.textContent).toBe('')
  await vi.advanceTimersByTimeAsync(5000)
  expect(host.textContent).toBe('风扇')
  expect(load).toHaveBeenCalledTimes(3)
})
