import { describe, expect, test } from 'vitest'
import { boundNumber, fitToOptions, toggleOption, writeMoment, writeNumber, type FormFieldRecord } from './form-fields'
import { GROWTH_FORM } from '../pets/growth-fields'
import { PET_FORM } from '../pets/pet-fields'

test.each([
  ['12.345', {}, '12.34'],
  ['1.2.3', {}, '1.2'],
  ['12a', {}, '12'],
  ['abc', {}, ''],
  ['150', { max: 100 }, '100'],
  ['1', { min: 10 }, '1'],
])('typing %s with the bounds %o leaves %s', (typed, rule, text) => expect(boundNumber(typed, rule).text).toBe(text))

test.each([
  ['5', '10', '数值不能低于 10'],
  ['15', '15', ''],
  ['.', '', ''],
  ['12.', '12', ''],
])('leaving a number field with %s in it', (typed, text, told) => {
  const field: FormFieldRecord = { validationRule: { min: 10 }, validationError: '' }
  expect(writeNumber(field, PET_FORM, typed, true)).toBe(told)
  expect(field).toMatchObject({ fieldValue: text, validationError: told })
})

test('a broken bound holds a pet back until another number is typed, a growth record until the field is left', () => {
  const field: FormFieldRecord = { validationRule: { max: 50 } }
  writeNumber(field, PET_FORM, '70')
  writeNumber(field, PET_FORM, '50', true)
  expect(field.validationError).toBe('数值不能超过 50')
  writeNumber(field, PET_FORM, '40')
  expect(field.validationError).toBe('')

  expect(writeNumber(field, GROWTH_FORM, '70')).toBe('数值不能超过50')
  expect(field.validationError).toBe('数值不能超过50')
  writeNumber(field, GROWTH_FORM, '50', true)
  expect(field.validationError).toBe('')
})

test('a lone 0 becomes the smallest number of a growth record while it is typed', () => {
  const field: FormFieldRecord = { validationRule: { min: 0.01 } }
  expect(writeNumber(field, GROWTH_FORM, '0')).toBe('数值不能低于0.01')
  expect(field.metricValue).toBe('0.01')
})

test.each([
  [['A', 'B'], '其他', ['其他']],
  [['其他'], 'A', ['A']],
  [['A'], 'A', []],
  [['A'], 'B', ['A', 'B']],
])('with %o chosen, a tap on %s gives %o', (chosen, option, after) => expect(toggleOption(chosen, option)).toEqual(after))

describe('a stored choice that is none of the options', () => {
  const choice = (options: string[], fieldValue: unknown, more = {}) => {
    const field: FormFieldRecord = { dataType: 'JSON', validationRule: { options, ...more }, fieldValue }
    fitToOptions(field, PET_FORM)
    return field
  }
  test.each([
    ['moves behind 其他', choice(['A', '其他'], 'X'), { fieldValue: '其他', otherValue: 'X' }],
    ['stays where there is no 其他', choice(['A', 'B'], 'X'), { fieldValue: 'X' }],
    [
      'leaves the chosen options of a multiple choice alone',
      choice(['A', '其他'], ['A', 'X', 'Y'], { multi: true }),
      { fieldValue: ['A', '其他'], multiSelected: ['A', '其他'], otherValue: 'X,Y' },
    ],
  ])('%s', (_, field, expected) => expect(field).toMatchObject(expected))
})

test('a date and a time make a moment, alone and together', () => {
  const field: FormFieldRecord = {}
  writeMoment(field, PET_FORM, 'dateValue', '2024-03-05')
  expect(field.fieldValue).toBe('2024-03-05 00:00')
  writeMoment(field, PET_FORM, 'timeValue', '08:30')
  expect(field.fieldValue).toBe('2024-03-05 08:30')

  const onlyTime: FormFieldRecord = {}
  writeMoment(onlyTime, PET_FORM, 'timeValue', '08:30')
  const now = new Date()
  expect(new Date(`${onlyTime.fieldValue}`).toDateString()).toBe(now.toDateString())
})
