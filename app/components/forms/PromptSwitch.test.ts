/*
 * Checks a switch that follows taps without waiting, calls `change` again only after the previous
 * answer, and shows the value of `on` when `change` resolves to false.
 */
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent } from '../../testing/mount'
import PromptSwitch from './PromptSwitch.vue'

test('it moves at once, sends what was wanted last, and goes back when refused', async () => {
  const answers: ((works: boolean) => void)[] = []
  const change = vi.fn((on: boolean) =>
    new Promise<boolean>((resolve) => answers.push(resolve)).then((works) => {
      if (works) props.on = on
      return works
    }),
  )
  const { host, props } = mountComponent(PromptSwitch, { on: false, label: '提醒', change })
  const button = host.querySelector('button')!
  const tap = async () => {
    button.click()
    await nextTick()
    return button.ariaChecked
  }
  expect([await tap(), await tap(), await tap(), await tap()]).toEqual(['true', 'false', 'true', 'false'])
  // The later taps sent nothing yet; only the final position, false, goes out after the first
  // answer.
  expect(change.mock.calls).toEqual([[true]])
  answers[0](true)
  await vi.waitFor(() => expect(change.mock.calls).toEqual([[true], [false]]))
  // By now `on` is true, so that is where the refused switch returns.
  answers[1](false)
  await vi.waitFor(() => expect(button.ariaChecked).toBe('true'))
})
