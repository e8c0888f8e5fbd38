import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent } from '../../testing/mount'
import UniversalListLoading from './UniversalListLoading.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Each step has the value of `show`, how long it lasts in milliseconds, and whether the placeholder is visible
 * afterwards.
 */
test.each([
  [
    'shows no placeholder if loading takes less than 300 ms',
    300,
    [
      [true, 299, false],
      [false, 1000, false],
    ],
  ],
  [
    'keeps a visible placeholder for its minimum time',
    300,
    [
      [true, 301, true],
      [false, 298, true],
      [false, 2, false],
    ],
  ],
  [
    'hides the placeholder immediately after its minimum time',
    300,
    [
      [true, 700, true],
      [false, 0, false],
    ],
  ],
  [
    'hides the placeholder immediately if there is no minimum time',
    0,
    [
      [true, 300, true],
      [false, 0, false],
    ],
  ],
  [
    'keeps the placeholder if loading begins again',
    300,
    [
      [true, 350, true],
      [false, 100, true],
      [true, 500, true],
      [false, 0, false],
    ],
  ],
] as [string, number, [boolean, number, boolean][]][])('%s', async (_, minVisibleDuration, steps) => {
  const { host, props } = mountComponent(UniversalListLoading, { show: false, minVisibleDuration })
  for (const [show, time, isVisible] of steps) {
    props.show = show
    await nextTick()
    await vi.advanceTimersByTimeAsync(time)
    expect(!!host.querySelector('img')).toBe(isVisible)
  }
})
