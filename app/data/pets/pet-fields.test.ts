import { expect, test } from 'vitest'
import {
  getPetFormErrorMessage,
  formatStoredValue,
  createPetField,
  createPetFields,
  fillFields,
  serialiseFields,
} from './pet-fields'

const define = (dataType: string, validationRule: object | string = {}, more = {}) =>
  createPetField({ fieldCode: 'f', fieldName: '字段', dataType, validationRule: validationRule as string, ...more })

test('sorts the fields and parses their rules and units', () => {
  const fields = createPetFields([
    { fieldCode: 'a', fieldName: 'a', dataType: 'NUMBER', sortOrder: '10', fieldConfig: '{"unit":"kg"}' },
    { fieldCode: 'b', fieldName: 'b', dataType: 'GROUP', sortOrder: 9, validationRule: '{"multi":true}' },
    { fieldCode: 'c', fieldName: 'c', dataType: 'STRING', validationRule: 'not json', fieldConfig: 'not json' },
  ])
  expect(fields).toMatchObject([
    { fieldCode: 'c', validationRule: {}, unit: '', fieldValue: '' },
    { fieldCode: 'b', validationRule: { multi: true }, fieldValue: [] },
    { fieldCode: 'a', unit: 'kg' },
  ])
})

const options = ['A', 'B', '其他']

/** Columns: data type, rule, stored value, value after it was loaded and saved again, text on the pet's page. */
test.each([
  ['NUMBER', {}, '5.2', '5.2', '5.2kg'],
  ['STRING', {}, ' 你好 ', ' 你好 ', ' 你好 '],
  ['BOOLEAN', {}, 'true', 'true', '是'],
  ['BOOLEAN', {}, 'false', 'false', '否'],
  ['DATE', {}, '2024-03-05', '2024-03-05', '2024-03-05'],
  ['TIME', {}, '08:30:00', '08:30:00', '08:30:00'],
  ['TIME', {}, '08:30', '08:30:00', '08:30'],
  ['DATETIME', {}, '2024-03-05 08:30:00', '2024-03-05 08:30:00', '2024-03-05 08:30:00'],
  ['JSON', { options }, 'A', 'A', 'A'],
  ['JSON', { options }, '自己写的', '自己写的', '自己写的'],
  ['GROUP', { options, multi: true }, '["A","B"]', '["A","B"]', 'A、B'],
  ['GROUP', { options, multi: true }, '["A","红,绿"]', '["A","红,绿"]', 'A、红,绿'],
  ['GROUP', { options, multi: true }, 'A,B', '["A","B"]', 'A,B'],
  ['GROUP', { options, multi: true }, '[]', undefined, '待完善'],
  ['STRING', {}, undefined, undefined, '待完善'],
])('loads, saves and shows a %s field with rule %o and value %s', (dataType, rule, stored, saved, shown) => {
  const field = define(dataType, rule, { fieldConfig: '{"unit":"kg"}' })
  fillFields([field], { f: stored })
  expect(serialiseFields([field])?.f).toBe(saved)
  expect(formatStoredValue(field, stored)).toBe(shown)
})

test.each([
  ['a required field without value', define('STRING', {}, { isRequired: '1' }), '', '请填写字段'],
  ['a required choice without option', define('GROUP', { multi: true }, { isRequired: 1 }), [], '请填写字段'],
  ['an empty field that only its rule requires', define('STRING', { required: true }), '', ''],
  ['a switch that is off', define('BOOLEAN', {}, { isRequired: true }), false, ''],
  ['a number below its bound', define('NUMBER', { min: 10 }), '5', '字段：数值不能低于 10'],
])('checks before saving: %s', (_, field, value, errorMessage) => {
  field.fieldValue = value
  expect(getPetFormErrorMessage([field])).toBe(errorMessage)
})
