import { computed, onBeforeUnmount, onMounted, ref, type Ref } from 'vue'
import { nextFrame } from '../../shell/next-frame'

/** px above and below the screen that are drawn before anybody gets there. */
const AHEAD = 300
/** Cells that are drawn until the grid has been measured. */
const FIRST = 30

/**
 * Of a grid with thousands of equal cells only the rows near the screen are worth drawing. Tells which cells these are,
 * and the padding that stands in for the others. `head` cells at the beginning are drawn together or not at all.
 */
export function useNearCells(
  grid: Readonly<Ref<HTMLElement | null>>,
  { count, head }: { count: () => number; head: () => number },
) {
  const columns = ref(1)
  /** px from one row to the next. */
  const step = ref(0)
  const firstRow = ref(0)
  const lastRow = ref(0)

  function look() {
    const { top, height } = grid.value!.getBoundingClientRect()
    // A page below another one keeps its place.
    if (!height) return
    firstRow.value = Math.max(0, Math.floor((-top - AHEAD) / step.value))
    lastRow.value = Math.ceil((window.innerHeight + AHEAD - top) / step.value)
  }
  function measure() {
    const { gridTemplateColumns, rowGap } = getComputedStyle(grid.value!)
    const { height } = grid.value!.lastElementChild!.getBoundingClientRect()
    if (!height) return
    columns.value = gridTemplateColumns.split(' ').length
    step.value = height + Number.parseFloat(rowGap)
    look()
  }

  /** By then the layout is known. */
  const scrolled = () => void nextFrame().then(() => grid.value && look())

  const resized = new ResizeObserver(measure)
  onMounted(() => {
    resized.observe(grid.value!)
    // Whatever it is that scrolls.
    document.addEventListener('scroll', scrolled, { capture: true, passive: true })
  })
  onBeforeUnmount(() => {
    resized.disconnect()
    document.removeEventListener('scroll', scrolled, { capture: true })
  })

  return computed(() => {
    if (!step.value) return { from: 0, to: FIRST, padding: '0' }
    const rows = Math.ceil(count() / columns.value)
    const last = Math.min(rows, lastRow.value)
    const first = firstRow.value * columns.value < head() ? 0 : Math.min(firstRow.value, last - 1)
    const padding = `${first * step.value}px 0 ${(rows - last) * step.value}px`
    return { from: first * columns.value, to: last * columns.value, padding }
  })
}
