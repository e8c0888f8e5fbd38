import { isYes, type Flag } from './codes'
import { formatDate } from './time-labels'

/**
 * Forms whose fields the backend defines: the fields of a pet category, the measurements of a growth record. A field
 * carries its value with it; these are the rules for changing and reading that value, whatever kind of record it is for.
 */
export interface FormFieldRecord {
  /** NUMBER, STRING, BOOLEAN, DATE, TIME, DATETIME; JSON and GROUP both are a choice among options. */
  dataType?: string
  unit?: string
  isRequired?: Flag
  validationRule?: FieldRule
  /** The chosen options of a multiple choice. */
  multiSelected?: string[]
  /** The user's own text under the option "其他". */
  otherValue?: string
  /** The halves of a DATETIME: YYYY-MM-DD and HH:mm. */
  dateValue?: string
  timeValue?: string
  /** Why the value cannot be saved as it is; empty when it can. */
  validationError?: string
  /** Code, label and value, under the names that `FormKind` gives. */
  [member: string]: unknown
}

export interface FieldRule {
  required?: Flag
  multi?: Flag
  options?: string[]
  maxLength?: number
  min?: number
  max?: number
}

/** Where the forms for different kinds of records differ. */
export interface FormKind {
  /** The members that hold a field's code, label and value. */
  fieldKey: string
  fieldName: string
  valueKey: string
  /** What is wrong with a value is told by a toast, too. */
  toasts?: boolean
}

/** Chosen, it stands for a text of the user's own and excludes every other option. */
export const OTHER = '其他'

/** More options than this are chosen on a sheet of their own. */
export const INLINE_OPTIONS = 4

export type FieldKind = 'number' | 'text' | 'boolean' | 'choice' | 'date' | 'time' | 'datetime'

const KINDS: Record<string, FieldKind> = {
  NUMBER: 'number',
  STRING: 'text',
  BOOLEAN: 'boolean',
  JSON: 'choice',
  GROUP: 'choice',
  DATE: 'date',
  TIME: 'time',
  DATETIME: 'datetime',
}

export const kindOf = ({ dataType }: FormFieldRecord): FieldKind | undefined => KINDS[dataType?.toUpperCase() ?? '']

export const optionsOf = ({ validationRule }: FormFieldRecord): string[] => validationRule?.options ?? []

export const isMultiple = (field: FormFieldRecord): boolean =>
  kindOf(field) === 'choice' && !!field.validationRule?.multi

export const isRequiredField = ({ isRequired, validationRule }: FormFieldRecord): boolean =>
  isYes(isRequired || validationRule?.required)

export const showUnit = ({ unit, dataType }: FormFieldRecord): boolean =>
  !!unit && !['BOOLEAN', 'DATETIME', 'DATE', 'TIME', 'JSON'].includes(dataType?.toUpperCase() ?? '')

/** A rule as it comes from the backend: an object or its JSON text. Null when the text cannot be read. */
export function parseRule(rule: unknown): FieldRule | null {
  if (typeof rule !== 'string') return rule && typeof rule === 'object' ? { ...rule } : {}
  if (!rule.trim()) return {}
  try {
    const parsed: unknown = JSON.parse(rule)
    return parsed && typeof parsed === 'object' ? parsed : {}
  } catch {
    return null
  }
}

export const bySortOrder = (a: { sortOrder?: number | string }, b: { sortOrder?: number | string }): number =>
  orderOf(a) - orderOf(b)
const orderOf = ({ sortOrder }: { sortOrder?: number | string }) => Number.parseInt(`${sortOrder ?? 0}`) || 0

// Choices

/** The chosen options; a single choice has at most one. */
export function chosenOptions(field: FormFieldRecord, { valueKey }: FormKind): string[] {
  const chosen = (isMultiple(field) && field.multiSelected) || field[valueKey]
  if (Array.isArray(chosen)) return chosen
  return chosen ? [`${chosen}`] : []
}

export function chooseOptions(field: FormFieldRecord, { valueKey }: FormKind, chosen: string[]): void {
  if (isMultiple(field)) field.multiSelected = field[valueKey] = chosen
  else field[valueKey] = chosen[0] ?? ''
  if (!chosen.includes(OTHER)) field.otherValue = ''
}

/** A multiple choice after a tap on one of its options. */
export function toggleOption(chosen: string[], option: string): string[] {
  if (chosen.includes(option)) return chosen.filter((one) => one !== option)
  return option === OTHER ? [OTHER] : [...chosen.filter((one) => one !== OTHER), option]
}

/**
 * A stored text that is none of the options is the user's own: it moves behind "其他". Where the options lack "其他" it
 * stays as it is.
 */
export function fitToOptions(field: FormFieldRecord, kind: FormKind): void {
  const options = optionsOf(field)
  if (kindOf(field) !== 'choice' || !options.includes(OTHER)) return
  const chosen = chosenOptions(field, kind)
  const own = chosen.filter((one) => !options.includes(one))
  if (!own.length && (chosen.length || !field.otherValue)) return
  field.otherValue ||= own.join(',')
  const known = isMultiple(field) ? chosen.filter((one) => options.includes(one) && one !== OTHER) : []
  chooseOptions(field, kind, [...known, OTHER])
}

const isOwn = (field: FormFieldRecord, option: string) => option === OTHER || !optionsOf(field).includes(option)

export const showOtherInput = (field: FormFieldRecord, kind: FormKind): boolean =>
  kindOf(field) === 'choice' && chosenOptions(field, kind).some((option) => isOwn(field, option))

/** What is saved of a choice: the user's own text in place of "其他", unless that text is blank. */
export function answersOf(field: FormFieldRecord, kind: FormKind): string[] {
  const own = field.otherValue?.trim() ? field.otherValue : ''
  return [...new Set(chosenOptions(field, kind).map((option) => (own && isOwn(field, option) ? own : option)))]
}

// Numbers

const LONGEST_NUMBER = 8

/**
 * The number that was typed or pasted, without its unit, and with a point where Chinese keyboards write a comma or a full
 * stop. No number here has three decimals, so a comma before three digits only makes a large one easier to read.
 */
export const withPoint = (typed: string): string =>
  typed
    .normalize('NFKC')
    .replace(/\s|,(?=\d{3}(?!\d))/g, '')
    .replace(/[,。]/g, '.')
    .replace(/^(-?[\d.]+)[^\d.]+$/, '$1')

/** The first number in what was typed or pasted, with at most two decimals. */
export function cleanNumber(typed: string): string {
  const number = /\d+\.?\d{0,2}|\.\d{0,2}/.exec(withPoint(typed))
  return number?.[0].slice(0, LONGEST_NUMBER) ?? ''
}

/** A number as records have it, 0.5 for ".5"; empty where there is none. */
export function numberText(typed: unknown): string {
  const number = Number.parseFloat(`${typed}`)
  return Number.isNaN(number) ? '' : `${number}`
}

/**
 * Takes what was typed into a number field, and answers what is wrong with it. The lower bound waits until the field is
 * left: on the way to 15 everybody passes 1. A number out of bounds stays until the user changes it.
 */
export function writeNumber(field: FormFieldRecord, kind: FormKind, typed: string, isDone = false): string {
  const text = cleanNumber(typed)
  const number = Number.parseFloat(text)
  const { min, max } = field.validationRule ?? {}
  const gap = kind.toasts ? '' : ' '
  field[kind.valueKey] = isDone ? text.replace(/\.$/, '') : text
  field.validationError = ''
  if (number > Number(max ?? NaN)) field.validationError = `数值不能超过${gap}${max}`
  else if (isDone && number < Number(min ?? NaN)) field.validationError = `数值不能低于${gap}${min}`
  return field.validationError
}

/** Before a form is sent: somebody may still be typing a number. */
export function checkNumbers(fields: FormFieldRecord[], kind: FormKind): void {
  for (const field of fields) if (kindOf(field) === 'number') writeNumber(field, kind, `${field[kind.valueKey]}`, true)
}

// Moments

/** The first two parts of a time: 08:30:00 reads 08:30. */
export const formatTimeValue = (time: unknown): string => `${time ?? ''}`.split(':').slice(0, 2).join(':')

/** Takes a picked half of a date and time: a date alone counts from midnight, a time alone means today. */
export function writeMoment(
  field: FormFieldRecord,
  { valueKey }: FormKind,
  half: 'dateValue' | 'timeValue',
  picked: string,
) {
  field[half] = picked
  const { dateValue, timeValue } = field
  field[valueKey] = dateValue || timeValue ? `${dateValue || formatDate(new Date())} ${timeValue || '00:00'}` : ''
}

/** Takes a stored date and time. */
export function readMoment(field: FormFieldRecord, { valueKey }: FormKind, moment: string) {
  const [date, ...rest] = moment.split(' ')
  Object.assign(field, { [valueKey]: moment, dateValue: date, timeValue: rest.join(' ') })
}
