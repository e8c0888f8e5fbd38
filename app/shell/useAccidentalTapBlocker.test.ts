import { expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import BottomSheet from '../components/dialogs/BottomSheet.vue'
import { mountComponent } from '../testing/mount'
import { navigateBack, navigateTo, startRouter, topPage } from './page-stack'
import PageStack from './PageStack.vue'

/**
 * All buttons of this test are in the same place: one that opens a sheet, one on the sheet that opens the order page,
 * and one there that submits.
 */
const atBottom = { position: 'fixed', inset: 'auto 0 0', height: '80px', width: '100%' }
let submitCount = 0

const product = defineComponent(() => {
  const isOpen = ref(false)
  const button = (onClick: () => void) => h('button', { style: atBottom, onClick })
  return () => [
    button(() => (isOpen.value = true)),
    h(BottomSheet, { open: isOpen.value }, () => button(() => void navigateTo('/order'))),
  ]
})
const order = defineComponent(() => () => h('button', { style: atBottom, onClick: () => submitCount++ }))
/** A page with two sheets. The upper one closes after a tap, the lower one submits. */
const choice = defineComponent(() => {
  const isOpen = ref(true)
  const sheet = (open: boolean, onClick: () => void) =>
    h(BottomSheet, { open }, () => h('button', { style: atBottom, onClick }))
  return () => [sheet(true, () => submitCount++), sheet(isOpen.value, () => (isOpen.value = false))]
})
/** A list where each row has a delete button. */
const list = defineComponent(() => {
  const rows = ref([1, 2, 3, 4])
  const remove = (row: number) => void (rows.value = rows.value.filter((otherRow) => otherRow !== row))
  const createDeleteButton = (key: number) =>
    h('button', { key, style: atBottom, ariaLabel: '删除', onClick: () => remove(key) })
  return () => [h('i', rows.value.length), ...rows.value.map(createDeleteButton)]
})
/** A list where each row submits. The button below adds a row. */
const growing = defineComponent(() => {
  const rows = ref(0)
  const row = (key: number) =>
    h('button', { key, style: { height: '80px', width: '100%' }, onClick: () => submitCount++ })
  return () =>
    h('div', { style: { ...atBottom, height: '', top: `calc(100vh - 80px)` } }, [
      ...Array.from({ length: rows.value }, (_, key) => row(key)),
      h('button', { key: 'more', style: { height: '80px', width: '100%' }, onClick: () => rows.value++ }),
    ])
})
const end = defineComponent(
  () => () => h('button', { style: atBottom, ariaLabel: '返回', onClick: () => void navigateBack() }),
)
/** A page that closes after a tap. In the same place, the page below has a button that submits. */
const saving = defineComponent(() => () => h('button', { style: atBottom, onClick: () => void navigateBack() }))

/** Time of the next tap in ms. It is simulated, because real taps could be too slow on a busy machine. */
let time = 0
/** Taps whatever is at the bottom of the screen. */
function tap() {
  const at = { clientX: 100, clientY: innerHeight - 40 }
  const click = new MouseEvent('click', { ...at, detail: 1, bubbles: true, cancelable: true })
  Object.defineProperty(click, 'timeStamp', { value: time })
  document.elementFromPoint(at.clientX, at.clientY)!.dispatchEvent(click)
}
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

test('ignores the second tap of a double tap if the first one has changed the screen, except for the same icon after "back"', async () => {
  submitCount = 0
  history.replaceState(null, '', '/')
  const pages = { product, order, choice, list, growing, end, saving }
  const routes = Object.entries(pages).map(([path, page]) => ({
    path,
    title: '',
    loadComponent: async () => ({ default: page }),
  }))
  await startRouter(routes, { entry: '/product' })
  const { host } = mountComponent(PageStack)
  host.style.height = '100vh'
  await vi.waitFor(() => expect(host.querySelector('button')).toBeTruthy())

  /** Taps several times. By default the taps are so slow that a new page has slid in before the next tap. */
  async function tapTimes(count: number, interval = 400) {
    time += 1000
    for (let left = count; left; left--, time += interval) {
      tap()
      await wait(interval)
    }
    return [topPage()!.route, submitCount]
  }
  const doubleTap = () => tapTimes(2)
  // The first double tap only opens the sheet, and the second only opens the order page. The third one submits twice,
  // because the screen doesn't change.
  expect(await doubleTap()).toEqual(['product', 0])
  expect(await doubleTap()).toEqual(['order', 0])
  expect(await doubleTap()).toEqual(['order', 2])

  await navigateTo('/choice')
  await wait(500)
  expect(await doubleTap()).toEqual(['choice', 2])
  expect(await tapTimes(1)).toEqual(['choice', 3])

  await navigateTo('/list')
  await wait(500)
  await tapTimes(3, 180)
  expect([...host.querySelectorAll('i')].at(-1)!.textContent).toBe('3')

  await navigateTo('/growing')
  await wait(500)
  expect(await doubleTap()).toEqual(['growing', 3])
  await navigateBack()
  await wait(500)

  for (const apart of [180, 400]) {
    for (let pages = 3; pages; pages--) await navigateTo('/end')
    await wait(400)
    expect(await tapTimes(3, apart)).toEqual(['list', 3])
  }

  await navigateTo('/order')
  await navigateTo('/saving')
  await wait(400)
  expect(await doubleTap()).toEqual(['order', 3])
})
