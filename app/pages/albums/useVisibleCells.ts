import { computed, onBeforeUnmount, onMounted, ref, type Ref } from 'vue'
import { waitForNextFrame } from '../../shell/next-frame'

/** Distance in px above and below the screen in which cells are drawn in advance. */
const DRAW_DISTANCE = 300
/** Number of cells that are drawn until the size of the grid is known. */
const INITIAL_CELLS = 30

/**
 * Returns which cells of a grid should be drawn, and the padding that replaces the others. Only the rows near the
 * screen are drawn, because the grid can have thousands of cells. All cells have the same size. `getLeadingCellCount`
 * returns how many cells at the beginning belong together, for example photos that are still being uploaded. If one of
 * them is drawn, all of them are.
 */
export function useVisibleCells(
  grid: Readonly<Ref<HTMLElement | null>>,
  { getCellCount, getLeadingCellCount }: { getCellCount: () => number; getLeadingCellCount: () => number },
) {
  const columns = ref(1)
  /** Distance in px between the tops of two rows. */
  const rowDistance = ref(0)
  const firstRow = ref(0)
  const lastRow = ref(0)

  function updateVisibleRows() {
    const { top, height } = grid.value!.getBoundingClientRect()
    // The grid has no height while another page covers this one. The visible rows stay the same then.
    if (!height) return
    firstRow.value = Math.max(0, Math.floor((-top - DRAW_DISTANCE) / rowDistance.value))
    lastRow.value = Math.ceil((window.innerHeight + DRAW_DISTANCE - top) / rowDistance.value)
  }
  function measureGrid() {
    const { gridTemplateColumns, rowGap } = getComputedStyle(grid.value!)
    const { height } = grid.value!.lastElementChild!.getBoundingClientRect()
    if (!height) return
    columns.value = gridTemplateColumns.split(' ').length
    rowDistance.value = height + Number.parseFloat(rowGap)
    updateVisibleRows()
  }

  /** Waits for the next frame, because reading sizes earlier would make the browser compute the layout twice. */
  const updateVisibleRowsInNextFrame = () => void waitForNextFrame().then(() => grid.value && updateVisibleRows())

  const resizeObserver = new ResizeObserver(measureGrid)
  function startUpdatingVisibleRows() {
    resizeObserver.observe(grid.value!)
    // Any element around the grid can be the one that scrolls.
    document.addEventListener('scroll', updateVisibleRowsInNextFrame, { capture: true, passive: true })
  }
  function stopUpdatingVisibleRows() {
    resizeObserver.disconnect()
    document.removeEventListener('scroll', updateVisibleRowsInNextFrame, { capture: true })
  }
  onMounted(startUpdatingVisibleRows)
  onBeforeUnmount(stopUpdatingVisibleRows)

  return computed(() => {
    if (!rowDistance.value) return { from: 0, to: INITIAL_CELLS, padding: '0' }
    const rows = Math.ceil(getCellCount() / columns.value)
    const last = Math.min(rows, lastRow.value)
    const first = firstRow.value * columns.value < getLeadingCellCount() ? 0 : Math.min(firstRow.value, last - 1)
    const padding = `${first * rowDistance.value}px 0 ${(rows - last) * rowDistance.value}px`
    return { from: first * columns.value, to: last * columns.value, padding }
  })
}
