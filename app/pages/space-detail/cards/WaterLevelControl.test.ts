import { afterEach, expect, test, vi } from 'vitest'
import { mountComponent, tapButton, unmountAll } from '../../../testing/mount'
import WaterLevelControl from './WaterLevelControl.vue'

afterEach(unmountAll)

const createChangeCommand = (drain: number) => ({
  functionId: 'start_water_change',
  params: { drain_target_level: drain, refill_target_level: -1 },
})
const createDrainCommand = (level: number) => ({ functionId: 'start_drain', params: { drain_target_level: level } })
const createRefillCommand = (level: number) => ({ functionId: 'start_top_off', params: { refill_target_level: level } })

test.each([
  ['drain', 60, '确认开始', createChangeCommand(30), createChangeCommand(20)],
  ['drain', 15, '确认开始', createChangeCommand(10), createChangeCommand(10)],
  ['pure_drain', 100, '确认排水', createDrainCommand(50), createDrainCommand(30)],
  ['refill', 47, '确认补水', createRefillCommand(100), createRefillCommand(50)],
  ['refill', 100, '确认补水', createRefillCommand(100), createRefillCommand(100)],
])('suggests a level for "%s" from %i %%, and limits it', async (mode, liquidLevel, button, suggested, lowest) => {
  const confirm = vi.fn()
  mountComponent(WaterLevelControl, { visible: true, mode, liquidLevel, onConfirm: confirm })
  await tapButton(button)
  for (let taps = 0; taps < 9; taps++) await tapButton('减少')
  await tapButton(button)
  expect(confirm.mock.calls).toEqual([[suggested], [lowest]])
})
