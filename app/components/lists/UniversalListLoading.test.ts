import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent } from '../../testing/mount'
import UniversalListLoading from './UniversalListLoading.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Each step: the host's flag, then how long it holds; then whether the placeholder is there. */
test.each([
  [
    'what comes within 300 ms needs none',
    300,
    [
      [true, 299, false],
      [false, 1000, false],
    ],
  ],
  [
    'one that has appeared stays for a moment',
    300,
    [
      [true, 301, true],
      [false, 298, true],
      [false, 2, false],
    ],
  ],
  [
    'after that it goes at once',
    300,
    [
      [true, 700, true],
      [false, 0, false],
    ],
  ],
  [
    'without a least time it goes at once',
    0,
    [
      [true, 300, true],
      [false, 0, false],
    ],
  ],
  [
    'a second load keeps it there',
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
  for (const [show, time, there] of steps) {
    props.show = show
    await nextTick()
    await vi.advanceTimersByTimeAsync(time)
    expect(!!host.querySelector('img')).toBe(there)
  }
})
