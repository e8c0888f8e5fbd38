/*
 * Tests the picture viewer with simulated fingers and a fake clock, first as a component and
 * finally through `useImagePreview`. Each helper for a gesture builds on `moveFinger`, which sends
 * pointer events to the pages, while `pass` moves the time that taps, flicks and long presses are
 * judged by. Results are read from the counter, the toolbar's state and the transform of the
 * current picture.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { mountComponent, mountPage, unmountAll } from '../../testing/mount'
import ImagePreview from './ImagePreview.vue'
import { useImagePreview } from './useImagePreview'

/**
 * Data URLs need no network, and the different ids keep the three addresses distinct.
 */
const PICTURES = ['a', 'b', 'c'].map(
  (text) => `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" id="${text}"/>`,
)

beforeEach(() => {
  vi.useFakeTimers()
  // A simulated pointer can't be captured.
  vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {})
})
afterEach(() => {
  // The viewer is removed while the clock is still fake, so that timers it set there are also
  // cleared there.
  unmountAll()
  vi.useRealTimers()
})

const find = (selector: string) => document.querySelector<HTMLElement>(`.viewer ${selector}`)
const getCounter = () => find('header p')?.textContent
const isToolbarVisible = () => !document.querySelector('.viewer')!.classList.contains('bare')
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

async function openViewer(props = {}) {
  const listeners = { onClose: vi.fn(), onSave: vi.fn(), onLongpress: vi.fn() }
  const mounted = mountComponent(ImagePreview, {
    visible: true,
    images: PICTURES,
    initialIndex: 0,
    ...listeners,
    ...props,
  })
  await pass(0)
  return { ...listeners, ...mounted }
}

async function moveFinger(type: 'down' | 'move' | 'up', x: number, y = 400, pointerId = 1) {
  const event = new PointerEvent(`pointer${type}`, { pointerId, clientX: x, clientY: y, bubbles: true })
  // Ties each event to the clock that `pass` moves, so that the speed of a gesture depends on the
  // milliseconds the test chose.
  Object.defineProperty(event, 'timeStamp', { value: performance.now() })
  find('.pages')!.dispatchEvent(event)
  await nextTick()
}
async function tap() {
  await moveFinger('down', 200)
  await pass(50)
  await moveFinger('up', 200)
}
async function drag(from: number, to: number, milliseconds = 400) {
  await moveFinger('down', from)
  await pass(milliseconds)
  await moveFinger('move', to)
  await moveFinger('up', to)
}
/**
 * Spreads or closes two fingers around x = 200 and leaves both down, so that a test can look at
 * the scale before `release` lifts them.
 */
async function pinch(from: number, to: number) {
  await moveFinger('down', 200 - from / 2, 400, 1)
  await moveFinger('down', 200 + from / 2, 400, 2)
  await moveFinger('move', 200 - to / 2, 400, 1)
  await moveFinger('move', 200 + to / 2, 400, 2)
}
const release = async () => {
  await moveFinger('up', 0, 0, 1)
  await moveFinger('up', 0, 0, 2)
}
const getTransform = () => {
  const [scale, x, y] = ['a', 'e', 'f'].map(
    (part) => new DOMMatrix(find(`.page[aria-hidden=false] img`)!.style.transform)[part as 'a'],
  )
  return [scale, x, y]
}

test('shows the next picture after a swipe, but not after a short one or at the end', async () => {
  await openViewer()
  // 50 px in 400 ms are too short to turn the page, but the same distance in 60 ms further down is
  // a flick and does.
  await drag(300, 250)
  expect(getCounter()).toBe('1 / 3')
  await drag(100, 300)
  expect(getCounter()).toBe('1 / 3')
  await drag(300, 100)
  expect(getCounter()).toBe('2 / 3')
  await drag(300, 250, 60)
  expect(getCounter()).toBe('3 / 3')
  expect(find('.dots')).not.toBeNull()
})

test('loads only the pictures near the current one', async () => {
  await openViewer({
    images: Array.from({ length: 3000 }, (_, index) => `${PICTURES[0]}#${index}`),
    initialIndex: 1500,
  })
  await drag(300, 100)
  expect(getCounter()).toBe('1502 / 3000')
  const loaded = [...document.querySelectorAll('.viewer img')].map((image) => image.getAttribute('src')!.split('#')[1])
  // Index 1501 is shown, which the counter calls 1502, and two pictures on either side of it are
  // loaded.
  expect(loaded).toEqual(['1499', '1500', '1501', '1502', '1503'])
})

test('zooms between 0.5 and 5 with a pinch, and fits a hardly enlarged picture to the screen again', async () => {
  await openViewer()
  // From 100 to 20 px the scale would be 0.2, and from 20 to 300 px it would be 15; the limits
  // make them 0.5 and 5.
  await pinch(100, 20)
  expect(getTransform()[0]).toBe(0.5)
  await release()
  expect(getTransform()).toEqual([1, 0, 0])
  await pinch(20, 300)
  expect(getTransform()[0]).toBe(5)
  await release()
  expect(getTransform()[0]).toBe(5)

  // On an enlarged picture a drag moves the picture itself by 200 px and does not turn the page.
  await drag(300, 100)
  expect(getCounter()).toBe('1 / 3')
  expect(getTransform()).toEqual([5, -200, 0])
  await drag(380, -4000)
  // At scale 5 the picture is four screen widths wider than the screen, half of that on each side,
  // so it can move by two widths at most.
  expect(getTransform()[1]).toBe(-2 * innerWidth)
})

test('zooms in and out with double taps, and shows or hides the toolbar with each tap', async () => {
  await openViewer()
  await tap()
  expect(isToolbarVisible()).toBe(false)
  // A pause of 299 ms between two taps still makes a double tap, while 351 ms at the end of the
  // test do not.
  await pass(299)
  await tap()
  expect(isToolbarVisible()).toBe(true)
  expect(getTransform()).toEqual([2.5, 0, 0])
  // A double tap uses up both of its taps. If the earlier one still counted, this pair would zoom
  // twice and end at 2.5 again.
  await tap()
  await tap()
  expect(getTransform()).toEqual([1, 0, 0])
  await pass(351)
  await tap()
  expect(getTransform()).toEqual([1, 0, 0])
})

test('hides the toolbar after 3 s, and 3 s after each change of the picture', async () => {
  await openViewer()
  await pass(2900)
  // The picture changes at 2950 ms and starts the 3 s anew; otherwise the toolbar would already be
  // hidden at the next check.
  await drag(300, 100, 50)
  await pass(2900)
  expect(isToolbarVisible()).toBe(true)
  await pass(100)
  expect(isToolbarVisible()).toBe(false)
})

test('emits longpress after 800 ms, but not if the finger moves or a second one joins', async () => {
  const { onLongpress } = await openViewer({ initialIndex: 1 })
  await moveFinger('down', 200)
  // 6 px are enough to cancel the long press, whereas the 4 px further down are tolerated.
  await moveFinger('move', 206)
  await pass(900)
  await moveFinger('up', 206)
  await pinch(100, 100)
  await pass(900)
  await release()
  expect(onLongpress).not.toHaveBeenCalled()
  await moveFinger('down', 200)
  await moveFinger('move', 204)
  await pass(800)
  expect(onLongpress).toHaveBeenCalledExactlyOnceWith(1)
})

test('saves the current picture, shows another one if it is deleted, and can be opened again', async () => {
  const { props, onSave, onClose } = await openViewer({ initialIndex: 2 })
  find('[aria-label=保存图片]')!.click()
  expect(onSave).toHaveBeenCalledWith(PICTURES[2], 2)
  // The viewer was at index 2, which no longer exists, so it has to go to the new last picture.
  props.images = PICTURES.slice(0, 2)
  await nextTick()
  expect(getCounter()).toBe('2 / 2')
  expect(find('.page[aria-hidden=false] img')!.getAttribute('src')).toBe(PICTURES[1])

  find('[aria-label=关闭]')!.click()
  expect(onClose).toHaveBeenCalledOnce()
  // Closing only emits the event. The viewer stays until the parent sets `visible` to false, and
  // then needs up to 300 ms to disappear.
  expect(getCounter()).toBe('2 / 2')
  Object.assign(props, { visible: false })
  await pass(300)
  expect(document.querySelector('.viewer')).toBeNull()
  Object.assign(props, { visible: true, images: PICTURES.slice(0, 1), initialIndex: 0 })
  await nextTick()
  expect(getCounter()).toBe('1 / 1')
  expect(find('.dots')).toBeNull()
})

test('previewImage opens the given picture and resolves when the back button closes the viewer', async () => {
  let previewImage!: ReturnType<typeof useImagePreview>['previewImage']
  const host = defineComponent(() => {
    previewImage = useImagePreview().previewImage
    return () => h('p')
  })
  const { page } = mountPage(host)
  // `previewImage` is assigned when the page's component is set up, so the test waits for that
  // before calling it.
  await vi.waitFor(() => expect(previewImage).toBeDefined())
  const preview = previewImage(PICTURES, PICTURES[1])
  await vi.waitFor(() => expect(getCounter()).toBe('2 / 3'))
  expect(find('[aria-label=保存图片]')).toBeNull()
  expect(page.hooks.onBackPress[0]()).toBe(true)
  await preview
  await pass(300)
  expect(document.querySelector('.viewer')).toBeNull()
  // The viewer must take its back hook away with it, or the next press of the back button would
  // still be caught.
  expect(page.hooks.onBackPress).toEqual([])
})
