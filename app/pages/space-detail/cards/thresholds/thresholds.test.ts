/*
 * Checks the threshold functions with a table of items, then the settings sheet that uses them.
 * The sheet tests open a card on a test space whose server answers come from `replies`, pick
 * values on a wheel and confirm. They judge the result by toasts, by the sheets in the document
 * and by the property writes that were sent. Replies can be exchanged during a test to make a
 * later request fail or succeed.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { ThingProperty } from '../../../../data/devices/device'
import { tapButton, unmountAll } from '../../../../testing/mount'
import { createDeviceRecord, openCard, createTestSpace } from '../../device-link/testing'
import {
  getThresholdChoices,
  getValueLabel,
  findNearestChoiceIndex,
  getThresholds,
  type ThresholdItem,
} from './thresholds'

afterEach(() => {
  unmountAll()
  vi.unstubAllGlobals()
})

const createProperty = (id: string, valueType: object, more = {}) =>
  ({ id, name: id, valueType: { type: 'int', ...valueType }, ...more }) as ThingProperty
const NAMED_VALUES = {
  metrics: [
    { id: 'l', name: '低', value: 100 },
    { id: 'h', name: '高', value: 500 },
  ],
}
/**
 * Without a `valueType` the property list is empty, so the item comes from the defaults. Even an
 * empty object makes it a listed property, which is merged with the fallbacks instead. This
 * matters for `temp_diff`, whose range is 0.1 to 5 in the defaults but 0.5 to 10 in the fallbacks.
 */
const createItem = (id: string, valueType?: object, more?: object): ThresholdItem =>
  getThresholds(valueType ? [createProperty(id, valueType, more)] : []).find((item) => item.id === id)!

// The last column is the index of the nearest choice. For 230 the choices run 100, 150, 200, 250,
// and 250 is nearer than 200, which gives 3. A missing step becomes 1 and is then raised to 60
// seconds for an interval in minutes, so 120 has index 1. The value 299 is 199 away from 100 and
// 201 away from 500, which gives 0.
test.each<[string, ThresholdItem, value: number, label: string, first: string, last: string, nearestIndex: number]>([
  ['a default threshold', createItem('high_tds_threshold'), 230, '230ppm', '100ppm', '1000ppm', 3],
  ['an interval that is chosen in minutes', createItem('reporting_interval'), 900, '15分钟', '5分钟', '30分钟', 10],
  [
    'an interval in minutes without a step',
    createItem('reporting_interval', { unit: 'seconds', spec: { min: 60, max: 600 } }),
    120,
    '2分钟',
    '1分钟',
    '10分钟',
    1,
  ],
  ['an interval that is chosen in seconds', createItem('detection_interval'), 120, '2分钟', '10秒', '600秒', 11],
  ['a threshold with decimals', createItem('temp_diff'), 0.5, '0.5℃', '0.10℃', '5.00℃', 4],
  [
    'a range from the thing model',
    createItem('temp_diff', { type: 'float', unit: 'celsiusDegrees', scale: 1, spec: { min: 1, max: 2, step: 0.5 } }),
    1.6,
    '1.6℃',
    '1.0℃',
    '2.0℃',
    1,
  ],
  [
    'a range from the metrics of the thing model',
    createItem('tds_diff', {}, { expands: { unit: 'ppm', metrics: [{ range: true, value: [2, 4] }] } }),
    3,
    '3ppm',
    '2ppm',
    '4ppm',
    1,
  ],
  ['named values', createItem('high_tds_threshold', {}, { expands: NAMED_VALUES }), 500, '高', '低', '高', 1],
  [
    'a current value that is not among the named values',
    createItem('high_tds_threshold', {}, { expands: NAMED_VALUES }),
    299,
    '299',
    '低',
    '高',
    0,
  ],
])('formats the value and the choices of %s', (_, item, value, label, first, last, nearestIndex) => {
  const { choices, unit } = getThresholdChoices(item)
  const valueLabel = getValueLabel(item, value)
  // A value has its own unit, while choices share one. The detection interval therefore reads
  // "2分钟" as a value, but its choices are in seconds because its minimum is below 60.
  expect([valueLabel.text + valueLabel.unit, choices[0].text + unit, choices.at(-1)!.text + unit]).toEqual([
    label,
    first,
    last,
  ])
  expect(findNearestChoiceIndex(value, choices)).toBe(nearestIndex)
})

test('returns the thresholds of a product, or the eight default ones if it lists none', () => {
  // `temp` is not the id of a threshold, so this product counts as listing none.
  expect(getThresholds([createProperty('temp', {})])).toHaveLength(8)
  expect(
    getThresholds([createProperty('tds_diff', {}), createProperty('low_tds_threshold', {})]).map(({ id }) => id),
  ).toEqual(['tds_diff', 'low_tds_threshold'])
})

const SENSOR = { low_tds_threshold: 50, high_tds_threshold: 500 }
/**
 * A row's label ends with its current value. The wheel opened last is the last listbox in the
 * document, and the final wait ensures that just the threshold sheet is left for the next tap.
 */
const pickValue = async (row: string, key: string) => {
  await tapButton(row)
  const wheel = [...document.querySelectorAll('[role=listbox]')].at(-1)!
  wheel.dispatchEvent(new KeyboardEvent('keydown', { key }))
  await tapButton('确定')
  await vi.waitFor(() => expect(document.querySelectorAll('.sheet')).toHaveLength(1))
}

test('sends only changed thresholds, reports rejected ones and can send them again', async () => {
  const { replies, waitForToast, getPropertyWrites } = await openCard('settings', SENSOR)
  const openSheet = async () => {
    // Without this wait, the sheet of the previous save could pass for the newly opened one.
    await vi.waitFor(() => expect(document.querySelector('.sheet')).toBeNull())
    await tapButton('阈值设置设置TDS、温度告警阈值')
    await vi.waitFor(() => expect(document.querySelector('.sheet')).toBeTruthy())
  }
  await openSheet()
  await tapButton('确定')
  await waitForToast('没有修改任何值')
  await pickValue('high_tds_threshold500', 'End')
  await tapButton('确定')
  await waitForToast('1个阈值设置成功')
  // The low threshold was left alone and isn't sent. "End" selects the last choice, 1000.
  expect(getPropertyWrites()).toEqual([['a', 'high_tds_threshold', 1000]])

  replies['POST /app-api/iot/device/a/property/set'] = { code: 1001, msg: '设备忙' }
  await openSheet()
  await pickValue('low_tds_threshold50', 'End')
  await tapButton('确定')
  await waitForToast('保存完成: 0成功, 1失败')
  replies['POST /app-api/iot/device/a/property/set'] = { code: 0 }
  // The sheet is still open after the failure, and the refused value still counts as changed. The
  // third write is this second attempt.
  await tapButton('确定')
  await vi.waitFor(() => expect(getPropertyWrites()).toHaveLength(3))
})

test('does not open the sheet if the values of the sensor cannot be loaded', async () => {
  const home = createTestSpace()
  // Has to be set before the card opens, because `openCard` receives the prepared space.
  home.replies['GET /app-api/iot/device/instance/a/properties/latest'] = new Error('no network')
  const { waitForToast } = await openCard('settings', SENSOR, home)
  await tapButton('阈值设置设置TDS、温度告警阈值')
  await waitForToast('加载阈值数据失败')
  expect(document.querySelector('.sheet')).toBeNull()
})

test('offers the default thresholds for a device whose thing model has no properties', async () => {
  await openCard('settings', SENSOR, createTestSpace(), { properties: [] })
  await tapButton('阈值设置设置TDS、温度告警阈值')
  await vi.waitFor(() => expect(document.querySelectorAll('.sheet .control')).toHaveLength(8))
})

test('closes the sheet when its device leaves the space, so that no other device gets the values', async () => {
  const { link } = await openCard(
    'settings',
    SENSOR,
    createTestSpace([createDeviceRecord('a'), createDeviceRecord('b')]),
  )
  await tapButton('阈值设置设置TDS、温度告警阈值')
  // The sheet must be seen open first, or its absence after the removal would prove nothing.
  await vi.waitFor(() => expect(document.querySelector('.sheet')).toBeTruthy())
  // The device "a" is removed from the space.
  await link.setDevices([link.findDevice('b')!])
  await vi.waitFor(() => expect(document.querySelector('.sheet')).toBeNull())
})
