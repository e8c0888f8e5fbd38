/*
 * Checks that a switch moves with each tap, has one `saveValue` call under way at a time, and
 * falls back to `on` after a refusal.
 */
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent } from '../../testing/mount'
import OptimisticSwitch from './OptimisticSwitch.vue'

test('moves immediately, sends the latest value, and moves back if the backend refuses it', async () => {
  const pendingReplies: ((isSaved: boolean) => void)[] = []
  const saveValue = vi.fn((on: boolean) =>
    new Promise<boolean>((resolve) => pendingReplies.push(resolve)).then((isSaved) => {
      if (isSaved) props.on = on
      return isSaved
    }),
  )
  const { host, props } = mountComponent(OptimisticSwitch, { on: false, label: '提醒', saveValue })
  const button = host.querySelector('button')!
  const tap = async () => {
    button.click()
    await nextTick()
    return button.ariaChecked
  }
  expect([await tap(), await tap(), await tap(), await tap()]).toEqual(['true', 'false', 'true', 'false'])
  // Four taps end at false, but only the first value has been sent, because its reply is still
  // pending.
  expect(saveValue.mock.calls).toEqual([[true]])
  pendingReplies[0](true)
  await vi.waitFor(() => expect(saveValue.mock.calls).toEqual([[true], [false]]))
  // The first reply set `on` to true, so refusing false brings the switch back to true.
  pendingReplies[1](false)
  await vi.waitFor(() => expect(button.ariaChecked).toBe('true'))
})
