import { expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import FormField from '../components/forms/FormField.vue'
import SubmitButton from '../components/forms/SubmitButton.vue'
import { storage } from '../shell/storage'
import { mountComponent, tapButton, unmountAll } from '../testing/mount'
import { useForm } from './useForm'

const sent: string[] = []
let finishSending: (isSaved: boolean) => void

const Form = defineComponent(() => {
  const { values, errors, isBusy, submit } = useForm({
    initialValues: { name: '' },
    rules: { name: (name) => (name.trim() ? '' : '请输入名字') },
    draftName: 'test',
    send: ({ name }) => {
      sent.push(name)
      return new Promise((resolve) => (finishSending = resolve))
    },
    // Never resolves, like a page that shows "Saved" until the user closes the app.
    onSent: () => new Promise(() => {}),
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

function openForm() {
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

test('shows an error at the field, sends the form once, and stores the draft until it is sent', async () => {
  const { host, input, type } = openForm()
  expect(host.textContent).not.toContain('请输入名字')
  await tapButton('保存')
  await vi.waitFor(() => expect(document.activeElement).toBe(input))
  expect(host.textContent).toContain('请输入名字')
  expect(sent).toEqual([])

  type('咪咪')
  await tapButton('保存')
  await tapButton('保存中')
  expect(sent).toEqual(['咪咪'])
  finishSending(false)
  await vi.waitFor(() => expect(host.textContent).not.toContain('保存中'))

  unmountAll()
  const later = openForm()
  expect(later.input.value).toBe('咪咪')
  await tapButton('保存')
  finishSending(true)
  await vi.waitFor(() => expect(storage.keys()).toEqual([]))
  expect(later.host.textContent).toContain('保存中')
})

test.each([
  ['succeeds', true, ['旺财']],
  ['fails', false, ['咪咪', '旺财']],
])(
  'starts a new draft if the form is opened while it is being sent, and keeps only unsent drafts if the first request %s',
  async (_, isSaved, unsentNames) => {
    openForm().type('咪咪')
    await tapButton('保存')
    unmountAll()
    const next = openForm()
    expect(next.input.value).toBe('')
    next.type('旺财')
    await vi.waitFor(() => expect(storage.keys()).toHaveLength(2))
    finishSending(isSaved)
    await vi.waitFor(() => expect(storage.keys()).toHaveLength(unsentNames.length))
    for (const name of unsentNames) {
      unmountAll()
      expect(openForm().input.value).toBe(name)
      await tapButton('保存')
      finishSending(true)
      await vi.waitFor(() => expect(storage.keys()).toHaveLength(unsentNames.length - unsentNames.indexOf(name) - 1))
    }
  },
)

test('does not show a draft to another user', async () => {
  storage.set('user_id', 1)
  openForm().type('咪咪')
  await vi.waitFor(() => expect(storage.keys()).toHaveLength(2))
  unmountAll()
  storage.set('user_id', 2)
  expect(openForm().input.value).toBe('')
})
