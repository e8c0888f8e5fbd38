import type { Flag } from '../general/codes'
import { log } from '../../shell/log'
import {
  getOptionsToSave,
  compareSortOrder,
  validateNumbers,
  setChosenOptions,
  convertUnlistedValueToCustomText,
  isMultipleChoice,
  getFieldKind,
  formatNumberValue,
  parseFieldRule,
  setDateTime,
  type FieldRule,
  type FormFieldRecord,
  type FormConfig,
} from '../general/form-fields'

/** The definition of a form field for the pets of a category. It comes from the backend. */
export interface PetFieldDef {
  /** The key of the field's value in `PetRecord.fields`. */
  fieldCode: string
  fieldName: string
  dataType: string
  isRequired?: Flag
  sortOrder?: number | string
  validationRule?: string | FieldRule | null
  /** JSON text that contains the `unit`. */
  fieldConfig?: string | null
}

/** A field in the form for pets. It contains the value that the user has entered. */
export interface PetField extends FormFieldRecord {
  fieldCode: string
  fieldName: string
  dataType: string
  fieldValue: string | boolean | string[]
}

export const PET_FORM: FormConfig = { fieldKey: 'fieldCode', fieldName: 'fieldName', valueKey: 'fieldValue' }

/** Creates an empty form field for a definition. */
export function createPetField(definition: PetFieldDef): PetField {
  const validationRule = parseFieldRule(definition.validationRule)
  if (!validationRule) log('warn', 'pet-fields', `The rule of ${definition.fieldCode} cannot be read`)
  const unit = (parseFieldRule(definition.fieldConfig) as { unit?: string } | null)?.unit ?? ''
  const field: PetField = { ...definition, unit, validationRule: validationRule ?? {}, fieldValue: '' }
  if (isMultipleChoice(field)) field.fieldValue = []
  const emptyValues = { multiSelected: undefined, otherValue: '', dateValue: '', timeValue: '', validationError: '' }
  return Object.assign(field, emptyValues)
}

/** Creates an empty form field for each definition, in the order of the form. */
export const createPetFields = (definitions: PetFieldDef[]): PetField[] =>
  [...definitions].sort(compareSortOrder).map(createPetField)

/** Fills the form fields with the stored values of a pet. */
export function fillFields(fields: PetField[], storedValues: Record<string, unknown> | null | undefined): void {
  for (const field of fields) {
    const value = storedValues?.[field.fieldCode]
    if (value === undefined || value === null || value === '') continue
    if (isMultipleChoice(field))
      setChosenOptions(field, PET_FORM, parseStoredOptions(value) ?? `${value}`.split(',').filter(Boolean))
    else if (getFieldKind(field) === 'boolean') field.fieldValue = `${value}` === 'true'
    else if (getFieldKind(field) === 'datetime') setDateTime(field, PET_FORM, `${value}`)
    else field.fieldValue = `${value}`
    convertUnlistedValueToCustomText(field, PET_FORM)
  }
}

/** Returns the options of a stored multiple choice, or null if they were not stored as JSON. */
function parseStoredOptions(value: unknown): string[] | null {
  if (Array.isArray(value)) return value
  try {
    const parsed: unknown = JSON.parse(`${value}`)
    return Array.isArray(parsed) ? parsed : [`${value}`]
  } catch {
    return null
  }
}

const isFieldEmpty = ({ fieldValue }: PetField) =>
  fieldValue === '' || fieldValue === null || fieldValue === undefined || (fieldValue as string[]).length === 0

/**
 * Whether a field with `isRequired` is empty. The pet can't be saved until the user fills such a field. Returns false
 * for a field that only its `validationRule` requires. The form also marks such a field as required, but the pet can be
 * saved without it.
 */
export const isRequiredFieldEmpty = (field: PetField): boolean =>
  [true, 1, '1'].includes(field.isRequired!) && isFieldEmpty(field)

/** Returns the error message for the first invalid field, or an empty text if the pet can be saved. */
export function getPetFormErrorMessage(fields: PetField[]): string {
  validateNumbers(fields, PET_FORM)
  for (const field of fields) {
    if (field.validationError) return `${field.fieldName}：${field.validationError}`
    if (isRequiredFieldEmpty(field)) return `请填写${field.fieldName}`
  }
  return ''
}

/** Converts the form fields into texts for `PetRecord.fields`. Returns undefined if all fields are empty. */
export function serialiseFields(fields: PetField[]): Record<string, string> | undefined {
  const filledFields = fields.filter((field) => !isFieldEmpty(field))
  if (!filledFields.length) return undefined
  return Object.fromEntries(filledFields.map((field) => [field.fieldCode, serialiseField(field)]))
}

function serialiseField(field: PetField): string {
  const kind = getFieldKind(field)
  if (isMultipleChoice(field)) return JSON.stringify(getOptionsToSave(field, PET_FORM))
  if (kind === 'choice') return getOptionsToSave(field, PET_FORM)[0]
  if (kind === 'number') return formatNumberValue(field.fieldValue)
  // Users select times without seconds, but the backend needs them.
  if (kind === 'time' || kind === 'datetime') return `${field.fieldValue}`.replace(/(^| )\d+:\d+$/, '$&:00')
  return `${field.fieldValue}`
}

/** Text for a field without a value: "to be completed". */
export const UNFILLED = '待完善'

/** Formats the stored value of a field for the pet's page. */
export function formatStoredValue(field: PetField, storedValue: unknown): string {
  if (storedValue === undefined || storedValue === null || storedValue === '') return UNFILLED
  const kind = getFieldKind(field)
  if (kind === 'boolean') return `${storedValue}` === 'true' ? '是' : '否'
  if (isMultipleChoice(field)) return (parseStoredOptions(storedValue) ?? [`${storedValue}`]).join('、') || UNFILLED
  return kind === 'number' ? `${storedValue}${field.unit ?? ''}` : `${storedValue}`
}
