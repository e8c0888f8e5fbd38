import { describe, expect, test } from 'vitest'
import {
  alarmsOf,
  called,
  changed,
  functionOf,
  isMissed,
  newDevice,
  settingOf,
  type Values,
  valuesOf,
} from './device-simulation'
import { AQUARIUM_KEEPER, HABITAT_LIGHT, productOf } from './products'
import { DEVICES } from '../spaces/space-access'

const NOW = Date.UTC(2026, 4, 1, 12)
const SECOND = 1000
const MINUTE = 60 * SECOND
const tank = newDevice(AQUARIUM_KEEPER, NOW)
const set = (device: typeof tank, changes: Values) =>
  Object.entries(changes).reduce((one, [id, value]) => changed(one, id, value, NOW), device)
const call = (id: string, inputs: Values = {}, device = tank) => called(device, id, inputs, NOW)

test.each<[what: string, changes: Values, after: Values]>([
  ['a colour of its own is no favourite', { light_color: 0x123456 }, { favorite_color_index: 255 }],
  ['a favourite brings its colour', { favorite_color_index: 3 }, { light_color: 0x5cc8ff, favorite_color_index: 3 }],
  ['switching leaves the gear alone', { filter_gear: 4, filter_on: false }, { filter_gear: 4, filter_on: false }],
  ['feeding by hand counts a portion', { manual_feed: true }, { fed_portions: 1, manual_feed: false }],
  ['a reading set behind the back shows at once', { temp: 31.5 }, { temp: 31.5 }],
])('%s', (_, changes, after) => expect(valuesOf(set(tank, changes), NOW)).toMatchObject(after))

test('each choice of lamp has a light of its own', () => {
  const left = set(tank, { light_brightness: 30, light_ctrl_sele_silent: 1, light_on: false, light_color: 0xff0000 })
  expect(left.values).toMatchObject({ light_on: false, light_color: 0xff0000, favorite_color_index: 255 })
  const all = set(left, { light_ctrl_sele_silent: 0 })
  expect(all.values).toMatchObject({ light_on: true, light_brightness: 30, light_color: 0xffd700 })
  expect(set(all, { light_ctrl_sele_silent: 1 }).values).toMatchObject({ light_on: false, light_color: 0xff0000 })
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
])('%s takes %j as %j', (id, given, kept) => {
  const setting = () => settingOf(tank, id, given).value
  if (kept === undefined) expect(setting).toThrow()
  else expect(setting()).toBe(kept)
})

describe('water', () => {
  const water = (device: typeof tank, seconds: number) => {
    const { liquid_level, water_proc_running } = valuesOf(device, NOW + seconds * SECOND)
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
  ])('%s moves the level, then ends', (id, steps) => {
    for (const [seconds, level, running] of steps) expect(water(call(id), seconds)).toEqual([level, running])
  })

  test('an interrupted program leaves the level where it is', () => {
    const stopped = called(call('start_drain'), 'interrupt_water_proc', {}, NOW + 2 * SECOND)
    expect(water(stopped, 60)).toEqual([50, false])
  })
})

test('pump and filter rest after a feed, for as long as the user chose', () => {
  const fed = call('execute_feeding', { times: 2 }, set(tank, { feeding_guard_minute: 5 }))
  expect(valuesOf(fed, NOW + 4 * MINUTE)).toMatchObject({ fed_portions: 2, pump_on: false, filter_on: false })
  expect(valuesOf(fed, NOW + 5 * MINUTE)).toMatchObject({ pump_on: true, filter_on: true })
  expect(valuesOf(set(fed, { pump_on: true }), NOW)).toMatchObject({ pump_on: true })
  expect(valuesOf(called(fed, 'execute_feeding', { times: 1 }, NOW + MINUTE), NOW)).toMatchObject({
    feeding_guard_since: NOW,
  })
})

test('a feeder says for ten minutes that it has just fed, also after a feed during the protection', () => {
  const fed = call('execute_feeding', { times: 1 }, set(tank, { feeding_guard_minute: 5 }))
  const again = changed(fed, 'manual_feed', true, NOW + 4 * MINUTE)
  const saysSo = (minutes: number) => valuesOf(again, NOW + minutes * MINUTE).just_fed
  expect([valuesOf(tank, NOW).just_fed, saysSo(13.9), saysSo(14)]).toEqual([false, true, false])
})

test.each<[id: string, inputs: Values, after: Values]>([
  ['execute_feeding', { times: 2 }, { pump_on: true, just_fed: false }],
  ['start_drain', {}, { liquid_level: 30, water_proc_running: false }],
  ['entering_continuous_operation_state', { duration: 30 }, { continuous_operation: false }],
])('%s has ended when the clock was a day ahead at its beginning', (id, inputs, after) => {
  expect(valuesOf(call(id, inputs), NOW - 24 * 60 * MINUTE)).toMatchObject(after)
})

test('readings drift gently, and stand still while the device is offline', () => {
  const hours = Array.from({ length: 24 }, (_, hour) => Number(valuesOf(tank, NOW + hour * 60 * MINUTE).temp))
  expect(new Set(hours).size).toBeGreaterThan(3)
  expect(Math.max(...hours.map((temp) => Math.abs(temp - 26)))).toBeLessThanOrEqual(0.4)

  const offline = { ...tank, state: 'offline' as const, offlineTime: NOW }
  expect(valuesOf(offline, NOW + 600 * MINUTE)).toEqual(valuesOf(tank, NOW))
})

test('thresholds decide what is an alarm; one that hovers at its limit is one alarm', () => {
  let alarms: Record<string, number> = {}
  const isHot = (temp: number, high_temp_threshold: number) => {
    alarms = alarmsOf({ ...set(tank, { temp, high_temp_threshold }), alarms }, NOW)
    return 'over_temperature' in alarms
  }
  // Each: what is measured, the limit, whether there is an alarm.
  const hours: [number, number, boolean][] = [
    [28, 28, false],
    [28.1, 28, true],
    [27.9, 28, true],
    [27.5, 28, false],
    [27.9, 28, false],
    [28.1, 28, true],
    // Another limit is looked at anew.
    [28.1, 28.5, false],
    [28.6, 28.5, true],
  ]
  expect(hours.map(([temp, limit]) => isHot(temp, limit))).toEqual(hours.map((one) => one[2]))
  expect(Object.keys(alarmsOf(set(tank, { high_temp_threshold: 22, tds: 620 }), NOW))).toEqual([
    'over_temperature',
    'over_tds',
  ])
  expect(alarmsOf(newDevice(HABITAT_LIGHT, NOW), NOW)).toEqual({})
})

test('a tank without water gives an alarm; one whose water is being changed does not', () => {
  const isLow = (device: typeof tank, seconds = 0) => 'low_water' in alarmsOf(device, NOW + seconds * SECOND)
  const changing = { ...tank, water: { levels: [60, 5, 60], since: NOW } }
  const empty = { ...set(tank, { liquid_level: 5 }), alarms: { low_water: 20 } }
  expect([isLow(changing, 10), isLow(empty), isLow(set(empty, { liquid_level: 22 }))]).toEqual([false, true, true])
  const filling = call('start_top_off', {}, empty)
  expect([isLow(filling, 1), isLow(filling, 60)]).toEqual([true, false])
})

test('a device that comes and goes is missed once a day, one that then stays away once more', () => {
  let device = tank
  const told: number[] = []
  // In minutes: when it goes, and when it is back.
  for (const [from, to] of [
    [0, 9],
    [20, 32],
    [40, 52],
    [60, 72],
    [100, 165],
    [170, 182],
    [1700, 1712],
  ] as const) {
    device = { ...device, state: 'offline', offlineTime: NOW + from * MINUTE }
    for (let minute = from; minute < to; minute++)
      if (isMissed(device, NOW + minute * MINUTE)) {
        told.push(minute)
        device = { ...device, missedSince: device.offlineTime }
      }
  }
  expect(told).toEqual([30, 160, 1710])
})

test('what had long been offline before an update is no news after it, what went just before it is', () => {
  const saved = { ...tank, id: '1', owner: 1, name: '', createTime: 0, state: 'offline' as const }
  const isNews = (hours: number) => {
    const offlineTime = Date.now() - hours * 60 * MINUTE
    return isMissed(DEVICES.upgrade({ ...saved, offlineTime, missedSince: undefined! }), Date.now())
  }
  expect([70, 1].map(isNews)).toEqual([false, true])
})

test('every function of every product has a behaviour', () => {
  for (const id of [AQUARIUM_KEEPER, HABITAT_LIGHT]) {
    const device = newDevice(id, NOW)
    for (const { id: task } of productOf(id)!.functions) {
      const { inputs } = functionOf(device, task, { times: 1, duration: 1.5, brightness: 20 })
      expect(called(device, task, inputs, NOW)).not.toBe(device)
    }
  }
})
