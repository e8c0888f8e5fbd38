import { computed, onScopeDispose, ref, watch } from 'vue'

/**
 * Lets the rows of a list come onto the screen one with each frame: an old phone draws no more beside everything else.
 * All together they would hold up the finger that scrolls.
 */
export function useGradually<Row extends { id: string | number }>(
  rows: () => Row[],
  /** Those that are drawn at once: they fill the largest phone. */
  first = 10,
) {
  const count = ref(first)
  let frame = 0
  function grow() {
    frame = 0
    count.value++
    next()
  }
  function next() {
    if (!frame && count.value < rows().length) frame = requestAnimationFrame(grow)
  }
  watch(
    rows,
    (now, before) => {
      // Whatever has come or gone above it, what is on the screen stays there.
      const last = before?.[Math.min(count.value, before.length) - 1]
      const place = now.findIndex(({ id }) => id === last?.id)
      count.value = Math.max(first, place < 0 ? Math.min(count.value, now.length) : place + 1)
      next()
    },
    { immediate: true },
  )
  onScopeDispose(() => cancelAnimationFrame(frame))
  return computed(() => rows().slice(0, count.value))
}
