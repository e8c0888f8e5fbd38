/*
 * Drags a pet over a photo of known size and checks where it ends, what is saved and when a tap is
 * emitted. `open` mounts the pet and returns the functions that drag and measure it. Opening it
 * again after `unmountAll` shows what was read back from the storage. Fake timers are needed
 * because the position is saved some time after the release.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { usePetDrag } from '../composables/usePetDrag'
import { storage } from '../shell/storage'
import { mountComponent, unmountAll } from '../testing/mount'
import DraggablePet from './DraggablePet.vue'

const space = { id: 7 }
const KEY = 'pet_pos_7'
const picture = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='

beforeEach(() => {
  vi.useFakeTimers()
  // Browsers can't capture the pointer of a simulated event.
  vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** Mounts a pet on a photo of 300 × 200 px. The screen is 390 px wide, so the pet is 93.6 px wide and high. */
function open(height = 200, tap = () => {}) {
  const host = defineComponent({
    setup() {
      const drag = usePetDrag()
      drag.restorePetPositions([space])
      return () =>
        h('div', { style: `position: absolute; top: 30px; left: 10px; width: 300px; height: ${height}px` }, [
          h(DraggablePet, { space, picture, drag, onTap: tap }),
        ])
    },
  })
  const pet = mountComponent(host).host.querySelector('img')!
  const touch = (type: string, x: number, y: number) =>
    pet.dispatchEvent(new PointerEvent(type, { clientX: x, clientY: y, bubbles: true }))
  const getPosition = () => {
    const { left, top } = pet.getBoundingClientRect()
    // Subtracts the place of the photo on the screen, so that positions count from its top left
    // corner.
    return [Math.round(left - 10), Math.round(top - 30)]
  }
  // Moves in two steps, waits for a frame so that the move is drawn, and ends with the click that
  // a browser sends, too. It returns 119 ms after the release, 1 ms before the position is saved.
  const dragBy = async (x: number, y: number) => {
    touch('pointerdown', 60, 140)
    touch('pointermove', 60 + x / 2, 140 + y / 2)
    touch('pointermove', 60 + x, 140 + y)
    await vi.advanceTimersToNextFrame()
    touch('lostpointercapture', 60 + x, 140 + y)
    touch('click', 60 + x, 140 + y)
    await vi.advanceTimersByTimeAsync(119)
  }
  return { getPosition, dragBy }
}

// The limits are the size of the photo minus that of the pet: 300 − 93.6 = 206.4 and 200 − 93.6 =
// 106.4, rounded to 206 and 106.
test.each([
  ['follows the finger', [50, -30], [70, 50]],
  ['stops at the top left corner', [-400, -400], [0, 0]],
  ['stops at the bottom right corner', [400, 400], [206, 106]],
])('the pet %s, and its position is saved', async (_, [x, y], position) => {
  const first = open()
  expect(first.getPosition()).toEqual([20, 80])
  await first.dragBy(x, y)
  expect(first.getPosition()).toEqual(position)
  expect(storage.get(KEY)).toBeUndefined()
  await vi.advanceTimersByTimeAsync(1)
  unmountAll()
  expect(open().getPosition()).toEqual(position)
})

test('a pet that was placed on a larger photo stays visible and can be dragged from there', async () => {
  storage.set(KEY, { x: 40, y: 170 })
  const { getPosition, dragBy } = open(150)
  // The lowest place on this photo is 150 − 93.6 = 56.4, so the saved 170 is shown as 56. The drag
  // must start from there: 56.4 − 20 = 36.4.
  expect(getPosition()).toEqual([40, 56])
  await dragBy(10, -20)
  expect(getPosition()).toEqual([50, 36])
})

test('ignores an invalid saved position', () => {
  storage.set(KEY, 'left')
  expect(open().getPosition()).toEqual([20, 80])
})

test('emits a tap, but nothing after a drag', async () => {
  const tap = vi.fn()
  const { dragBy } = open(200, tap)
  // A move of 3 px across and 2 px up still counts as a tap.
  await dragBy(3, -2)
  expect(tap).toHaveBeenCalledOnce()
  await dragBy(50, 0)
  expect(tap).toHaveBeenCalledOnce()
})
