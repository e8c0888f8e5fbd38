import { expect, test } from 'vitest'
import { checkLidGateway, isBackLightModuleActive, isWaveModuleActive } from './gates'

const yes = true
const no = false
test.each([
  // value, lid, back light, wave maker
  [undefined, no, yes, yes],
  [null, no, yes, yes],
  [true, yes, yes, yes],
  [false, no, no, no],
  ['TRUE', yes, yes, yes],
  ['1', yes, no, yes],
  ['false', no, no, no],
  [1, yes, yes, yes],
  [0, no, no, no],
  [2, no, yes, no],
])('a module that reports %s', (value, lid, backLight, wave) => {
  const link = {
    deviceOf: () => 'a',
    devicePropertiesMap: { a: { gateway_active: value, back_module_active: value, wave_module_active: value } },
  }
  expect([checkLidGateway(link, 'light'), isBackLightModuleActive(link), isWaveModuleActive(link)]).toEqual([
    lid,
    backLight,
    wave,
  ])
})

test('a device that has not spoken yet is not said to lack anything', () => {
  const link = { deviceOf: () => 'a', devicePropertiesMap: {} }
  expect([checkLidGateway(link, 'light'), isBackLightModuleActive(link), isWaveModuleActive(link)]).toEqual([
    yes,
    yes,
    yes,
  ])
})
