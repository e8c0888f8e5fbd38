import { computed, shallowRef, type Ref } from 'vue'
import { globalDataStore, type Counters } from '../services/counters'
import { onLoad, onUnload } from '../shell/page'

export type ShownCounters = Record<keyof Counters, number | string>

const UNKNOWN = '–'

/** How many spaces, pets and devices the user has; follows every refresh, also while the page is covered. */
export function useCounters(isLoggedIn: Readonly<Ref<boolean>>) {
  const counters = shallowRef(globalDataStore.getData())
  const follow = (now: Counters) => void (counters.value = { ...now })
  onLoad(() => globalDataStore.addListener(follow))
  onUnload(() => globalDataStore.removeListener(follow))

  return computed(() => {
    const names = Object.keys(counters.value) as (keyof Counters)[]
    const textOf = (name: keyof Counters) =>
      isLoggedIn.value && !globalDataStore.isKnown(name) ? UNKNOWN : counters.value[name]
    return Object.fromEntries(names.map((name) => [name, textOf(name)])) as ShownCounters
  })
}
