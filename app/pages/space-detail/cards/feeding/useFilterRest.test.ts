/*
 * Checks that a filter stopped for a feed gets its old state back, whichever event ends the rest,
 * and that a refused stop has no later effect. `open()` builds a page around one filter device and
 * switches to fake timers once the first readings were requested. From there the tests control the
 * minutes, the clock and the page hooks.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, ref } from 'vue'
import { mountPage, unmountAll } from '../../../../testing/mount'
import { openHome } from '../../device-link/testing'
import { useFilterRest } from './useFilterRest'

afterEach(() => {
  unmountAll()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const MINUTE = 60_000

async function open() {
  const home = openHome()
  // The gear must not be 0, because the restart sends `filter_gear` only if the earlier gear was
  // truthy.
  home.values.a = { filter_on: true, filter_gear: 3 }
  // A ref, so that changing it triggers the composable's watcher, which replaces the running
  // timer.
  const minutes = ref(5)
  let rest!: ReturnType<typeof useFilterRest>
  const { page } = mountPage(
    defineComponent(() => {
      const link = home.openLink()
      const filter = link.deviceFor({ id: 'filter', fits: () => true })
      rest = useFilterRest({ filter, feedProtectionTime: () => minutes.value })
      void link.takeDevices(home.devices)
      return () => null
    }),
  )
  await vi.waitFor(() => expect(home.readings('a')).toHaveLength(1))
  vi.useFakeTimers()
  await vi.advanceTimersByTimeAsync(0)
  return { ...home, minutes, page, ...rest }
}

test.each<[string, (home: Awaited<ReturnType<typeof open>>) => unknown]>([
  ['the protection is over', () => vi.advanceTimersByTimeAsync(5 * MINUTE)],
  ['the protection is switched off', ({ minutes }) => void (minutes.value = 0)],
  ['the phone is put away', ({ page }) => page.hooks.hide.forEach((hook) => hook())],
  ['the page is left', unmountAll],
])('a filter that rests during a feed runs as before once %s', async (_, end) => {
  const home = await open()
  await home.closePumpForFeeding()
  expect(home.toasts.at(-1)).toMatchObject({ title: '过滤器已关闭5分钟' })
  await vi.advanceTimersByTimeAsync(4 * MINUTE)
  expect(home.writes()).toEqual([['a', 'filter_on', false]])
  await end(home)
  // The slice drops the stop command. The filter has to be turned on first and then get gear 3
  // back.
  await vi.waitFor(() =>
    expect(home.writes().slice(1)).toEqual([
      ['a', 'filter_on', true],
      ['a', 'filter_gear', 3],
    ]),
  )
})

test('a filter that refuses to stop is left alone', async () => {
  const home = await open()
  home.answers['POST /app-api/iot/device/a/property/set'] = { code: 1001 }
  await home.closePumpForFeeding()
  // Waits out the full 5 minutes, so a timer started despite the refusal would show up as a second
  // write.
  await vi.advanceTimersByTimeAsync(5 * MINUTE)
  expect(home.writes()).toHaveLength(1)
})
