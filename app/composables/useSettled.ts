import { onScopeDispose, shallowRef, watch, type Ref } from 'vue'

/** Follows what the user types once the fingers rest: a search for each letter would be one too many. */
export function useSettled<Value>(typed: Readonly<Ref<Value>>, milliseconds = 500): Readonly<Ref<Value>> {
  const settled = shallowRef(typed.value)
  let timer: ReturnType<typeof setTimeout> | undefined
  watch(typed, (now) => {
    clearTimeout(timer)
    timer = setTimeout(() => (settled.value = now), milliseconds)
  })
  onScopeDispose(() => clearTimeout(timer))
  return settled
}
