import { expect, test } from 'vitest'
import { createCardWriter, newBusyFlags, newCardState, readReport, type Path } from './card-state'
import type { CardState, DeviceProperties, ModuleName } from './types'

type Case = [Path, ModuleName, DeviceProperties, Partial<CardState>]

test.each<Case>([
  ['report', 'light', { light_on: 1, light_brightness: 0 }, { lightStatus: true, lightBrightness: 0 }],
  ['choice', 'light', { light_on: 1, light_brightness: 0 }, { lightStatus: false, lightBrightness: 80 }],
  ['load', 'light', { light_on: 'true', light_brightness: '0' }, { lightStatus: true, deviceLightBrightness: 80 }],
  ['report', 'light', { light_custom_color: 255, light_color: 0xff0000 }, { customLightColor: '#FF0000' }],
  ['choice', 'light', { light_custom_color: 255, light_color: 0xff0000 }, { customLightColor: '#0000FF' }],
  ['restore', 'light', { light_custom_color: 255, light_color: 0xff0000 }, { customLightColor: '#FF0000' }],
  ['report', 'light', { light_custom_color: 0 }, { customLightColor: '#FFFFFF' }],
  ['report', 'light', { light_color: 'none' }, { customLightColor: '#000000', deviceLightCustomColor: 0 }],
  ['report', 'light', { favorite_color_array: [0xffd700, ''] }, { favoriteColors: ['#FFD700', '#FFFFFF'] }],
  ['restore', 'light', { favorite_color_array: [0xffd700] }, { favoriteColors: [] }],
  ['report', 'light', { favorite_color_index: 'none' }, { favoriteColorIndex: NaN }],
  ['choice', 'light', { light_ctrl_sele_silent: 2 }, { lightCtrlSeleSilent: 2 }],
  ['choice', 'light', {}, { lightMode: 'warm', lightBrightness: 80, favoriteColorIndex: null }],
  ['report', 'fan', { fan_on: 1, fan_gear: '2' }, { fanOn: true, currentFanGear: 2 }],
  ['choice', 'filter', { filter_gear: 'high' }, { filterOn: false, currentFilterGear: 0 }],
  ['report', 'pump', { pump_on: '1' }, { pumpStatus: false }],
  ['report', 'waterChange', { liquid_level: 'low', water_level: 9 }, { currentLiquidLevel: 0, waterLevel: 50 }],
  ['choice', 'waterChange', { water_change_mode: 'auto' }, { waterMode: 'manual', currentLiquidLevel: 50 }],
  ['choice', 'waterChange', { liquid_level: 0, water_gear: 0 }, { currentLiquidLevel: 0, waterGear: 1 }],
  ['choice', 'settings', { tds_max: '300', temp_max: '28.5' }, { tdsMax: 300, tempMax: 28.5 }],
])('%s to %s: %o', (path, module, properties, shown) => {
  const cards = newCardState()
  createCardWriter(cards, newBusyFlags(), () => false)(path, module, 'a', properties)
  expect(cards).toMatchObject(shown)
})

test('what belongs to the user stays, but only while it is the same device', () => {
  const cards = newCardState()
  const busy = newBusyFlags()
  let isOperating = true
  const write = createCardWriter(cards, busy, () => isOperating)
  const report = (deviceId: string) =>
    write('report', 'light', deviceId, { light_on: true, light_brightness: 20, light_color: 1 })

  busy.brightnessSyncLocked = true
  report('a')
  expect(cards).toMatchObject({ lightStatus: false, lightBrightness: 80, deviceLightBrightness: 20 })
  expect(cards.customLightColor).toBe('#000001')

  isOperating = busy.brightnessSyncLocked = false
  report('a')
  expect(cards).toMatchObject({ lightStatus: true, lightBrightness: 20 })

  isOperating = busy.brightnessSyncLocked = busy.isTogglingLight = true
  write('choice', 'light', 'b', { light_on: false, light_brightness: 60 })
  expect(cards).toMatchObject({ lightStatus: false, lightBrightness: 60 })
})

test('a record can be read as a report without touching the cards', () => {
  expect(readReport('light', { light_on: 'true', light_brightness: 40, fan_on: true })).toEqual({
    lightStatus: true,
    lightBrightness: 40,
  })
})
