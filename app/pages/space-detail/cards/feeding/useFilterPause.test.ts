/*
 * Runs a filter pause against a simulated space and reads the recorded property writes to see when
 * the filter stops and starts again. `openPage()` mounts a page that hands its filter device to
 * the composable, and returns the controls of the space, the page and the pause in one object. The
 * tests then start a pause and move a fake clock.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, ref } from 'vue'
import { mountPage, unmountAll } from '../../../../testing/mount'
import { createTestSpace } from '../../device-link/testing'
import { useFilterPause } from './useFilterPause'

afterEach(() => {
  unmountAll()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const MINUTE = 60_000

async function openPage() {
  const home = createTestSpace()
  home.values.a = { filter_on: true, filter_gear: 3 }
  const minutes = ref(5)
  let filterPause!: ReturnType<typeof useFilterPause>
  const { page } = mountPage(
    defineComponent(() => {
      const link = home.connectToDevices()
      const filter = link.addCard({ id: 'filter', supportsProduct: () => true })
      filterPause = useFilterPause({ filter, getFilterPauseMinutes: () => minutes.value })
      void link.setDevices(home.devices)
      return () => null
    }),
  )
  // `closePumpForFeeding()` returns early unless `filter_on` is true, so the device's values have
  // to be requested before a test starts a pause.
  await vi.waitFor(() => expect(home.getValueRequests('a')).toHaveLength(1))
  vi.useFakeTimers()
  await vi.advanceTimersByTimeAsync(0)
  return { ...home, minutes, page, ...filterPause }
}

test.each<[string, (home: Awaited<ReturnType<typeof openPage>>) => unknown]>([
  ['the time is over', () => vi.advanceTimersByTimeAsync(5 * MINUTE)],
  ['the feed protection is switched off', ({ minutes }) => void (minutes.value = 0)],
  ['the page is hidden', ({ page }) => page.hooks.onHide.forEach((hook) => hook())],
  ['the user leaves the page', unmountAll],
])('turns the filter on again when %s', async (_, endPause) => {
  const home = await openPage()
  await home.closePumpForFeeding()
  expect(home.toasts.at(-1)).toMatchObject({ title: '过滤器已关闭5分钟' })
  await vi.advanceTimersByTimeAsync(4 * MINUTE)
  // After 4 of the 5 minutes, the command that turned the filter off is still the only one.
  expect(home.getPropertyWrites()).toEqual([['a', 'filter_on', false]])
  await endPause(home)
  // With 0 minutes the restart still goes through a timer. `vi.waitFor` moves the fake clock while
  // it polls, so that timer fires too.
  await vi.waitFor(() =>
    expect(home.getPropertyWrites().slice(1)).toEqual([
      ['a', 'filter_on', true],
      ['a', 'filter_gear', 3],
    ]),
  )
})

test('does not turn the filter on later if the device has rejected to turn it off', async () => {
  const home = await openPage()
  // The rejection clears the stored restart, so no timer is set. The one write expected below is
  // the rejected command itself.
  home.replies['POST /app-api/iot/device/a/property/set'] = { code: 1001 }
  await home.closePumpForFeeding()
  await vi.advanceTimersByTimeAsync(5 * MINUTE)
  expect(home.getPropertyWrites()).toHaveLength(1)
})
