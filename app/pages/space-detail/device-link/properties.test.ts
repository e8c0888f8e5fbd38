import { expect, test } from 'vitest'
import { PROPERTIES, type PropertyName } from './properties'

test.each<[PropertyName, unknown, unknown]>([
  ['light_on', 'true', true],
  ['light_on', 1, true],
  ['light_on', '1', false],
  ['light_brightness', '40', 40],
  ['light_brightness', 0, 0],
  ['fan_gear', 'high', 0],
  ['light_color', 0xff0000, '#FF0000'],
  ['light_color', 'none', '#000000'],
  ['light_color', 0x1_00_00_ff, '#0000FF'],
  ['light_custom_color', 0, null],
  ['favorite_color_array', [0xffd700, ''], ['#FFD700', '#FFFFFF']],
  ['favorite_color_index', 'none', NaN],
  ['water_proc_running', 1, false],
  ['water_proc_running', 'true', true],
])('converts %s from %o to %o', (name, value, expected) => expect(PROPERTIES[name].parse(value)).toEqual(expected))

const yes = true
const no = false
test.each([
  // Reported value, then whether it means that the lid, the back light and the wave maker are installed.
  [true, yes, yes, yes],
  [false, no, no, no],
  ['TRUE', yes, yes, yes],
  ['1', yes, no, yes],
  ['false', no, no, no],
  [1, yes, yes, yes],
  [0, no, no, no],
  [2, no, yes, no],
])('recognises installed modules that report %s', (value, ...isInstalled) => {
  const { gateway_active, back_module_active, wave_module_active } = PROPERTIES
  expect([gateway_active, back_module_active, wave_module_active].map(({ parse }) => parse(value))).toEqual(isInstalled)
})
