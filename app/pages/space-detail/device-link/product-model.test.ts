import { expect, test } from 'vitest'
import type { ThingProperty, ThingValueType } from '../../../data/devices/device'
import { findGearOptions, getGearRange, toLightModes } from './product-model'

const createGearProperty = (id: string, valueType?: Partial<ThingValueType>, value?: unknown) =>
  ({ id, name: id, valueType, expands: { metrics: [{ id: 'gear', range: true, value }] } }) as ThingProperty
const createEnumType = (...values: number[]) => ({
  type: 'enum',
  elements: values.map((value) => ({ value, text: '' })),
})

test.each([
  ['named gears', createEnumType(1, 2, 3, 4, 5), undefined, ['1档 ', '2档 ', '3档 ', '4档 ', '实验模式 ']],
  ['named gears from zero', createEnumType(0, 1, 2, 3), undefined, ['0档 ', '1档 ', '2档 ', '3档 ']],
  ['a range in the metrics', { type: 'int', max: 9 }, [0, 5], ['1档', '2档', '3档', '4档', '5档']],
  ['the value type', { type: 'int', min: 0, max: 3 }, undefined, ['1档', '2档', '3档']],
  ['a step that leads nowhere', { type: 'int', max: 2, step: 0 }, undefined, ['1档', '2档']],
])('finds gears: %s', (_, valueType, metric, labels) => {
  const model = { properties: [createGearProperty('fan_gear', valueType, metric), createGearProperty('filter_gear')] }
  expect(findGearOptions(model, 'fan_gear')!.map(({ label }) => label)).toEqual(labels)
  expect(findGearOptions(model, 'filter_gear')).toBeNull()
})

test('uses the gears 0 to 5 if the product does not tell its range', () => {
  const properties = [
    createGearProperty('fan_gear', { type: 'int', min: 1, max: 7, step: 3 }),
    createGearProperty('wave_gear', { max: 0 }),
  ]
  expect(getGearRange({ properties }, 'fan_gear')).toEqual([1, 4, 7])
  expect(getGearRange({ properties }, 'wave_gear')).toEqual([0, 1, 2, 3, 4, 5])
  expect(getGearRange({ properties }, 'filter_gear')).toEqual([0, 1, 2, 3, 4, 5])
})

test('gives light effects a short label and a colour', () => {
  expect(
    toLightModes([
      { value: 'neutral_white', text: '中性白光（混养）' },
      { value: 'new', text: '极光' },
    ]),
  ).toEqual([
    { value: 'neutral_white', label: '中性白', fullLabel: '中性白光（混养）', color: '#f5f5f5' },
    { value: 'new', label: '极光', fullLabel: '极光', color: '#94a3b8' },
  ])
})
