import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { mountComponent, mountPage, unmountAll } from '../../testing/mount'
import ImagePreview from './ImagePreview.vue'
import { useImagePreview } from './useImagePreview'

const PICTURES = ['a', 'b', 'c'].map(
  (text) => `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" id="${text}"/>`,
)

beforeEach(() => {
  vi.useFakeTimers()
  // Made-up fingers cannot be captured.
  vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {})
})
afterEach(() => {
  unmountAll()
  vi.useRealTimers()
})

const find = (selector: string) => document.querySelector<HTMLElement>(`.viewer ${selector}`)
const count = () => find('header p')?.textContent
const toolbar = () => !document.querySelector('.viewer')!.classList.contains('bare')
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

async function open(props = {}) {
  const heard = { onClose: vi.fn(), onSave: vi.fn(), onLongpress: vi.fn() }
  const mounted = mountComponent(ImagePreview, { visible: true, images: PICTURES, initialIndex: 0, ...heard, ...props })
  await pass(0)
  return { ...heard, ...mounted }
}

async function finger(type: 'down' | 'move' | 'up', x: number, y = 400, pointerId = 1) {
  const event = new PointerEvent(`pointer${type}`, { pointerId, clientX: x, clientY: y, bubbles: true })
  Object.defineProperty(event, 'timeStamp', { value: performance.now() })
  find('.pages')!.dispatchEvent(event)
  await nextTick()
}
async function tap() {
  await finger('down', 200)
  await pass(50)
  await finger('up', 200)
}
async function drag(from: number, to: number, milliseconds = 400) {
  await finger('down', from)
  await pass(milliseconds)
  await finger('move', to)
  await finger('up', to)
}
async function pinch(from: number, to: number) {
  await finger('down', 200 - from / 2, 400, 1)
  await finger('down', 200 + from / 2, 400, 2)
  await finger('move', 200 - to / 2, 400, 1)
  await finger('move', 200 + to / 2, 400, 2)
}
const release = async () => {
  await finger('up', 0, 0, 1)
  await finger('up', 0, 0, 2)
}
const zoom = () => {
  const [scale, x, y] = ['a', 'e', 'f'].map(
    (part) => new DOMMatrix(find(`.page[aria-hidden=false] img`)!.style.transform)[part as 'a'],
  )
  return [scale, x, y]
}

test('a swipe turns the page, a short one and one past the end do not', async () => {
  await open()
  await drag(300, 250)
  expect(count()).toBe('1 / 3')
  await drag(100, 300)
  expect(count()).toBe('1 / 3')
  await drag(300, 100)
  expect(count()).toBe('2 / 3')
  await drag(300, 250, 60)
  expect(count()).toBe('3 / 3')
  expect(find('.dots')).not.toBeNull()
})

test('of thousands of pictures it draws those near the one on show', async () => {
  await open({ images: Array.from({ length: 3000 }, (_, place) => `${PICTURES[0]}#${place}`), initialIndex: 1500 })
  await drag(300, 100)
  expect(count()).toBe('1502 / 3000')
  const drawn = [...document.querySelectorAll('.viewer img')].map((image) => image.getAttribute('src')!.split('#')[1])
  expect(drawn).toEqual(['1499', '1500', '1501', '1502', '1503'])
})

test('a pinch zooms between 0.5 and 5, and what is hardly larger fits again', async () => {
  await open()
  await pinch(100, 20)
  expect(zoom()[0]).toBe(0.5)
  await release()
  expect(zoom()).toEqual([1, 0, 0])
  await pinch(20, 300)
  expect(zoom()[0]).toBe(5)
  await release()
  expect(zoom()[0]).toBe(5)

  await drag(300, 100)
  expect(count()).toBe('1 / 3')
  expect(zoom()).toEqual([5, -200, 0])
  await drag(380, -4000)
  expect(zoom()[1]).toBe(-2 * innerWidth)
})

test('a double tap zooms in and out again; each tap turns the toolbar over', async () => {
  await open()
  await tap()
  expect(toolbar()).toBe(false)
  await pass(299)
  await tap()
  expect(toolbar()).toBe(true)
  expect(zoom()).toEqual([2.5, 0, 0])
  await tap()
  await tap()
  expect(zoom()).toEqual([1, 0, 0])
  await pass(351)
  await tap()
  expect(zoom()).toEqual([1, 0, 0])
})

test('the toolbar hides after 3 s, and 3 s after each new page', async () => {
  await open()
  await pass(2900)
  await drag(300, 100, 50)
  await pass(2900)
  expect(toolbar()).toBe(true)
  await pass(100)
  expect(toolbar()).toBe(false)
})

test('a still finger asks for the menu after 800 ms; movement or a second finger calls it off', async () => {
  const { onLongpress } = await open({ initialIndex: 1 })
  await finger('down', 200)
  await finger('move', 206)
  await pass(900)
  await finger('up', 206)
  await pinch(100, 100)
  await pass(900)
  await release()
  expect(onLongpress).not.toHaveBeenCalled()
  await finger('down', 200)
  await finger('move', 204)
  await pass(800)
  expect(onLongpress).toHaveBeenCalledExactlyOnceWith(1)
})

test('it saves the picture on show, survives its deletion and starts afresh when opened again', async () => {
  const { props, onSave, onClose } = await open({ initialIndex: 2 })
  find('[aria-label=保存图片]')!.click()
  expect(onSave).toHaveBeenCalledWith(PICTURES[2], 2)
  props.images = PICTURES.slice(0, 2)
  await nextTick()
  expect(count()).toBe('2 / 2')
  expect(find('.page[aria-hidden=false] img')!.getAttribute('src')).toBe(PICTURES[1])

  find('[aria-label=关闭]')!.click()
  expect(onClose).toHaveBeenCalledOnce()
  expect(count()).toBe('2 / 2')
  Object.assign(props, { visible: false })
  await pass(300)
  expect(document.querySelector('.viewer')).toBeNull()
  Object.assign(props, { visible: true, images: PICTURES.slice(0, 1), initialIndex: 0 })
  await nextTick()
  expect(count()).toBe('1 / 1')
  expect(find('.dots')).toBeNull()
})

test('opened by a call, it starts at the picture tapped and settles when "back" closes it', async () => {
  let previewImage!: ReturnType<typeof useImagePreview>['previewImage']
  const host = defineComponent(() => {
    previewImage = useImagePreview().previewImage
    return () => h('p')
  })
  const { page } = mountPage(host)
  await vi.waitFor(() => expect(previewImage).toBeDefined())
  const closed = previewImage(PICTURES, PICTURES[1])
  await vi.waitFor(() => expect(count()).toBe('2 / 3'))
  expect(find('[aria-label=保存图片]')).toBeNull()
  expect(page.hooks.backPress[0]()).toBe(true)
  await closed
  await pass(300)
  expect(document.querySelector('.viewer')).toBeNull()
  expect(page.hooks.backPress).toEqual([])
})
