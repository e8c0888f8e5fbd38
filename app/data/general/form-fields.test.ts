import { describe, expect, test } from 'vitest'
import {
  extractNumber,
  convertUnlistedValueToCustomText,
  toggleOption,
  normalizeNumberInput,
  setDateTimePart,
  setNumberValue,
  type FormFieldRecord,
} from './form-fields'
import { PET_FORM } from '../pets/pet-fields'

test.each([
  ['12.345', '12.34'],
  ['1.2.3', '1.2'],
  ['12a', '12'],
  ['abc', ''],
  ['4,5', '4.5'],
  ['4。5', '4.5'],
  ['４．５', '4.5'],
  ['体重约 1,234.5 克', '1234.5'],
  ['3-4', '3'],
])('extracts the number from %s: %s', (typed, text) => expect(extractNumber(typed)).toBe(text))

test.each([
  ['４．５ ℃', '4.5'],
  ['1,000ppm', '1000'],
  ['-3', '-3'],
  ['-', '-'],
  ['约 26 度', '约26度'],
])('prepares the input %s for parsing: %s', (typed, text) => expect(normalizeNumberInput(typed)).toBe(text))

test.each<[typed: string, isDone: boolean, text: string, told: string]>([
  ['4500', false, '4500', '数值不能超过 200'],
  ['4500', true, '4500', '数值不能超过 200'],
  ['0', false, '0', ''],
  ['0', true, '0', '数值不能低于 0.5'],
  ['0.5', true, '0.5', ''],
  ['12.', true, '12', ''],
  ['.', true, '', ''],
])('validates the number %s (input complete: %s)', (typed, isDone, text, told) => {
  const field: FormFieldRecord = { validationRule: { min: 0.5, max: 200 } }
  expect(setNumberValue(field, PET_FORM, typed, isDone)).toBe(told)
  expect(field).toMatchObject({ fieldValue: text, validationError: told })
})

test.each([
  [['A', 'B'], '其他', ['其他']],
  [['其他'], 'A', ['A']],
  [['A'], 'A', []],
  [['A'], 'B', ['A', 'B']],
])('changes the selected options %o after a tap on %s to %o', (chosen, option, after) =>
  expect(toggleOption(chosen, option)).toEqual(after),
)

describe('a stored value that is missing in the options', () => {
  const createChoice = (options: string[], fieldValue: unknown, more = {}) => {
    const field: FormFieldRecord = { dataType: 'JSON', validationRule: { options, ...more }, fieldValue }
    convertUnlistedValueToCustomText(field, PET_FORM)
    return field
  }
  test.each([
    ['becomes the text of the option 其他', createChoice(['A', '其他'], 'X'), { fieldValue: '其他', otherValue: 'X' }],
    ['stays unchanged without the option 其他', createChoice(['A', 'B'], 'X'), { fieldValue: 'X' }],
    [
      'keeps the other selected options of a multiple choice',
      createChoice(['A', '其他'], ['A', 'X', 'Y'], { multi: true }),
      { fieldValue: ['A', '其他'], multiSelected: ['A', '其他'], otherValue: 'X,Y' },
    ],
  ])('%s', (_, field, expected) => expect(field).toMatchObject(expected))
})

test('combines a date and a time, and adds the missing part if there is only one', () => {
  const field: FormFieldRecord = {}
  setDateTimePart(field, PET_FORM, 'dateValue', '2024-03-05')
  expect(field.fieldValue).toBe('2024-03-05 00:00')
  setDateTimePart(field, PET_FORM, 'timeValue', '08:30')
  expect(field.fieldValue).toBe('2024-03-05 08:30')

  const onlyTime: FormFieldRecord = {}
  setDateTimePart(onlyTime, PET_FORM, 'timeValue', '08:30')
  const now = new Date()
  expect(new Date(`${onlyTime.fieldValue}`).toDateString()).toBe(now.toDateString())
})
