import { afterEach, expect, test, vi } from 'vitest'
import { mountComponent, tapButton, unmountAll } from '../../../testing/mount'
import WaterLevelControl from './WaterLevelControl.vue'

afterEach(unmountAll)

const change = (drain: number) => ({
  functionId: 'start_water_change',
  params: { drain_target_level: drain, refill_target_level: -1 },
})
const drain = (level: number) => ({ functionId: 'start_drain', params: { drain_target_level: level } })
const refill = (level: number) => ({ functionId: 'start_top_off', params: { refill_target_level: level } })

test.each([
  ['drain', 60, '确认开始', change(30), change(20)],
  ['drain', 15, '确认开始', change(10), change(10)],
  ['pure_drain', 100, '确认排水', drain(50), drain(30)],
  ['refill', 47, '确认补水', refill(100), refill(50)],
  ['refill', 100, '确认补水', refill(100), refill(100)],
])('%s from %i %%: what is offered, and the least that can be had', async (mode, liquidLevel, button, first, least) => {
  const confirm = vi.fn()
  mountComponent(WaterLevelControl, { visible: true, mode, liquidLevel, onConfirm: confirm })
  await tapButton(button)
  for (let taps = 0; taps < 9; taps++) await tapButton('减少')
  await tapButton(button)
  expect(confirm.mock.calls).toEqual([[first], [least]])
})
