/*
 * Tests the sheet from the outside, on a page whose button opens it as a user would. The page owns
 * the `open` state: the sheet only asks to be closed by `cancel`, the page then sets `open` to
 * false, and `closed` follows after the closing animation of 300 ms. Most tests move fake time by
 * `pass` and compare the list of events. The last one uses real time and touches sent by the
 * browser.
 */
import { cdp } from 'vitest/browser'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { mountPage, tapButton } from '../../testing/mount'
import BottomSheet from './BottomSheet.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const sheet = () => document.querySelector<HTMLElement>('[role=dialog]')
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
/**
 * Events created by a script don't move the focus by themselves, so a change of focus after Tab
 * comes from the sheet's own handler.
 */
const key = (name: string, options = {}) =>
  document.activeElement!.dispatchEvent(
    new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...options }),
  )

/** Mounts a page whose button opens a sheet with an input, and taps that button. */
async function openSheet(props = {}) {
  const open = ref(false)
  const events: string[] = []
  const page = defineComponent(() => () => [
    h('button', { onClick: () => (open.value = true) }, '打开'),
    h(
      BottomSheet,
      {
        open: open.value,
        title: '喂食',
        cancelText: '取消',
        confirmText: '确定',
        onCancel: () => (events.push('cancel'), (open.value = false)),
        onConfirm: () => events.push('confirm'),
        onClosed: () => events.push('closed'),
        ...props,
      },
      () => h('input'),
    ),
  ])
  const mounted = mountPage(page)
  await pass(0)
  // Gives the sheet an element to which it can return the focus.
  document.querySelector('button')!.focus()
  await tapButton('打开')
  return { ...mounted, open, events }
}

test('keeps the focus inside while it is open, and restores it after closing', async () => {
  const { events } = await openSheet()
  await pass(20)
  expect(document.activeElement).toBe(sheet())
  // The sheet itself has the focus, so going back wraps round to the last element, the input. Tab
  // then wraps to the first button.
  key('Tab', { shiftKey: true })
  expect(document.activeElement!.tagName).toBe('INPUT')
  key('Tab')
  expect(document.activeElement!.textContent).toBe('取消')
  // During text composition, Escape belongs to the input method and must not close the sheet.
  key('Escape', { isComposing: true })
  expect(events).toEqual([])
  key('Escape')
  await nextTick()
  expect(document.activeElement!.textContent).toBe('打开')
  await pass(299)
  expect(events).toEqual(['cancel'])
  await pass(1)
  expect(events).toEqual(['cancel', 'closed'])
})

test("the phone's back button closes the sheet before it leaves the page", async () => {
  const { page, events } = await openSheet()
  // A hook that returns true has handled the press. If none does, the page itself would be left.
  const back = () => page.hooks.onBackPress.some((hook) => hook() === true)
  expect(back()).toBe(true)
  await nextTick()
  expect(events).toEqual(['cancel'])
  expect(back()).toBe(false)
})

test.each([
  ['a tap outside closes the sheet', {}, ['cancel']],
  ['a tap outside does nothing if `maskClosable` is false', { maskClosable: false }, []],
])('%s', async (_, props, expected) => {
  const { events } = await openSheet(props)
  const mask = sheet()!.parentElement!
  mask.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  mask.click()
  // This press starts inside the sheet and ends on the mask, as when text is selected too far. It
  // must not count as a tap outside.
  sheet()!.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  mask.click()
  expect(events).toEqual(expected)
})

test('closes when it is pulled down, but moves back after a short pull', async () => {
  const { events } = await openSheet()
  const top = sheet()!.querySelector<HTMLElement>('header')!
  top.setPointerCapture = () => {}
  const pull = async (distance: number) => {
    for (const [type, clientY] of [
      ['pointerdown', 0],
      ['pointermove', distance],
      ['pointerup', distance],
    ] as const) {
      top.dispatchEvent(new PointerEvent(type, { clientY, bubbles: true }))
      // Safari sends a click after a pull with the mouse.
      if (type === 'pointerup') top.querySelector<HTMLElement>('.confirm')!.click()
      await pass(300)
    }
  }
  // The empty list also proves that the click on the confirm button, sent after the release, was
  // ignored.
  await pull(20)
  expect([events, sheet()!.style.getPropertyValue('--pulled')]).toEqual([[], '0px'])
  await pull(400)
  expect(events[0]).toBe('cancel')
})

test('emits `closed` first if it is opened again while it closes', async () => {
  const { open, events } = await openSheet()
  open.value = false
  // The sheet is a third of the way through closing, so `closed` has not been emitted yet.
  await pass(100)
  open.value = true
  await pass(1000)
  expect(events).toEqual(['closed'])
  expect(sheet()).toBeTruthy()
})

test('ignores the second of two quick taps, which must not close the new sheet or reach the page', async () => {
  const { open } = await openSheet()
  open.value = false
  // Waits longer than the closing animation, so that the old sheet can't catch the taps.
  await pass(400)
  vi.useRealTimers()
  const button = document.querySelector('button')!
  const clickListener = vi.fn()
  button.addEventListener('click', clickListener)
  const { left, top } = button.getBoundingClientRect()
  // Sets the time of each event, because taps may arrive too slowly on a busy machine.
  const start = Date.now() / 1000
  const touch = (type: 'touchStart' | 'touchEnd', seconds: number) =>
    cdp().send('Input.dispatchTouchEvent', {
      type,
      touchPoints: type === 'touchStart' ? [{ x: left + 5, y: top + 5 }] : [],
      timestamp: start + seconds,
    })
  // The second tap starts 120 ms after the first, at the same place, where the new sheet's mask
  // may already be.
  for (const tap of [0, 0.12]) {
    await touch('touchStart', tap)
    await touch('touchEnd', tap + 0.05)
  }
  expect(clickListener).toHaveBeenCalledOnce()
  expect(open.value).toBe(true)
})
