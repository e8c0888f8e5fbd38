import { cdp } from 'vitest/browser'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { mountPage, tap } from '../../testing/mount'
import BottomSheet from './BottomSheet.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const sheet = () => document.querySelector<HTMLElement>('[role=dialog]')
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
const key = (name: string, options = {}) =>
  document.activeElement!.dispatchEvent(
    new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...options }),
  )

/** A page with a button that opens a sheet of two fields. */
async function openSheet(props = {}) {
  const open = ref(false)
  const told: string[] = []
  const page = defineComponent(() => () => [
    h('button', { onClick: () => (open.value = true) }, '打开'),
    h(
      BottomSheet,
      {
        open: open.value,
        title: '喂食',
        cancelText: '取消',
        confirmText: '确定',
        onCancel: () => (told.push('cancel'), (open.value = false)),
        onConfirm: () => told.push('confirm'),
        onClosed: () => told.push('closed'),
        ...props,
      },
      () => h('input'),
    ),
  ])
  const mounted = mountPage(page)
  await pass(0)
  document.querySelector('button')!.focus()
  await tap('打开')
  return { ...mounted, open, told }
}

test('holds the focus while it is open and gives it back', async () => {
  const { told } = await openSheet()
  await pass(20)
  expect(document.activeElement).toBe(sheet())
  key('Tab', { shiftKey: true })
  expect(document.activeElement!.tagName).toBe('INPUT')
  key('Tab')
  expect(document.activeElement!.textContent).toBe('取消')
  key('Escape', { isComposing: true })
  expect(told).toEqual([])
  key('Escape')
  await nextTick()
  expect(document.activeElement!.textContent).toBe('打开')
  await pass(299)
  expect(told).toEqual(['cancel'])
  await pass(1)
  expect(told).toEqual(['cancel', 'closed'])
})

test("the phone's back closes it before it leaves the page", async () => {
  const { page, told } = await openSheet()
  const back = () => page.hooks.backPress.some((hook) => hook() === true)
  expect(back()).toBe(true)
  await nextTick()
  expect(told).toEqual(['cancel'])
  expect(back()).toBe(false)
})

test.each([
  ['a tap outside closes it', {}, ['cancel']],
  ['unless that was ruled out', { maskClosable: false }, []],
])('%s', async (_, props, expected) => {
  const { told } = await openSheet(props)
  const mask = sheet()!.parentElement!
  mask.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  mask.click()
  sheet()!.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  mask.click()
  expect(told).toEqual(expected)
})

test('a pull on its top closes it, a short one lets it spring back', async () => {
  const { told } = await openSheet()
  const top = sheet()!.querySelector<HTMLElement>('header')!
  top.setPointerCapture = () => {}
  const pull = async (distance: number) => {
    for (const [type, clientY] of [
      ['pointerdown', 0],
      ['pointermove', distance],
      ['pointerup', distance],
    ] as const) {
      top.dispatchEvent(new PointerEvent(type, { clientY, bubbles: true }))
      // Safari tells one after a mouse's pull.
      if (type === 'pointerup') top.querySelector<HTMLElement>('.confirm')!.click()
      await pass(300)
    }
  }
  await pull(20)
  expect([told, sheet()!.style.getPropertyValue('--pulled')]).toEqual([[], '0px'])
  await pull(400)
  expect(told[0]).toBe('cancel')
})

test('opened again while it closes, it first reports that closing', async () => {
  const { open, told } = await openSheet()
  open.value = false
  await pass(100)
  open.value = true
  await pass(1000)
  expect(told).toEqual(['closed'])
  expect(sheet()).toBeTruthy()
})

test('the second of two quick taps neither closes what the first one opened nor reaches the page', async () => {
  const { open } = await openSheet()
  open.value = false
  await pass(400)
  vi.useRealTimers()
  const button = document.querySelector('button')!
  const heard = vi.fn()
  button.addEventListener('click', heard)
  const { left, top } = button.getBoundingClientRect()
  // Its own times: on a busy machine quick taps would arrive as slow ones.
  const start = Date.now() / 1000
  const touch = (type: 'touchStart' | 'touchEnd', seconds: number) =>
    cdp().send('Input.dispatchTouchEvent', {
      type,
      touchPoints: type === 'touchStart' ? [{ x: left + 5, y: top + 5 }] : [],
      timestamp: start + seconds,
    })
  for (const tap of [0, 0.12]) {
    await touch('touchStart', tap)
    await touch('touchEnd', tap + 0.05)
  }
  expect(heard).toHaveBeenCalledOnce()
  expect(open.value).toBe(true)
})
