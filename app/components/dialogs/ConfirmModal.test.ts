/*
 * Checks when the confirmation dialog may be cancelled or confirmed. `open` mounts it visible with
 * one listener for both events, and returns the props so that a test can change them while the
 * dialog is mounted.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent, tapButton } from '../../testing/mount'
import ConfirmModal from './ConfirmModal.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Skips a layer that is still fading out, so the result is the dialog in use.
 */
const dialog = () => document.querySelector<HTMLElement>('.modal-layer:not([class*=leave]) [role=dialog]')!
async function tapOutside() {
  const mask = dialog().parentElement!
  // A tap outside needs both events on the mask, the press and the click.
  mask.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  mask.click()
  await nextTick()
}

async function open(dialogProps = {}) {
  const listener = vi.fn()
  const { props } = mountComponent(ConfirmModal, {
    visible: true,
    onConfirm: () => listener('confirm'),
    onCancel: () => listener('cancel'),
    ...dialogProps,
  })
  await nextTick()
  return { listener, props: props as Record<string, unknown> }
}

test('without a cancel button, only a tap outside can cancel', async () => {
  const { listener, props } = await open({ showCancel: false, maskClosable: false })
  expect(dialog().querySelectorAll('button')).toHaveLength(1)
  await tapOutside()
  // With neither a cancel button nor a closable mask, Escape must not cancel either.
  dialog().dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  expect(listener).not.toHaveBeenCalled()
  props.maskClosable = true
  await nextTick()
  await tapOutside()
  expect(listener).toHaveBeenCalledExactlyOnceWith('cancel')
})

test('with `check`, the user must tick the box each time the dialog opens', async () => {
  const { listener, props } = await open({ check: true })
  await tapButton('确定')
  expect(listener).not.toHaveBeenCalled()
  dialog().querySelector('input')!.click()
  await tapButton('确定')
  expect(listener).toHaveBeenCalledOnce()
  // Closes and reopens the dialog, with time for each animation. The tick must be gone, so the
  // next tap on confirm adds no call.
  for (const visible of [false, true]) {
    props.visible = visible
    await vi.advanceTimersByTimeAsync(400)
  }
  await tapButton('确定')
  expect(listener).toHaveBeenCalledOnce()
})
