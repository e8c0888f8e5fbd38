import { expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import BottomSheet from '../components/dialogs/BottomSheet.vue'
import { mountComponent } from '../testing/mount'
import { navigateBack, navigateTo, startPages, topPage } from './page-stack'
import PageStack from './PageStack.vue'

/** Everything lies in the same place: a button to buy, on the sheet that it opens the same, then one to submit. */
const here = { position: 'fixed', inset: 'auto 0 0', height: '80px', width: '100%' }
let submitted = 0

const product = defineComponent(() => {
  const isOpen = ref(false)
  const button = (onClick: () => void) => h('button', { style: here, onClick })
  return () => [
    button(() => (isOpen.value = true)),
    h(BottomSheet, { open: isOpen.value }, () => button(() => void navigateTo('/order'))),
  ]
})
const order = defineComponent(() => () => h('button', { style: here, onClick: () => submitted++ }))
/** A sheet that submits, under one that a choice closes. */
const choice = defineComponent(() => {
  const isOpen = ref(true)
  const sheet = (open: boolean, onClick: () => void) =>
    h(BottomSheet, { open }, () => h('button', { style: here, onClick }))
  return () => [sheet(true, () => submitted++), sheet(isOpen.value, () => (isOpen.value = false))]
})
/** Rows, each with a bin. */
const list = defineComponent(() => {
  const rows = ref([1, 2, 3, 4])
  const remove = (row: number) => void (rows.value = rows.value.filter((one) => one !== row))
  const bin = (key: number) => h('button', { key, style: here, ariaLabel: '删除', onClick: () => remove(key) })
  return () => [h('i', rows.value.length), ...rows.value.map(bin)]
})
/** Rows that submit, and a button for more of them below. */
const growing = defineComponent(() => {
  const rows = ref(0)
  const row = (key: number) =>
    h('button', { key, style: { height: '80px', width: '100%' }, onClick: () => submitted++ })
  return () =>
    h('div', { style: { ...here, height: '', top: `calc(100vh - 80px)` } }, [
      ...Array.from({ length: rows.value }, (_, key) => row(key)),
      h('button', { key: 'more', style: { height: '80px', width: '100%' }, onClick: () => rows.value++ }),
    ])
})
const end = defineComponent(
  () => () => h('button', { style: here, ariaLabel: '返回', onClick: () => void navigateBack() }),
)
/** Gives way to what lies beneath, where the same button submits. */
const saving = defineComponent(() => () => h('button', { style: here, onClick: () => void navigateBack() }))

/** When a finger taps, in ms. On a busy machine more time may pass until the page has moved. */
let time = 0
/** A finger on the lower edge: whatever lies there gets it. */
function tap() {
  const at = { clientX: 100, clientY: innerHeight - 40 }
  const click = new MouseEvent('click', { ...at, detail: 1, bubbles: true, cancelable: true })
  Object.defineProperty(click, 'timeStamp', { value: time })
  document.elementFromPoint(at.clientX, at.clientY)!.dispatchEvent(click)
}
const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))

test('the second of two quick taps is not for what the first one opened or uncovered; on the way back it counts', async () => {
  submitted = 0
  history.replaceState(null, '', '/')
  const pages = { product, order, choice, list, growing, end, saving }
  const routes = Object.entries(pages).map(([path, page]) => ({
    path,
    title: '',
    page: async () => ({ default: page }),
  }))
  await startPages(routes, { entry: '/product' })
  const { host } = mountComponent(PageStack)
  host.style.height = '100vh'
  await vi.waitFor(() => expect(host.querySelector('button')).toBeTruthy())

  /** A slow one, if nothing else is said: what the first tap opens has slid in by the second. */
  async function taps(count: number, apart = 400) {
    time += 1000
    for (let left = count; left; left--, time += apart) {
      tap()
      await pause(apart)
    }
    return [topPage()!.route, submitted]
  }
  const doubleTap = () => taps(2)
  // The sheet, and nothing bought from it; the order, and nothing submitted; then whatever the page itself makes of two.
  expect(await doubleTap()).toEqual(['product', 0])
  expect(await doubleTap()).toEqual(['order', 0])
  expect(await doubleTap()).toEqual(['order', 2])

  await navigateTo('/choice')
  await pause(500)
  expect(await doubleTap()).toEqual(['choice', 2])
  expect(await taps(1)).toEqual(['choice', 3])

  await navigateTo('/list')
  await pause(500)
  await taps(3, 180)
  expect([...host.querySelectorAll('i')].at(-1)!.textContent).toBe('3')

  await navigateTo('/growing')
  await pause(500)
  expect(await doubleTap()).toEqual(['growing', 3])
  await navigateBack()
  await pause(500)

  for (const apart of [180, 400]) {
    for (let pages = 3; pages; pages--) await navigateTo('/end')
    await pause(400)
    expect(await taps(3, apart)).toEqual(['list', 3])
  }

  await navigateTo('/order')
  await navigateTo('/saving')
  await pause(400)
  expect(await doubleTap()).toEqual(['order', 3])
})
