import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent } from '../testing/mount'
import CustomToast from './CustomToast.vue'
import UniversalListLoading from './UniversalListLoading.vue'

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
  await pass(Math.min(time, 60_000) - 1)
  expect(toast()).toBeTruthy()
  if (time === Infinity) instance.hide()
  await pass(1)
  expect(toast()).toBeNull()
})

/** Each step: the host's flag, then how long it holds; then whether the placeholder is there. */
test.each([
  [
    'a quick load keeps it for 300 ms',
    300,
    [
      [true, 50, true],
      [false, 249, true],
      [false, 1, false],
    ],
  ],
  [
    'a slow one does not',
    300,
    [
      [true, 500, true],
      [false, 0, false],
    ],
  ],
  [
    'a new load meanwhile leaves no gap',
    300,
    [
      [true, 100, true],
      [false, 100, true],
      [true, 150, true],
      [false, 0, false],
    ],
  ],
  [
    'no minimum',
    0,
    [
      [true, 1, true],
      [false, 0, false],
    ],
  ],
] as [string, number, [boolean, number, boolean][]][])(
  'UniversalListLoading: %s',
  async (_, minVisibleDuration, steps) => {
    const { host, props } = mountComponent(UniversalListLoading, { show: false, minVisibleDuration })
    for (const [show, time, there] of steps) {
      props.show = show
      await nextTick()
      await pass(time)
      expect(!!host.querySelector('img')).toBe(there)
    }
  },
)
