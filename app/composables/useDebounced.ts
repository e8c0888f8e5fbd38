import { onScopeDispose, shallowRef, watch, type Ref } from 'vue'

/**
 * Returns a debounced copy of a value: it changes when the original has not changed for `milliseconds`. Use it to
 * search when the user stops typing, not after each letter.
 */
export function useDebounced<Value>(value: Readonly<Ref<Value>>, milliseconds = 500): Readonly<Ref<Value>> {
  const debounced = shallowRef(value.value)
  let timer: ReturnType<typeof setTimeout> | undefined
  function copyValueLater(newValue: Value) {
    clearTimeout(timer)
    timer = setTimeout(() => (debounced.value = newValue), milliseconds)
  }
  watch(value, copyValueLater)
  onScopeDispose(() => clearTimeout(timer))
  return debounced
}
