/*
 * Checks how long toasts stay and who may close them. Toasts and loading masks are shown through
 * the functions of the shell, and a mounted layer or page displays them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { hideToast, overlays, showLoading, showLoadingToast, showToast, type ToastOptions } from '../../shell/overlays'
import { mountComponent, mountPage } from '../../testing/mount'
import OverlayLayer from './OverlayLayer.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

// Infinity stands for a toast that stays until it is hidden: a spinner even if it has a duration,
// others with duration 0.
test.each<[ToastOptions, number]>([
  [{ title: '好' }, 1500],
  [{ type: 'success' }, 2000],
  [{ title: '好', simple: true, duration: 500 }, 500],
  [{ type: 'loading', centered: true, duration: 500 }, Infinity],
  [{ type: 'error', duration: 0 }, Infinity],
])('shows the toast %o for %d ms, also after another toast', async (toast, time) => {
  mountComponent(OverlayLayer)
  const findShown = () => document.querySelectorAll('.bubble, .toast:not([class*=leave])')
  // The timer of this short toast must not close the one that replaces it.
  showToast({ type: 'info', duration: 100 })
  showToast(toast)
  // Stops 1 ms before the end, or after almost a minute if there is none.
  await pass(Math.min(time, 60_000) - 1)
  expect(findShown()).toHaveLength(1)
  if (time === Infinity) hideToast()
  await pass(500)
  expect(findShown()).toHaveLength(0)
})

// Each returned function closes only its own spinner, so a slow first task can't hide the second
// one's.
test('closing an old spinner does not close a newer one', () => {
  const endFirst = showLoadingToast('加载中...')
  const endSecond = showLoadingToast('检查中...')
  endFirst()
  expect(overlays.toast?.title).toBe('检查中...')
  endSecond()
  expect(overlays.toast).toBeNull()
})

test('closing the loading mask of a previous page does not close that of the current page', async () => {
  const findShown = () => document.querySelector('.loading')?.textContent
  mountPage({ render: () => null })
  const endFirst = showLoading('提交订单中...')
  await nextTick()
  expect(findShown()).toBe('提交订单中...')
  mountPage({ render: () => null })
  await nextTick()
  expect(findShown()).toBeUndefined()
  const endSecond = showLoading('保存中...')
  // The first page's task ends late, when its mask is already gone.
  endFirst()
  await nextTick()
  expect(findShown()).toBe('保存中...')
  endSecond()
  await nextTick()
  expect(findShown()).toBeUndefined()
})
