/*
 * Checks how long a toast stays after it has replaced one of 100 ms, whose timer must not close
 * it. A loading toast ignores its `duration`, and with a duration of 0 a toast stays until
 * `hide()` is called.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mountComponent } from '../testing/mount'
import CustomToast from './CustomToast.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

test.each([
  [undefined, 2000],
  [{ duration: 500, simple: true, message: '好' }, 500],
  [{ type: 'loading', centered: true, duration: 500 }, Infinity],
  [{ type: 'error', duration: 0 }, Infinity],
])('CustomToast %o stays %d ms', async (options, time) => {
  const { instance } = mountComponent(CustomToast)
  const toast = () => document.querySelector('.toast:not([class*=leave])')
  ;(instance.show as (options?: object) => void)({ type: 'info', duration: 100 })
  ;(instance.show as (options?: object) => void)(options)
  // Stops 1 ms before the end, for example at 1999 of 2000 ms. A toast without an end is watched
  // for 59,999 ms and then hidden.
  await pass(Math.min(time, 60_000) - 1)
  expect(toast()).toBeTruthy()
  if (time === Infinity) instance.hide()
  await pass(1)
  expect(toast()).toBeNull()
})
