/*
 * Types into two dialogs and checks what their host is told. `open` mounts either of them with one
 * spy for both `confirm` and `update:visible`, so in the list of calls `[false]` is a request to
 * close, and a text is a confirmed name.
 */
import { expect, test, vi } from 'vitest'
import { nextTick, type Component } from 'vue'
import { mountComponent, tap } from '../testing/mount'
import AlbumInputModal from './AlbumInputModal.vue'
import EditModal from './EditModal.vue'

const input = () => document.querySelector<HTMLInputElement>('[role=dialog] input')!
const text = () => document.querySelector('[role=dialog]')!.textContent
function type(value: string) {
  input().value = value
  input().dispatchEvent(new Event('input'))
  return nextTick()
}

async function open(component: Component, props = {}) {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const told = vi.fn()
  const mounted = mountComponent(component, {
    visible: true,
    onConfirm: told,
    onCancel: () => told('cancel'),
    'onUpdate:visible': told,
    ...props,
  })
  await nextTick()
  await nextTick()
  return { told, props: mounted.props as Record<string, unknown> }
}

test('EditModal hands over the trimmed text once', async () => {
  const { told, props } = await open(EditModal, { defaultValue: '客厅', maxlength: 20 })
  expect(document.activeElement).toBe(input())
  await type('   ')
  await tap('确定')
  expect(text()).toContain('内容不能为空')
  expect([input().value, told.mock.calls]).toEqual(['   ', []])
  // The counter includes the spaces and shows 4, but the confirmed text is trimmed to two
  // characters.
  await type(' 阳台 ')
  expect(text()).toContain('4/20')
  await tap('确定')
  // The host hasn't closed the dialog yet. A second tap must not confirm again.
  await tap('确定')
  expect(told.mock.calls).toEqual([[false], ['阳台']])
  props.visible = false
  await nextTick()
  // Opening the dialog again starts from `defaultValue`, not from the last text.
  props.visible = true
  await nextTick()
  expect(input().value).toBe('客厅')
  await tap('取消')
  expect(told.mock.calls.slice(2)).toEqual([[false], ['cancel']])
})

test('AlbumInputModal says what is wrong with a name', async () => {
  const { told, props } = await open(AlbumInputModal, { maxlength: 3, placeholder: '取个名字' })
  await type('  ')
  await tap('创建')
  expect(document.querySelector('[role=alert]')!.textContent).toBe('取个名字')
  // This suggestion has four characters. Choosing it just clears the old message; the limit of 3
  // is checked when the name is created.
  await tap('日常生活')
  expect(document.querySelector('[role=alert]')!.textContent).toBe('')
  await tap('创建')
  expect(document.querySelector('[role=alert]')!.textContent).toBe('名称不能超过 3 个字')
  await tap('清空')
  expect([input().value, document.activeElement]).toEqual(['', input()])
  await type(' 猫 ')
  await tap('创建')
  // While `loading` is on, the cancel button does nothing. The list also shows that this dialog,
  // unlike EditModal, doesn't ask to be closed when it confirms.
  props.loading = true
  await nextTick()
  await tap('取消')
  expect(told.mock.calls).toEqual([['猫']])
})
