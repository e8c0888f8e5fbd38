import { expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import FormField from '../components/forms/FormField.vue'
import SubmitButton from '../components/forms/SubmitButton.vue'
import { storage } from '../shell/storage'
import { mountComponent, tap, unmountAll } from '../testing/mount'
import { useForm } from './useForm'

const sent: string[] = []
let answer: (isSaved: boolean) => void

const Form = defineComponent(() => {
  const { values, errors, isBusy, submit } = useForm({
    start: { name: '' },
    rules: { name: (name) => (name.trim() ? '' : '请输入名字') },
    draft: 'test',
    send: ({ name }) => {
      sent.push(name)
      return new Promise((resolve) => (answer = resolve))
    },
    // The page says that all is well, until the app is swiped away.
    done: () => new Promise(() => {}),
  })
  const field = () =>
    h(FormField, {
      label: '名字',
      error: errors.value.name,
      modelValue: values.name,
      'onUpdate:modelValue': (name: string) => (values.name = name),
    })
  const onSubmit = (event: Event) => (event.preventDefault(), submit(event))
  return () =>
    h('form', { onSubmit }, [field(), h(SubmitButton, { text: '保存', busyText: '保存中', busy: isBusy.value })])
})

function open() {
  const { host } = mountComponent(Form)
  const input = host.querySelector('input')!
  return {
    host,
    input,
    type(text: string) {
      input.value = text
      input.dispatchEvent(new Event('input'))
    },
  }
}

test('a form says at the field what is wrong, is sent once, and keeps what was typed until it has arrived', async () => {
  const { host, input, type } = open()
  expect(host.textContent).not.toContain('请输入名字')
  await tap('保存')
  await vi.waitFor(() => expect(document.activeElement).toBe(input))
  expect(host.textContent).toContain('请输入名字')
  expect(sent).toEqual([])

  type('咪咪')
  await tap('保存')
  await tap('保存中')
  expect(sent).toEqual(['咪咪'])
  answer(false)
  await vi.waitFor(() => expect(host.textContent).not.toContain('保存中'))

  unmountAll()
  const later = open()
  expect(later.input.value).toBe('咪咪')
  await tap('保存')
  answer(true)
  await vi.waitFor(() => expect(storage.keys()).toEqual([]))
  expect(later.host.textContent).toContain('保存中')
})

test.each([
  ['arrives', true, ['旺财']],
  ['is refused', false, ['咪咪', '旺财']],
])(
  'opened again while it is being sent, a form begins anew; when the first %s later, both are right',
  async (_, isSaved, left) => {
    open().type('咪咪')
    await tap('保存')
    unmountAll()
    const next = open()
    expect(next.input.value).toBe('')
    next.type('旺财')
    await vi.waitFor(() => expect(storage.keys()).toHaveLength(2))
    answer(isSaved)
    await vi.waitFor(() => expect(storage.keys()).toHaveLength(left.length))
    for (const name of left) {
      unmountAll()
      expect(open().input.value).toBe(name)
      await tap('保存')
      answer(true)
      await vi.waitFor(() => expect(storage.keys()).toHaveLength(left.length - left.indexOf(name) - 1))
    }
  },
)

test('the next user of the phone does not find a draft', async () => {
  storage.set('user_id', 1)
  open().type('咪咪')
  await vi.waitFor(() => expect(storage.keys()).toHaveLength(2))
  unmountAll()
  storage.set('user_id', 2)
  expect(open().input.value).toBe('')
})
