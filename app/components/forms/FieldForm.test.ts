/*
 * Mounts FieldForm with reactive fields built from small definitions, then compares what the user
 * sees with what `serialiseFields` returns for saving. `open` hands out the same reactive field
 * that the form edits, so a test can check the input, the field and the saved value side by side.
 * Timers are fake throughout, which is why `tap` has to advance the clock itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { GROWTH_FORM, createGrowthMetrics } from '../../data/pets/growth-fields'
import { createPetFields, serialiseFields, type PetFieldDef } from '../../data/pets/pet-fields'
import { overlays } from '../../shell/overlays'
import { mountComponent } from '../../testing/mount'
import FieldForm from './FieldForm.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const define = (dataType: string, validationRule = {}, more = {}): PetFieldDef => ({
  fieldCode: 'f',
  fieldName: '字段',
  dataType,
  validationRule,
  ...more,
})
function open(definition: PetFieldDef, value?: string | string[], props = {}) {
  const fields = reactive(createPetFields([definition]))
  // A missing or empty string leaves the field as `createPetFields` made it.
  if (value) fields[0].fieldValue = value
  const { host } = mountComponent(FieldForm, { fields, ...props })
  return { host, field: fields[0], saved: () => serialiseFields(fields)?.f }
}

async function tap(text: string, wait = 400) {
  // The trimmed text must match completely, so 'A' does not hit a label such as 'A, D'. Of several
  // matches the last in the document is clicked.
  const found = [...document.querySelectorAll<HTMLElement>('button, label')].findLast(
    (element) => element.textContent?.trim() === text,
  )
  found!.click()
  await vi.advanceTimersByTimeAsync(wait)
}
function type(input: HTMLInputElement, text: string) {
  input.value = text
  input.dispatchEvent(new Event('input'))
  return nextTick()
}

const letters = ['A', 'B', 'C', 'D', 'E']

test('keeps a number that is out of range, and shows an error message', async () => {
  const { host, field } = open(define('number', { min: 10, max: 200 }))
  const input = host.querySelector('input')!
  const getErrorMessage = () => host.querySelector('[role=alert]')?.textContent
  // The 元 is dropped, but 4500 stays in both the input and the field although the maximum is 200;
  // only the message tells the user.
  await type(input, '4500元')
  expect([input.value, field.fieldValue, getErrorMessage()]).toEqual(['4500', '4500', '数值不能超过 200'])
  // 1 is below the minimum of 10 but could be the start of 15, so the message about the lower
  // limit is expected only after the blur.
  await type(input, '1')
  expect([input.value, getErrorMessage()]).toEqual(['1', undefined])
  input.dispatchEvent(new Event('blur'))
  await nextTick()
  expect([input.value, getErrorMessage()]).toEqual(['1', '数值不能低于 10'])
})

test('shows the error message of a growth record in a toast, too', async () => {
  const fields = reactive(createGrowthMetrics([{ metricCode: 'm', metricName: '食量', dataType: 'NUMBER' }]))
  const { host } = mountComponent(FieldForm, { fields, kind: GROWTH_FORM })
  await type(host.querySelector('input')!, '1234')
  expect(overlays.toast?.title).toBe('数值不能超过999')
  expect(fields[0].metricValue).toBe('1234')
})

test('shows up to four options in the form, and more of them in a sheet', async () => {
  // Four options, B to E, are the most that appear directly in the form; the fifth letter below
  // brings up the sheet.
  const few = open(define('JSON', { options: letters.slice(1) }))
  await tap('C')
  expect(few.saved()).toBe('C')

  const many = open(define('JSON', { options: letters }))
  await tap('请选择')
  await tap('E')
  expect(many.saved()).toBe('E')
  expect(document.querySelector('[role=dialog]')).toBeNull()

  const several = open(define('GROUP', { options: letters, multi: true }))
  await tap('请选择')
  await tap('A')
  await tap('D')
  // With `multi`, taps in the sheet are not saved until 确定 is tapped, whereas the single choice
  // above was saved by the tap alone.
  expect(several.saved()).toBeUndefined()
  await tap('确定')
  expect(several.saved()).toBe('["A","D"]')
  expect(several.host.textContent).toContain('A, D')
})

test.each([
  [
    'shows a text that is not among the options in the field of 其他',
    define('JSON', { options: ['A', '其他'] }),
    'X',
    'X',
  ],
  [
    'shows such a text also if other options are chosen',
    define('GROUP', { options: ['A', '其他'], multi: true }),
    ['A', 'X'],
    'X',
  ],
  ['shows such a text in a field of its own if there is no 其他', define('JSON', { options: ['A', 'B'] }), 'X', ''],
])('%s', async (_, definition, value, own) => {
  const { host, saved } = open(definition, value)
  const input = host.querySelector<HTMLInputElement>('[placeholder=请输入自定义内容]')!
  expect(input.value).toBe(own)
  // Opening the form must not alter a stored value that is missing from the options: 'X' stays
  // 'X', and the list is saved as '["A","X"]'.
  expect(saved()).toBe(Array.isArray(value) ? JSON.stringify(value) : value)
  await type(input, '自己写的')
  expect(saved()).toContain('自己写的')
})

test('stores chosen dates and times in their full format', async () => {
  vi.setSystemTime(new Date(2024, 4, 20, 9, 5))
  const { host, saved } = open(define('DATETIME'))
  await tap('选择日期')
  await tap('确定')
  // A date without a time is saved with midnight. The time picker then starts at the faked clock,
  // 09:05, and the seconds are filled with 00.
  expect(saved()).toBe('2024-05-20 00:00:00')
  await tap('选择时间')
  await tap('确定')
  expect(saved()).toBe('2024-05-20 09:05:00')
  expect(host.textContent).toContain('09:05')

  const time = open(define('TIME'), '08:30:00')
  await tap('08:30')
  await tap('确定')
  expect(time.saved()).toBe('08:30:00')
})

test('stores a date correctly if the time picker has been opened meanwhile', async () => {
  vi.setSystemTime(new Date(2024, 4, 20, 9, 5))
  const { field } = open(define('DATETIME'))
  await tap('选择日期')
  // Only 10 ms pass here instead of 400, so the time picker is tapped right after the date was
  // confirmed. The date must still arrive, and the time must stay empty.
  await tap('确定', 10)
  await tap('选择时间')
  expect([field.dateValue, field.timeValue]).toEqual(['2024-05-20', ''])
})

// A field counts as required with the number 1 as well as the string '1'. The unit 次 appears in
// the label of a GROUP field but not of a JSON field.
test.each([
  ['a required switch that is off', define('BOOLEAN', {}, { isRequired: 1 }), '字段 * 请记录字段'],
  ['an empty multiple choice', define('GROUP', { options: ['A'], multi: true, required: '1' }), '字段 （多选）*'],
  ['a choice with a unit', define('GROUP', {}, { fieldConfig: '{"unit":"次"}' }), '字段 （选填）次'],
  ['a JSON choice with a unit', define('JSON', {}, { fieldConfig: '{"unit":"次"}' }), '字段 （选填）'],
  ['a field of unknown type', define('PICTURE'), '字段 （选填）'],
])('the label of %s', (_, definition, text) => {
  const { host } = open(definition, undefined, { checkRequired: true })
  expect(host.querySelector('label')!.textContent!.replace(/\s+/g, ' ').trim()).toBe(text)
})
