import { computed, onScopeDispose, ref, watch } from 'vue'

/**
 * Returns the rows of a list that should be rendered now. Adds one row per frame, because rendering all rows at once
 * would block scrolling on an old phone.
 */
export function useGradualRendering<Row extends { id: string | number }>(
  getRows: () => Row[],
  /** Number of rows that are rendered immediately. Ten rows fill the largest phone. */
  initialCount = 10,
) {
  const count = ref(initialCount)
  let frame = 0
  function renderNextRow() {
    frame = 0
    count.value++
    scheduleNextRow()
  }
  function scheduleNextRow() {
    if (!frame && count.value < getRows().length) frame = requestAnimationFrame(renderNextRow)
  }
  /** Keeps all rendered rows, even if rows above them were added or removed, and continues with the next ones. */
  function updateRenderedRows(rows: Row[], previousRows?: Row[]) {
    const lastRendered = previousRows?.[Math.min(count.value, previousRows.length) - 1]
    const index = rows.findIndex(({ id }) => id === lastRendered?.id)
    count.value = Math.max(initialCount, index < 0 ? Math.min(count.value, rows.length) : index + 1)
    scheduleNextRow()
  }
  watch(getRows, updateRenderedRows, { immediate: true })
  onScopeDispose(() => cancelAnimationFrame(frame))
  return computed(() => getRows().slice(0, count.value))
}
