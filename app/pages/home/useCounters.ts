import { shallowRef } from 'vue'
import { globalDataStore, type Counters } from '../../services/counters'
import { onLoad, onUnload } from '../../shell/page'

/** How much lives in the user's home; follows every refresh, also while the page is covered. */
export function useCounters() {
  const counters = shallowRef(globalDataStore.getData())
  const follow = (now: Counters) => void (counters.value = { ...now })
  onLoad(() => globalDataStore.addListener(follow))
  onUnload(() => globalDataStore.removeListener(follow))
  return counters
}
