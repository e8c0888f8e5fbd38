/*
 * Checks that a late reply to the request for a code changes neither the typed code nor the focus.
 * The second input of the form gives the focus somewhere to go, and the stub hands out
 * `sendReply`, so the test decides when the reply arrives.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { useSmsCode } from '../../composables/useSmsCode'
import { stubBackend } from '../../testing/backend'
import { mountComponent } from '../../testing/mount'
import SmsCodeField from './SmsCodeField.vue'

afterEach(() => void vi.unstubAllGlobals())

test('keeps a code that was entered before the reply, and leaves the focus where the user has moved it', async () => {
  // Does nothing until the request has reached the stub, so it has to be called after the click.
  let sendReply = (_: unknown) => {}
  stubBackend({ 'POST /app-api/member/auth/send-sms-code': () => new Promise((resolve) => (sendReply = resolve)) })
  const Form = defineComponent(() => {
    const sms = useSmsCode({ getMobile: () => '13800000001', failed: '发送失败' })
    return () => [h(SmsCodeField, { sms }), h('input')]
  })
  const { host } = mountComponent(Form)
  const [code, next] = host.querySelectorAll('input')
  const button = host.querySelector('button')!
  const type = (text: string) => {
    code.value = text
    code.dispatchEvent(new Event('input'))
  }

  type('1111')
  button.click()
  type('2222')
  next.focus()
  sendReply({ code: 0, data: true })
  await vi.waitFor(() => expect(button.textContent).toContain('秒后重试'))
  expect(code.value).toBe('2222')
  expect(document.activeElement).toBe(next)
})
