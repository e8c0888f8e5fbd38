/*
 * Asks questions through two dialogs and checks which answers come back, and in which order. A
 * dialog is opened by `show()`, which gives a promise in ConfirmModal and takes callbacks in both,
 * or by the `visible` prop of its host. The `told` spy collects the events for the host in one
 * list, so that their order can be compared. Fake timers let a test stop while a dialog is fading
 * out.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent, tap } from '../testing/mount'
import ConfirmModal from './ConfirmModal.vue'
import CustomConfirm from './CustomConfirm.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * A dialog that fades out is still in the document. Layers with a `leave` class are skipped, so
 * this returns `null` as soon as the closing starts.
 */
const dialog = () => document.querySelector<HTMLElement>('.modal-layer:not([class*=leave]) [role=dialog]')
const buttons = () => [...dialog()!.querySelectorAll('button')].map((button) => button.textContent)
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
async function tapOutside() {
  const mask = dialog()!.parentElement!
  mask.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  mask.click()
  await nextTick()
}

function mountConfirm(props = {}) {
  const told = vi.fn()
  const { instance, props: given } = mountComponent(ConfirmModal, {
    onConfirm: () => told('confirm'),
    onCancel: () => told('cancel'),
    'onUpdate:visible': (visible: boolean) => told(visible),
    ...props,
  })
  return {
    show: instance.show as (options?: object) => Promise<boolean>,
    told,
    props: given as Record<string, unknown>,
  }
}

test.each([
  ['确定', true],
  ['取消', false],
])('show() answers after "%s"', async (button, confirmed) => {
  const { show, told } = mountConfirm()
  const order: unknown[] = []
  const answer = show({
    success: (outcome: unknown) => order.push(outcome),
    complete: (outcome: unknown) => order.push(outcome),
  }).then((value) => order.push(value))
  await nextTick()
  expect(dialog()!.querySelector('h2')).toBeNull()
  expect(buttons()).toEqual(['取消', '确定'])
  await tap(button)
  await answer
  const outcome = { confirm: confirmed, cancel: !confirmed }
  // Both callbacks get the outcome before the promise resolves. The host gets no events for a
  // question that was asked with `show()`.
  expect(order).toEqual([outcome, outcome, confirmed])
  expect(dialog()).toBeNull()
  expect(told).not.toHaveBeenCalled()
})

test('the next question, asked at once or while the last one fades, keeps its texts and gets its own answer', async () => {
  const { show } = mountConfirm()
  let second: Promise<boolean> | undefined
  // The second question is asked inside the callback of the first, while that one is still being
  // answered. Closing the first must not take the title or the answer of the second.
  void show({ title: '一', success: () => (second = show({ title: '二' })) })
  await nextTick()
  await tap('确定')
  expect(dialog()!.querySelector('h2')!.textContent).toBe('二')
  await tap('取消')
  expect(await second).toBe(false)

  // The last dialog is still fading after 200 ms. Another 1000 ms take the test past the end of
  // that fade, which must not remove the third question.
  await pass(200)
  const third = show({ title: '三' })
  await pass(1000)
  expect(dialog()!.querySelector('h2')!.textContent).toBe('三')
  await tap('确定')
  expect(await third).toBe(true)
})

test('without a cancel button only a tap outside can decline', async () => {
  const { show, props } = mountConfirm()
  const answer = show({ showCancel: false })
  await nextTick()
  expect(buttons()).toEqual(['确定'])
  props.maskClosable = false
  await nextTick()
  await tapOutside()
  dialog()!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  expect(dialog()).toBeTruthy()
  props.maskClosable = true
  await nextTick()
  await tapOutside()
  expect(await answer).toBe(false)
})

test('driven by its host it stays until the host closes it', async () => {
  const { told, props } = mountConfirm({ visible: true, title: '删除' })
  await nextTick()
  await tap('确定')
  // While `loading` is on, neither button nor a tap outside emits anything, so the list still has
  // just the first confirmation.
  props.loading = true
  await nextTick()
  await tap('确定')
  await tap('取消')
  await tapOutside()
  expect(told.mock.calls).toEqual([['confirm']])
  props.loading = false
  await nextTick()
  await tap('取消')
  // Cancelling first asks the host to close, with `false`, and then emits `cancel`. Confirming
  // doesn't ask, so the dialog stays until the host closes it.
  expect(told.mock.calls).toEqual([['confirm'], [false], ['cancel']])
  expect(dialog()).toBeTruthy()
})

test('with `check` each opening wants its own tick', async () => {
  const { told, props } = mountConfirm({ visible: true, check: true })
  const tick = () => dialog()!.querySelector('input')!
  await nextTick()
  await tap('确定')
  expect(told).not.toHaveBeenCalled()
  tick().click()
  await tap('确定')
  expect(told).toHaveBeenCalledOnce()
  props.visible = false
  await pass(400)
  props.visible = true
  await pass(400)
  expect(tick().checked).toBe(false)
  await tap('确定')
  expect(told).toHaveBeenCalledOnce()
})

test('CustomConfirm calls back, then tells its host', async () => {
  const told = vi.fn()
  const { instance } = mountComponent(CustomConfirm, {
    onConfirm: () => told('confirm'),
    onCancel: () => told('cancel'),
    onClose: () => told('close'),
  })
  const show = instance.show as (options?: object) => void
  show({ onConfirm: () => told('onConfirm'), onCancel: () => told('onCancel') })
  await nextTick()
  await tapOutside()
  expect(told).not.toHaveBeenCalled()
  await tap('取消')
  // This call passes no callbacks. Those of the first call must not run again, so the list ends
  // with `confirm` and `close`.
  show({ content: '再来一次' })
  await nextTick()
  await tap('确定')
  expect(told.mock.calls.flat()).toEqual(['onCancel', 'cancel', 'close', 'confirm', 'close'])
  expect(dialog()).toBeNull()
})
