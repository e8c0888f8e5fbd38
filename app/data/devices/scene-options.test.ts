import { expect, test } from 'vitest'
import type { ThingProperty } from './device'
import {
  categorizedOptions,
  toDisplayedValue,
  getActionTypesFromMetadata,
  getConditionParamsFromMetadata,
  formatActionLabel,
  getOperatorChoices,
  findActionOption,
  getInputPlaceholder,
  toDeviceValue,
  getPropertyUnit,
} from './scene-options'
import { createEmptyTask, type TaskAction } from './scene-task'
import type { ThingModel } from './thing-model'

const createModel = (...properties: ThingProperty[]): ThingModel => ({
  properties,
  functions: [
    { id: 'sunrise', name: '日出' },
    { id: 'feed', name: '喂食', inputs: [{ id: 'times', name: '份数', valueType: { type: 'int' } }] },
  ],
  events: [],
})

function property(
  id: string,
  name: string,
  valueType: ThingProperty['valueType'],
  expands: ThingProperty['expands'] = {},
): ThingProperty {
  const defaultExpands = { type: ['read', 'write', 'report'], groupId: 'user_light', groupName: '灯光' }
  return { id, name, valueType, expands: { ...defaultExpands, ...expands } }
}
const createLevelRange = (value: number[]) => ({ metrics: [{ id: 'gear', range: true, value }] })
const createEnum = (...texts: string[]) => ({ type: 'enum', elements: texts.map((text, value) => ({ value, text })) })
const LIGHT = property('light_on', '照明开关', { type: 'boolean' })
const COLOUR = property('light_color', '灯光颜色', { type: 'int' })
const DIM = property('light_brightness', '亮度', { type: 'int', unit: 'percent', min: 1, max: 100 })
const EFFECT = property('lighting_effect', '灯效', createEnum('彩虹', '月光'))

test.each<[what: string, property: ThingProperty, options: string[], choices?: string[]]>([
  ['a switch', LIGHT, ['开启照明', '关闭照明']],
  ['a property that is hidden from users', { ...LIGHT, expands: { ...LIGHT.expands, groupId: 'group_light' } }, []],
  ['a property that can only be read', { ...LIGHT, expands: { ...LIGHT.expands, type: ['report'] } }, []],
  ['the list of favourite colours', property('favorite_color_array', '收藏', { type: 'array' }), []],
  ['a favourite colour', property('favorite_color_index', '收藏颜色', { type: 'int' }), ['收藏颜色']],
  ['a list of levels', property('mode', '模式', createEnum('关', '低', '3档')), ['选择模式'], ['关闭', '1档', '3档']],
  ['a light effect', EFFECT, ['选择灯效'], ['彩虹', '月光']],
  ['any other list', property('water', '水源', createEnum('缸', '桶')), ['水源: 缸', '水源: 桶'], ['缸', '桶']],
  [
    'a range of levels',
    property('gear', '水泵', { type: 'int' }, createLevelRange([0, 2])),
    ['选择水泵'],
    ['关闭', '1档', '2档'],
  ],
  ['levels without a range', property('gear', '水泵', { type: 'int' }, createLevelRange([0, 2, 5])), ['水泵']],
  ['a number', DIM, ['亮度']],
])('lists the actions for %s', (_, one, options, choices) => {
  const [, , ...offered] = getActionTypesFromMetadata(createModel(one))
  expect(offered.map(({ name }) => name)).toEqual(options)
  expect(offered[0]?.choices?.map(({ name }) => name)).toEqual(choices)
})

test('lists properties without a group first', () => {
  const propertyWithoutGroupName = property('speed', '速度', { type: 'int' }, { groupName: undefined })
  const groups = categorizedOptions(getActionTypesFromMetadata(createModel(LIGHT, propertyWithoutGroupName)))
  expect(groups.map(([name, options]) => [name, options.length])).toEqual([
    ['其他功能', 1],
    ['功能调用', 2],
    ['灯光配置', 2],
  ])
})

test('lists the properties that can be used as a condition, and their operators', () => {
  const propertyWithoutGroup: ThingProperty = {
    id: 'temp',
    name: '水温',
    valueType: { type: 'float', unit: 'celsiusDegrees' },
  }
  const hidden = property('lid', '上盖', { type: 'boolean' }, { groupId: 'group_module' })
  const gear = property('gear', '水泵', { type: 'int' }, createLevelRange([0, 1]))
  const params = getConditionParamsFromMetadata(createModel(LIGHT, COLOUR, propertyWithoutGroup, hidden, gear, EFFECT))
  expect(params.map(({ value, choices }) => [value, choices?.length])).toEqual([
    ['light_on', undefined],
    ['temp', undefined],
    ['gear', 2],
    ['lighting_effect', 2],
  ])
  const getOperatorNames = (one: ThingProperty) => getOperatorChoices(one).map(({ name }) => name)
  expect(getOperatorNames(LIGHT)).toEqual(['处于开启', '处于关闭'])
  expect(getOperatorNames(gear)).toEqual(['等于'])
  expect(getOperatorNames(propertyWithoutGroup)).toEqual(['大于', '大于等于', '小于', '小于等于', '等于', '处于'])
})

test.each<[unit: string | undefined, id: string, shown: string]>([
  ['celsiusDegrees', 'temp', '°C'],
  ['CELSIUS', 'temp', '°C'],
  ['rgbw', 'lamp', 'rgbw'],
  ['lumen', 'lamp', 'lumen'],
  [undefined, 'humidity', '%'],
  [undefined, 'lamp', ''],
])('formats the unit %s of the property %s as %j', (unit, id, shown) => {
  expect(getPropertyUnit(property(id, '', { type: 'int', unit }))).toBe(shown)
})

test.each<[type: string, min: number | undefined, hint: string]>([
  ['int', 10, '10'],
  ['int', undefined, '0'],
  ['float', undefined, '0.0'],
  ['string', undefined, '请输入'],
])('returns a placeholder for the type %s with the minimum %s: %s', (type, min, hint) => {
  expect(getInputPlaceholder(property('one', '', { type, min }))).toBe(hint)
})

test.each<[Partial<TaskAction>, string]>([
  [{ propertyId: 'light_on', value: false }, '关闭照明'],
  [{ propertyId: 'light_brightness', value: '40' }, '设置亮度为40'],
  [{ propertyId: 'light_color', value: 0xff0000 }, '设置灯光颜色为#FF0000'],
  [{ propertyId: 'lighting_effect', value: 1 }, '设置灯效为月光'],
  [{ actionType: 'function', functionId: 'feed', functionInputs: { times: 2 } }, '喂食 份数:2'],
  [{ propertyId: 'gone', typeName: '老功能' }, '老功能'],
])('formats the action %j as %s, even if users can no longer choose it', (action, label) => {
  const hidden = { ...COLOUR, expands: {} }
  const model = createModel(LIGHT, hidden, DIM, EFFECT)
  const completeAction: TaskAction = { ...createEmptyTask().action, actionType: 'property', ...action }
  expect(formatActionLabel(completeAction, model)).toBe(label)
  expect(!!findActionOption(completeAction, model)).toBe(action.propertyId !== 'gone')
})

test.each([
  [0, 255, 50, 128],
  [1, 100, 50, 50],
])('converts a brightness between %d and %d from percent and back', (min, max, shown, written) => {
  const light = property('light_brightness', '亮度', { type: 'int', unit: 'percent', min, max })
  expect(toDeviceValue(light, shown)).toBe(written)
  expect(toDisplayedValue(light, written)).toBe(shown)
})
