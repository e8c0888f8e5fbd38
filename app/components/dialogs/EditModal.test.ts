/*
 * Follows one editing session from the first focus to reopening: invalid texts, a valid one, the
 * wait for the parent, and the reset to the initial text.
 */
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent, tapButton } from '../../testing/mount'
import EditModal from './EditModal.vue'

const input = () => document.querySelector<HTMLInputElement>('[role=dialog] input')!
const getErrorMessage = () => document.querySelector('[role=alert]')?.textContent
function type(value: string) {
  input().value = value
  input().dispatchEvent(new Event('input'))
  return nextTick()
}

test('emits a valid text once, and keeps the entered text until the parent closes the dialog', async () => {
  const listener = vi.fn()
  const { props } = mountComponent(EditModal, {
    visible: true,
    initialValue: '客厅',
    maxlength: 3,
    quickTags: ['很长的名字'],
    loading: false,
    onConfirm: listener,
    onCancel: () => listener('cancel'),
  })
  await expect.poll(() => document.activeElement).toBe(input())
  await type('   ')
  await tapButton('确定')
  expect(getErrorMessage()).toBe('内容不能为空')
  // The tag has five characters, above the limit of three. Choosing it clears the old message, and
  // the length is checked only on confirming.
  await tapButton('很长的名字')
  expect(getErrorMessage()).toBeUndefined()
  await tapButton('确定')
  expect(getErrorMessage()).toBe('名称不能超过 3 个字')
  await tapButton('清空')
  expect([input().value, document.activeElement]).toEqual(['', input()])
  await type(' 猫 ')
  await tapButton('确定')
  props.loading = true
  await nextTick()
  // While `loading` is true, both buttons are ignored. The emitted text is trimmed, but the field
  // keeps its spaces.
  await tapButton('确定')
  await tapButton('取消')
  expect(listener.mock.calls).toEqual([['猫']])
  expect(input().value).toBe(' 猫 ')

  for (const visible of [false, true]) {
    props.visible = visible
    await nextTick()
  }
  expect(input().value).toBe('客厅')
})
