import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { createRepeatGuard } from './repeat-guard'
import { useSmsCountdown } from './useSmsCountdown'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('sends one request at a time, and no other for a minute', async () => {
  const scope = effectScope()
  const code = scope.run(useSmsCountdown)!
  const send = vi.fn(async () => {
    await new Promise((resolve) => setTimeout(resolve, 500))
    code.startCountdown()
  })
  void code.sendCodeUnlessWaiting(send)
  void code.sendCodeUnlessWaiting(send)
  expect(code.isSending.value).toBe(true)
  await vi.advanceTimersByTimeAsync(500)
  expect([code.isSending.value, code.counting.value, code.countdown.value]).toEqual([false, true, 60])
  await code.sendCodeUnlessWaiting(send)
  await vi.advanceTimersByTimeAsync(59_000)
  expect(code.countdown.value).toBe(1)
  await vi.advanceTimersByTimeAsync(1000)
  expect([code.counting.value, code.countdown.value]).toEqual([false, 60])
  expect(send).toHaveBeenCalledOnce()
  scope.stop()
})

test('can send again after a failed request', async () => {
  const code = effectScope().run(useSmsCountdown)!
  await expect(code.sendCodeUnlessWaiting(() => Promise.reject(new Error('no network')))).rejects.toThrow('no network')
  expect([code.isSending.value, code.counting.value]).toEqual([false, false])
})

test('the repeat guard accepts a tap every 500 ms, or immediately after a reset', () => {
  const guard = createRepeatGuard()
  const passes = [0, 499, 1, 0].map((wait) => {
    vi.advanceTimersByTime(wait)
    return guard.acceptTap()
  })
  guard.acceptNextTap()
  expect([...passes, guard.acceptTap()]).toEqual([true, false, true, false, true])
})
