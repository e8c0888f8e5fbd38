import { computed, shallowRef, type Ref } from 'vue'
import { globalDataStore, type Counters } from '../services/counters'
import { onLoad, onUnload } from '../shell/page'

export type ShownCounters = Record<keyof Counters, number | string>

/** Shown for a signed-in user while a counter is not loaded. */
const UNKNOWN = '–'

/**
 * Returns how many spaces, pets, devices and so on the user has. The numbers are updated even if the page is hidden.
 */
export function useUserStatistics(isLoggedIn: Readonly<Ref<boolean>>) {
  const counters = shallowRef(globalDataStore.getData())
  const updateCounters = (newCounters: Counters) => void (counters.value = { ...newCounters })
  onLoad(() => globalDataStore.addListener(updateCounters))
  onUnload(() => globalDataStore.removeListener(updateCounters))

  return computed(() => {
    const names = Object.keys(counters.value) as (keyof Counters)[]
    const getCountOrPlaceholder = (name: keyof Counters) =>
      isLoggedIn.value && !globalDataStore.isCounterKnown(name) ? UNKNOWN : counters.value[name]
    return Object.fromEntries(names.map((name) => [name, getCountOrPlaceholder(name)])) as ShownCounters
  })
}
