import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent, tapButton } from '../../../testing/mount'
import WaterAmountSelector from './WaterAmountSelector.vue'

test.each([
  ['the first amount if the wheel is not turned', '', '确定', '1/2'],
  ['the second amount after one step down', 'ArrowDown', '确定', '1/3'],
  ['the last amount after one step up', 'ArrowUp', '确定', '1/4'],
  ['undefined if the user cancels', 'ArrowDown', '取消', undefined],
])('resolves to %s', async (_, key, button, amount) => {
  const { instance } = mountComponent(WaterAmountSelector)
  const selectedAmount = instance.show()
  await nextTick()
  document.querySelector('[role=listbox]')!.dispatchEvent(new KeyboardEvent('keydown', { key }))
  await tapButton(button)
  expect(await selectedAmount).toBe(amount)
})
