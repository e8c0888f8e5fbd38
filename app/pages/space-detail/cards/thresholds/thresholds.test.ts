import { afterEach, expect, test, vi } from 'vitest'
import type { ThingProperty } from '../../../../data/devices/device'
import { tapButton, unmountAll } from '../../../../testing/mount'
import { device, openCard, openHome } from '../../device-link/testing'
import { choicesOf, labelOf, placeOf, thresholdsOf, type ThresholdItem } from './thresholds'

afterEach(() => {
  unmountAll()
  vi.unstubAllGlobals()
})

const property = (id: string, valueType: object, more = {}) =>
  ({ id, name: id, valueType: { type: 'int', ...valueType }, ...more }) as ThingProperty
const named = {
  metrics: [
    { id: 'l', name: '低', value: 100 },
    { id: 'h', name: '高', value: 500 },
  ],
}
const itemOf = (id: string, valueType?: object, more?: object): ThresholdItem =>
  thresholdsOf(valueType ? [property(id, valueType, more)] : []).find((one) => one.id === id)!

test.each<[string, ThresholdItem, value: number, label: string, first: string, last: string, place: number]>([
  ['a limit that all know', itemOf('high_tds_threshold'), 230, '230ppm', '100ppm', '1000ppm', 3],
  ['seconds that are minutes', itemOf('reporting_interval'), 900, '15分钟', '5分钟', '30分钟', 10],
  [
    'minutes without a step',
    itemOf('reporting_interval', { unit: 'seconds', spec: { min: 60, max: 600 } }),
    120,
    '2分钟',
    '1分钟',
    '10分钟',
    1,
  ],
  ['seconds that may be few', itemOf('detection_interval'), 120, '2分钟', '10秒', '600秒', 11],
  ['fine steps', itemOf('temp_diff'), 0.5, '0.5℃', '0.10℃', '5.00℃', 4],
  [
    "a product's own range",
    itemOf('temp_diff', { type: 'float', unit: 'celsiusDegrees', scale: 1, spec: { min: 1, max: 2, step: 0.5 } }),
    1.6,
    '1.6℃',
    '1.0℃',
    '2.0℃',
    1,
  ],
  [
    'a range among the metrics',
    itemOf('tds_diff', {}, { expands: { unit: 'ppm', metrics: [{ range: true, value: [2, 4] }] } }),
    3,
    '3ppm',
    '2ppm',
    '4ppm',
    1,
  ],
  ['values with names', itemOf('high_tds_threshold', {}, { expands: named }), 500, '高', '低', '高', 1],
  ['a value without its name', itemOf('high_tds_threshold', {}, { expands: named }), 299, '299', '低', '高', 0],
])('%s', (_, item, value, label, first, last, place) => {
  const { choices, unit } = choicesOf(item)
  const told = labelOf(item, value)
  expect([told.text + told.unit, choices[0].text + unit, choices.at(-1)!.text + unit]).toEqual([label, first, last])
  expect(placeOf(value, choices)).toBe(place)
})

test('a product that says nothing of its limits has the usual eight', () => {
  expect(thresholdsOf([property('temp', {})])).toHaveLength(8)
  expect(thresholdsOf([property('tds_diff', {}), property('low_tds_threshold', {})]).map(({ id }) => id)).toEqual([
    'tds_diff',
    'low_tds_threshold',
  ])
})

const SENSOR = { low_tds_threshold: 50, high_tds_threshold: 500 }
const pick = async (row: string, key: string) => {
  await tapButton(row)
  const wheel = [...document.querySelectorAll('[role=listbox]')].at(-1)!
  wheel.dispatchEvent(new KeyboardEvent('keydown', { key }))
  await tapButton('确定')
  await vi.waitFor(() => expect(document.querySelectorAll('.sheet')).toHaveLength(1))
}

test('only what was changed is written; what was refused is told, and can be sent again', async () => {
  const { answers, shows, writes } = await openCard('settings', SENSOR)
  const open = async () => {
    await vi.waitFor(() => expect(document.querySelector('.sheet')).toBeNull())
    await tapButton('阈值设置设置TDS、温度告警阈值')
    await vi.waitFor(() => expect(document.querySelector('.sheet')).toBeTruthy())
  }
  await open()
  await tapButton('确定')
  await shows('没有修改任何值')
  await pick('high_tds_threshold500', 'End')
  await tapButton('确定')
  await shows('1个阈值设置成功')
  expect(writes()).toEqual([['a', 'high_tds_threshold', 1000]])

  answers['POST /app-api/iot/device/a/property/set'] = { code: 1001, msg: '设备忙' }
  await open()
  await pick('low_tds_threshold50', 'End')
  await tapButton('确定')
  await shows('保存完成: 0成功, 1失败')
  answers['POST /app-api/iot/device/a/property/set'] = { code: 0 }
  await tapButton('确定')
  await vi.waitFor(() => expect(writes()).toHaveLength(3))
})

test('nothing is offered for a sensor that cannot be asked', async () => {
  const home = openHome()
  home.answers['GET /app-api/iot/device/instance/a/properties/latest'] = new Error('no network')
  const { shows } = await openCard('settings', SENSOR, home)
  await tapButton('阈值设置设置TDS、温度告警阈值')
  await shows('加载阈值数据失败')
  expect(document.querySelector('.sheet')).toBeNull()
})

test('a device that does not say what can be set has the usual thresholds', async () => {
  await openCard('settings', SENSOR, openHome(), { properties: [] })
  await tapButton('阈值设置设置TDS、温度告警阈值')
  await vi.waitFor(() => expect(document.querySelectorAll('.sheet .control')).toHaveLength(8))
})

test('what was chosen for one device is never sent to the next', async () => {
  const { link } = await openCard('settings', SENSOR, openHome([device('a'), device('b')]))
  await tapButton('阈值设置设置TDS、温度告警阈值')
  await vi.waitFor(() => expect(document.querySelector('.sheet')).toBeTruthy())
  // Somebody takes it out of the space.
  await link.takeDevices([link.findDevice('b')!])
  await vi.waitFor(() => expect(document.querySelector('.sheet')).toBeNull())
})
