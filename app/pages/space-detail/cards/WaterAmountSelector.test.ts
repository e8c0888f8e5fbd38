import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent, tapButton } from '../../../testing/mount'
import WaterAmountSelector from './WaterAmountSelector.vue'

test.each([
  ['the first amount, untouched', '', '确定', '1/2'],
  ['the one after it', 'ArrowDown', '确定', '1/3'],
  ['the one before it', 'ArrowUp', '确定', '1/4'],
  ['nothing', 'ArrowDown', '取消', undefined],
])('it answers with %s', async (_, key, button, amount) => {
  const { instance } = mountComponent(WaterAmountSelector)
  const answer = instance.show()
  await nextTick()
  document.querySelector('[role=listbox]')!.dispatchEvent(new KeyboardEvent('keydown', { key }))
  await tapButton(button)
  expect(await answer).toBe(amount)
})
