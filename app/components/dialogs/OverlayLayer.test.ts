import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { hideToast, showToast, type ToastOptions } from '../../shell/overlays'
import { mountComponent } from '../../testing/mount'
import OverlayLayer from './OverlayLayer.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

test.each<[ToastOptions, number]>([
  [{ title: '好' }, 1500],
  [{ type: 'success' }, 2000],
  [{ title: '好', simple: true, duration: 500 }, 500],
  [{ type: 'loading', centered: true, duration: 500 }, Infinity],
  [{ type: 'error', duration: 0 }, Infinity],
])('the toast %o stays %d ms, whatever there was before', async (toast, time) => {
  mountComponent(OverlayLayer)
  const shown = () => document.querySelectorAll('.bubble, .toast:not([class*=leave])')
  showToast({ type: 'info', duration: 100 })
  showToast(toast)
  await pass(Math.min(time, 60_000) - 1)
  expect(shown()).toHaveLength(1)
  if (time === Infinity) hideToast()
  await pass(500)
  expect(shown()).toHaveLength(0)
})
