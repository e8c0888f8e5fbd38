import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent, tap } from '../../testing/mount'
import ConfirmModal from './ConfirmModal.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const dialog = () => document.querySelector<HTMLElement>('.modal-layer:not([class*=leave]) [role=dialog]')!
async function tapOutside() {
  const mask = dialog().parentElement!
  mask.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  mask.click()
  await nextTick()
}

async function open(looks = {}) {
  const told = vi.fn()
  const { props } = mountComponent(ConfirmModal, {
    visible: true,
    onConfirm: () => told('confirm'),
    onCancel: () => told('cancel'),
    ...looks,
  })
  await nextTick()
  return { told, props: props as Record<string, unknown> }
}

test('without a cancel button only a tap outside can decline', async () => {
  const { told, props } = await open({ showCancel: false, maskClosable: false })
  expect(dialog().querySelectorAll('button')).toHaveLength(1)
  await tapOutside()
  dialog().dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  expect(told).not.toHaveBeenCalled()
  props.maskClosable = true
  await nextTick()
  await tapOutside()
  expect(told).toHaveBeenCalledExactlyOnceWith('cancel')
})

test('with `check` each opening wants its own tick', async () => {
  const { told, props } = await open({ check: true })
  await tap('确定')
  expect(told).not.toHaveBeenCalled()
  dialog().querySelector('input')!.click()
  await tap('确定')
  expect(told).toHaveBeenCalledOnce()
  for (const visible of [false, true]) {
    props.visible = visible
    await vi.advanceTimersByTimeAsync(400)
  }
  await tap('确定')
  expect(told).toHaveBeenCalledOnce()
})
