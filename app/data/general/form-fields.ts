import { isYes, type Flag } from './codes'
import { formatDate } from './time-labels'

/**
 * A field of a form that the backend defines, such as the data of a pet or the values of a growth record. It also
 * contains the current value.
 */
export interface FormFieldRecord {
  /**
   * NUMBER, STRING, BOOLEAN, DATE, TIME, DATETIME, JSON or GROUP. The last two mean that the user chooses from a list
   * of options.
   */
  dataType?: string
  unit?: string
  isRequired?: Flag
  validationRule?: FieldRule
  /** The selected options, if the user can select several. */
  multiSelected?: string[]
  /** Text that the user has entered for the option "其他" (other). */
  otherValue?: string
  /** The date (YYYY-MM-DD) and the time (HH:mm) of a DATETIME field. */
  dateValue?: string
  timeValue?: string
  /** Error message if the value is invalid, otherwise empty. */
  validationError?: string
  /**
   * The code, the label and the value of the field. The names of these three properties differ from form to form, and
   * are in the `FormConfig` of the form.
   */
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

/** Differences between the forms for different types of records. */
export interface FormConfig {
  /** Names of the properties that contain the code, the label and the value of a field. */
  fieldKey: string
  fieldName: string
  valueKey: string
  /** Whether error messages are also shown as toasts. */
  toasts?: boolean
}

/** The option "other", for which the user enters a text. Selecting it deselects all other options. */
export const OTHER_OPTION = '其他'

/** Maximum number of options that are shown in the form itself. Longer lists open in a sheet. */
export const MAX_INLINE_OPTIONS = 4

export type FieldKind = 'number' | 'text' | 'boolean' | 'choice' | 'date' | 'time' | 'datetime'

const FIELD_KINDS: Record<string, FieldKind> = {
  NUMBER: 'number',
  STRING: 'text',
  BOOLEAN: 'boolean',
  JSON: 'choice',
  GROUP: 'choice',
  DATE: 'date',
  TIME: 'time',
  DATETIME: 'datetime',
}

export const getFieldKind = ({ dataType }: FormFieldRecord): FieldKind | undefined =>
  FIELD_KINDS[dataType?.toUpperCase() ?? '']

export const getFieldOptions = ({ validationRule }: FormFieldRecord): string[] => validationRule?.options ?? []

export const isMultipleChoice = (field: FormFieldRecord): boolean =>
  getFieldKind(field) === 'choice' && !!field.validationRule?.multi

export const isRequiredField = ({ isRequired, validationRule }: FormFieldRecord): boolean =>
  isYes(isRequired || validationRule?.required)

/** Whether the form shows the unit of a field. */
export const showUnit = ({ unit, dataType }: FormFieldRecord): boolean =>
  !!unit && !['BOOLEAN', 'DATETIME', 'DATE', 'TIME', 'JSON'].includes(dataType?.toUpperCase() ?? '')

/**
 * Parses the validation rule of a field. It can be an object or JSON text. Returns null if the text isn't valid JSON.
 */
export function parseFieldRule(rule: unknown): FieldRule | null {
  if (typeof rule !== 'string') return rule && typeof rule === 'object' ? { ...rule } : {}
  if (!rule.trim()) return {}
  try {
    const parsed: unknown = JSON.parse(rule)
    return parsed && typeof parsed === 'object' ? parsed : {}
  } catch {
    return null
  }
}

export const compareSortOrder = (a: { sortOrder?: number | string }, b: { sortOrder?: number | string }): number =>
  parseSortOrder(a) - parseSortOrder(b)
const parseSortOrder = ({ sortOrder }: { sortOrder?: number | string }) => Number.parseInt(`${sortOrder ?? 0}`) || 0

// Choices

/** Returns the selected options of a field. A single choice has at most one. */
export function getChosenOptions(field: FormFieldRecord, { valueKey }: FormConfig): string[] {
  const value = (isMultipleChoice(field) && field.multiSelected) || field[valueKey]
  if (Array.isArray(value)) return value
  return value ? [`${value}`] : []
}

export function setChosenOptions(field: FormFieldRecord, { valueKey }: FormConfig, selectedOptions: string[]): void {
  if (isMultipleChoice(field)) field.multiSelected = field[valueKey] = selectedOptions
  else field[valueKey] = selectedOptions[0] ?? ''
  if (!selectedOptions.includes(OTHER_OPTION)) field.otherValue = ''
}

/** Returns the selected options after the user has tapped one of them in a multiple choice. */
export function toggleOption(selectedOptions: string[], option: string): string[] {
  if (selectedOptions.includes(option)) return selectedOptions.filter((one) => one !== option)
  return option === OTHER_OPTION ? [OTHER_OPTION] : [...selectedOptions.filter((one) => one !== OTHER_OPTION), option]
}

/**
 * If the value of a field isn't in its list of options, selects the option "其他" (other) and uses the value as its
 * text. Does nothing if the field has no such option.
 */
export function convertUnlistedValueToCustomText(field: FormFieldRecord, form: FormConfig): void {
  const options = getFieldOptions(field)
  if (getFieldKind(field) !== 'choice' || !options.includes(OTHER_OPTION)) return
  const selectedOptions = getChosenOptions(field, form)
  const customOptions = selectedOptions.filter((one) => !options.includes(one))
  if (!customOptions.length && (selectedOptions.length || !field.otherValue)) return
  field.otherValue ||= customOptions.join(',')
  const listedOptions = isMultipleChoice(field)
    ? selectedOptions.filter((one) => options.includes(one) && one !== OTHER_OPTION)
    : []
  setChosenOptions(field, form, [...listedOptions, OTHER_OPTION])
}

const isCustomOption = (field: FormFieldRecord, option: string) =>
  option === OTHER_OPTION || !getFieldOptions(field).includes(option)

/** Whether the form shows a text field for an answer that isn't in the list of options. */
export const showOtherInput = (field: FormFieldRecord, form: FormConfig): boolean =>
  getFieldKind(field) === 'choice' && getChosenOptions(field, form).some((option) => isCustomOption(field, option))

/**
 * Returns the selected options as they are saved. The option "其他" (other) is replaced by the text that the user has
 * entered for it.
 */
export function getOptionsToSave(field: FormFieldRecord, form: FormConfig): string[] {
  const customText = field.otherValue?.trim() ? field.otherValue : ''
  return [
    ...new Set(
      getChosenOptions(field, form).map((option) =>
        customText && isCustomOption(field, option) ? customText : option,
      ),
    ),
  ]
}

// Numbers

const MAX_NUMBER_LENGTH = 8

/**
 * Prepares an entered number for parsing: removes spaces and the unit, and replaces a Chinese comma or full stop by a
 * decimal point. A comma before three digits is removed, because it only separates thousands.
 */
export const normalizeNumberInput = (input: string): string =>
  input
    .normalize('NFKC')
    .replace(/\s|,(?=\d{3}(?!\d))/g, '')
    .replace(/[,。]/g, '.')
    .replace(/^(-?[\d.]+)[^\d.]+$/, '$1')

/** Returns the first number in the entered text, with at most two decimals. */
export function extractNumber(input: string): string {
  const number = /\d+\.?\d{0,2}|\.\d{0,2}/.exec(normalizeNumberInput(input))
  return number?.[0].slice(0, MAX_NUMBER_LENGTH) ?? ''
}

/** Formats a number for a record, such as "0.5" for ".5". Returns an empty text if there is no number. */
export function formatNumberValue(value: unknown): string {
  const number = Number.parseFloat(`${value}`)
  return Number.isNaN(number) ? '' : `${number}`
}

/**
 * Sets the value of a number field and returns an error message if it is too small or too large. The minimum is only
 * checked when the input is complete, because the first digit of a valid number can be too small.
 */
export function setNumberValue(
  field: FormFieldRecord,
  form: FormConfig,
  input: string,
  isInputComplete = false,
): string {
  const text = extractNumber(input)
  const number = Number.parseFloat(text)
  const { min, max } = field.validationRule ?? {}
  const gap = form.toasts ? '' : ' '
  field[form.valueKey] = isInputComplete ? text.replace(/\.$/, '') : text
  field.validationError = ''
  if (number > Number(max ?? NaN)) field.validationError = `数值不能超过${gap}${max}`
  else if (isInputComplete && number < Number(min ?? NaN)) field.validationError = `数值不能低于${gap}${min}`
  return field.validationError
}

/** Checks all number fields of a form before it is sent, because the user may not have left the last field yet. */
export function validateNumbers(fields: FormFieldRecord[], form: FormConfig): void {
  for (const field of fields)
    if (getFieldKind(field) === 'number') setNumberValue(field, form, `${field[form.valueKey]}`, true)
}

// Dates and times

/** Removes the seconds of a time, such as "08:30" for "08:30:00". */
export const formatTimeValue = (time: unknown): string => `${time ?? ''}`.split(':').slice(0, 2).join(':')

/**
 * Sets the date or the time of a DATETIME field. If the user has only chosen a date, the time is 00:00. If the user has
 * only chosen a time, the date is today.
 */
export function setDateTimePart(
  field: FormFieldRecord,
  { valueKey }: FormConfig,
  part: 'dateValue' | 'timeValue',
  value: string,
) {
  field[part] = value
  const { dateValue, timeValue } = field
  field[valueKey] = dateValue || timeValue ? `${dateValue || formatDate(new Date())} ${timeValue || '00:00'}` : ''
}

/** Sets the value of a DATETIME field to a stored date and time. */
export function setDateTime(field: FormFieldRecord, { valueKey }: FormConfig, dateTime: string) {
  const [date, ...rest] = dateTime.split(' ')
  Object.assign(field, { [valueKey]: dateTime, dateValue: date, timeValue: rest.join(' ') })
}
