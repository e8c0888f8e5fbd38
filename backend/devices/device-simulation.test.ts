import { describe, expect, test } from 'vitest'
import {
  getActiveAlarms,
  applyFunctionCall,
  applyPropertyChange,
  parseFunctionInputs,
  shouldReportOffline,
  createSimulatedDevice,
  parsePropertyValue,
  type DeviceValues,
  getDeviceValues,
} from './device-simulation'
import { AQUARIUM_KEEPER, HABITAT_LIGHT, findProduct } from './products'
import { DEVICES } from '../spaces/space-access'

const NOW = Date.UTC(2026, 4, 1, 12)
const SECOND = 1000
const MINUTE = 60 * SECOND
const tank = createSimulatedDevice(AQUARIUM_KEEPER, NOW)
const setValues = (device: typeof tank, changes: DeviceValues) =>
  Object.entries(changes).reduce(
    (changedDevice, [id, value]) => applyPropertyChange(changedDevice, id, value, NOW),
    device,
  )
const callFunction = (id: string, inputs: DeviceValues = {}, device = tank) =>
  applyFunctionCall(device, id, inputs, NOW)

test.each<[what: string, changes: DeviceValues, after: DeviceValues]>([
  ['a custom colour deselects the favourite colour', { light_color: 0x123456 }, { favorite_color_index: 255 }],
  [
    'a favourite colour changes the light colour',
    { favorite_color_index: 3 },
    { light_color: 0x5cc8ff, favorite_color_index: 3 },
  ],
  ['switching off keeps the gear', { filter_gear: 4, filter_on: false }, { filter_gear: 4, filter_on: false }],
  ['manual feeding counts one portion', { manual_feed: true }, { fed_portions: 1, manual_feed: false }],
  ['a reading that a test has set is reported exactly', { temp: 31.5 }, { temp: 31.5 }],
])('%s', (_, changes, expected) => expect(getDeviceValues(setValues(tank, changes), NOW)).toMatchObject(expected))

test('stores separate light settings for each lamp', () => {
  const leftLamp = setValues(tank, {
    light_brightness: 30,
    light_ctrl_sele_silent: 1,
    light_on: false,
    light_color: 0xff0000,
  })
  expect(leftLamp.values).toMatchObject({ light_on: false, light_color: 0xff0000, favorite_color_index: 255 })
  const allLamps = setValues(leftLamp, { light_ctrl_sele_silent: 0 })
  expect(allLamps.values).toMatchObject({ light_on: true, light_brightness: 30, light_color: 0xffd700 })
  expect(setValues(allLamps, { light_ctrl_sele_silent: 1 }).values).toMatchObject({
    light_on: false,
    light_color: 0xff0000,
  })
})

test.each<[id: string, given: unknown, kept: unknown]>([
  ['light_on', 'true', true],
  ['light_on', 0, false],
  ['light_on', 'maybe', undefined],
  ['light_brightness', '42', 42],
  ['light_brightness', 101, undefined],
  ['light_brightness', '', undefined],
  ['filter_gear', '5', 5],
  ['filter_gear', 6, undefined],
  ['temp_diff', 0.3, 0.3],
  ['reporting_interval', 60, undefined],
  ['favorite_color_array', [1, 2, 3], undefined],
  ['gateway_active', false, undefined],
  ['unheard_of', 1, undefined],
])('%s converts %j to %j', (id, value, expected) => {
  const setting = () => parsePropertyValue(tank, id, value).value
  if (expected === undefined) expect(setting).toThrow()
  else expect(setting()).toBe(expected)
})

describe('water', () => {
  const water = (device: typeof tank, seconds: number) => {
    const { liquid_level, water_proc_running } = getDeviceValues(device, NOW + seconds * SECOND)
    return [liquid_level, water_proc_running]
  }

  test.each<[string, [seconds: number, level: number, running: boolean][]]>([
    [
      'start_drain',
      [
        [0, 60, true],
        [2, 50, true],
        [6, 30, false],
      ],
    ],
    [
      'start_top_off',
      [
        [2, 70, true],
        [6, 90, false],
      ],
    ],
    [
      'start_water_change',
      [
        [6, 30, true],
        [8, 40, true],
        [12, 60, false],
      ],
    ],
  ])('%s changes the water level, then ends', (id, steps) => {
    for (const [seconds, level, running] of steps) expect(water(callFunction(id), seconds)).toEqual([level, running])
  })

  test('keeps the water level when a program is interrupted', () => {
    const stopped = applyFunctionCall(callFunction('start_drain'), 'interrupt_water_proc', {}, NOW + 2 * SECOND)
    expect(water(stopped, 60)).toEqual([50, false])
  })
})

test('switches pump and filter off after feeding, for as long as the user has set', () => {
  const fedDevice = callFunction('execute_feeding', { times: 2 }, setValues(tank, { feeding_guard_minute: 5 }))
  expect(getDeviceValues(fedDevice, NOW + 4 * MINUTE)).toMatchObject({
    fed_portions: 2,
    pump_on: false,
    filter_on: false,
  })
  expect(getDeviceValues(fedDevice, NOW + 5 * MINUTE)).toMatchObject({ pump_on: true, filter_on: true })
  expect(getDeviceValues(setValues(fedDevice, { pump_on: true }), NOW)).toMatchObject({ pump_on: true })
  expect(
    getDeviceValues(applyFunctionCall(fedDevice, 'execute_feeding', { times: 1 }, NOW + MINUTE), NOW),
  ).toMatchObject({
    feeding_guard_since: NOW,
  })
})

test('reports for ten minutes that it has just fed, also after feeding twice', () => {
  const fedDevice = callFunction('execute_feeding', { times: 1 }, setValues(tank, { feeding_guard_minute: 5 }))
  const fedTwice = applyPropertyChange(fedDevice, 'manual_feed', true, NOW + 4 * MINUTE)
  const hasJustFed = (minutes: number) => getDeviceValues(fedTwice, NOW + minutes * MINUTE).just_fed
  expect([getDeviceValues(tank, NOW).just_fed, hasJustFed(13.9), hasJustFed(14)]).toEqual([false, true, false])
})

test.each<[id: string, inputs: DeviceValues, after: DeviceValues]>([
  ['execute_feeding', { times: 2 }, { pump_on: true, just_fed: false }],
  ['start_drain', {}, { liquid_level: 30, water_proc_running: false }],
  ['entering_continuous_operation_state', { duration: 30 }, { continuous_operation: false }],
])('%s counts as finished if the clock was a day ahead when it began', (id, inputs, expected) => {
  expect(getDeviceValues(callFunction(id, inputs), NOW - 24 * 60 * MINUTE)).toMatchObject(expected)
})

test('varies readings a little, but not while the device is offline', () => {
  const hours = Array.from({ length: 24 }, (_, hour) => Number(getDeviceValues(tank, NOW + hour * 60 * MINUTE).temp))
  expect(new Set(hours).size).toBeGreaterThan(3)
  expect(Math.max(...hours.map((temp) => Math.abs(temp - 26)))).toBeLessThanOrEqual(0.4)

  const offline = { ...tank, state: 'offline' as const, offlineTime: NOW }
  expect(getDeviceValues(offline, NOW + 600 * MINUTE)).toEqual(getDeviceValues(tank, NOW))
})

test('reports an alarm when a limit is passed, but only once for a reading near its limit', () => {
  let alarms: Record<string, number> = {}
  const hasHeatAlarm = (temp: number, high_temp_threshold: number) => {
    alarms = getActiveAlarms({ ...setValues(tank, { temp, high_temp_threshold }), alarms }, NOW)
    return 'over_temperature' in alarms
  }
  // Each entry: temperature, limit, whether there is an alarm.
  const hours: [number, number, boolean][] = [
    [28, 28, false],
    [28.1, 28, true],
    [27.9, 28, true],
    [27.5, 28, false],
    [27.9, 28, false],
    [28.1, 28, true],
    // A new limit is checked as if for the first time.
    [28.1, 28.5, false],
    [28.6, 28.5, true],
  ]
  expect(hours.map(([temp, limit]) => hasHeatAlarm(temp, limit))).toEqual(hours.map((one) => one[2]))
  expect(Object.keys(getActiveAlarms(setValues(tank, { high_temp_threshold: 22, tds: 620 }), NOW))).toEqual([
    'over_temperature',
    'over_tds',
  ])
  expect(getActiveAlarms(createSimulatedDevice(HABITAT_LIGHT, NOW), NOW)).toEqual({})
})

test('reports an alarm for low water, but not during a water change', () => {
  const hasWaterAlarm = (device: typeof tank, seconds = 0) =>
    'low_water' in getActiveAlarms(device, NOW + seconds * SECOND)
  const changingWater = { ...tank, water: { levels: [60, 5, 60], since: NOW } }
  const empty = { ...setValues(tank, { liquid_level: 5 }), alarms: { low_water: 20 } }
  expect([
    hasWaterAlarm(changingWater, 10),
    hasWaterAlarm(empty),
    hasWaterAlarm(setValues(empty, { liquid_level: 22 })),
  ]).toEqual([false, true, true])
  const filling = callFunction('start_top_off', {}, empty)
  expect([hasWaterAlarm(filling, 1), hasWaterAlarm(filling, 60)]).toEqual([true, false])
})

test('reports repeated outages once a day, but a long one again', () => {
  let device = tank
  const reportedMinutes: number[] = []
  // Minutes at which the device goes offline and comes back.
  for (const [wentOffline, cameBack] of [
    [0, 9],
    [20, 32],
    [40, 52],
    [60, 72],
    [100, 165],
    [170, 182],
    [1700, 1712],
  ] as const) {
    device = { ...device, state: 'offline', offlineTime: NOW + wentOffline * MINUTE }
    for (let minute = wentOffline; minute < cameBack; minute++)
      if (shouldReportOffline(device, NOW + minute * MINUTE)) {
        reportedMinutes.push(minute)
        device = { ...device, missedSince: device.offlineTime }
      }
  }
  expect(reportedMinutes).toEqual([30, 160, 1710])
})

test('reports a device that went offline just before an update, but not one that was offline for days', () => {
  const saved = { ...tank, id: '1', owner: 1, name: '', createTime: 0, state: 'offline' as const }
  const isReported = (hours: number) => {
    const offlineTime = Date.now() - hours * 60 * MINUTE
    return shouldReportOffline(
      DEVICES.upgradeSavedRecord({ ...saved, offlineTime, missedSince: undefined! }),
      Date.now(),
    )
  }
  expect([70, 1].map(isReported)).toEqual([false, true])
})

test('can simulate every function of every product', () => {
  for (const id of [AQUARIUM_KEEPER, HABITAT_LIGHT]) {
    const device = createSimulatedDevice(id, NOW)
    for (const { id: functionId } of findProduct(id)!.functions) {
      const { inputs } = parseFunctionInputs(device, functionId, { times: 1, duration: 1.5, brightness: 20 })
      expect(applyFunctionCall(device, functionId, inputs, NOW)).not.toBe(device)
    }
  }
})
