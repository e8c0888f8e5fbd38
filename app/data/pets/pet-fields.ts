import type { Flag } from '../general/codes'
import { log } from '../../shell/log'
import {
  answersOf,
  bySortOrder,
  checkNumbers,
  chooseOptions,
  fitToOptions,
  isMultiple,
  kindOf,
  numberText,
  parseRule,
  readMoment,
  type FieldRule,
  type FormFieldRecord,
  type FormKind,
} from '../general/form-fields'

/** A field that a category asks of its pets, as the backend defines it. */
export interface PetFieldDef {
  /** Key of its value in the pet's `fields`. */
  fieldCode: string
  fieldName: string
  dataType: string
  isRequired?: Flag
  sortOrder?: number | string
  validationRule?: string | FieldRule | null
  /** JSON text; holds the `unit`. */
  fieldConfig?: string | null
}

/** The same field, ready to be filled in and shown. */
export interface PetField extends FormFieldRecord {
  fieldCode: string
  fieldName: string
  dataType: string
  fieldValue: string | boolean | string[]
}

export const PET_FORM: FormKind = { fieldKey: 'fieldCode', fieldName: 'fieldName', valueKey: 'fieldValue' }

export function normaliseField(definition: PetFieldDef): PetField {
  const validationRule = parseRule(definition.validationRule)
  if (!validationRule) log('warn', 'pet-fields', `The rule of ${definition.fieldCode} cannot be read`)
  const unit = (parseRule(definition.fieldConfig) as { unit?: string } | null)?.unit ?? ''
  const field: PetField = { ...definition, unit, validationRule: validationRule ?? {}, fieldValue: '' }
  if (isMultiple(field)) field.fieldValue = []
  const unfilled = { multiSelected: undefined, otherValue: '', dateValue: '', timeValue: '', validationError: '' }
  return Object.assign(field, unfilled)
}

/** A category's fields in the order of its form. */
export const normaliseFields = (definitions: PetFieldDef[]): PetField[] =>
  [...definitions].sort(bySortOrder).map(normaliseField)

/** Fills the fields with what a pet has stored. */
export function readFields(fields: PetField[], stored: Record<string, unknown> | null | undefined): void {
  for (const field of fields) {
    const value = stored?.[field.fieldCode]
    if (value === undefined || value === null || value === '') continue
    if (isMultiple(field)) chooseOptions(field, PET_FORM, storedList(value) ?? `${value}`.split(',').filter(Boolean))
    else if (kindOf(field) === 'boolean') field.fieldValue = `${value}` === 'true'
    else if (kindOf(field) === 'datetime') readMoment(field, PET_FORM, `${value}`)
    else field.fieldValue = `${value}`
    fitToOptions(field, PET_FORM)
  }
}

/** The options of a stored multiple choice; null when it was not stored as JSON. */
function storedList(value: unknown): string[] | null {
  if (Array.isArray(value)) return value
  try {
    const parsed: unknown = JSON.parse(`${value}`)
    return Array.isArray(parsed) ? parsed : [`${value}`]
  } catch {
    return null
  }
}

const isEmpty = ({ fieldValue }: PetField) =>
  fieldValue === '' || fieldValue === null || fieldValue === undefined || (fieldValue as string[]).length === 0

/** Required and not filled in. A rule's own `required` marks a field, but does not hold a pet back. */
export const isMissing = (field: PetField): boolean => [true, 1, '1'].includes(field.isRequired!) && isEmpty(field)

/** The first thing that stands against saving, in words for the user; empty when nothing does. */
export function checkFields(fields: PetField[]): string {
  checkNumbers(fields, PET_FORM)
  for (const field of fields) {
    if (field.validationError) return `${field.fieldName}：${field.validationError}`
    if (isMissing(field)) return `请填写${field.fieldName}`
  }
  return ''
}

/** The pet's `fields`: every value as text; undefined when there is none. */
export function serialiseFields(fields: PetField[]): Record<string, string> | undefined {
  const filled = fields.filter((field) => !isEmpty(field))
  if (!filled.length) return undefined
  return Object.fromEntries(filled.map((field) => [field.fieldCode, storedText(field)]))
}

function storedText(field: PetField): string {
  const kind = kindOf(field)
  if (isMultiple(field)) return JSON.stringify(answersOf(field, PET_FORM))
  if (kind === 'choice') return answersOf(field, PET_FORM)[0]
  if (kind === 'number') return numberText(field.fieldValue)
  // The pickers know no seconds, the backend wants them.
  if (kind === 'time' || kind === 'datetime') return `${field.fieldValue}`.replace(/(^| )\d+:\d+$/, '$&:00')
  return `${field.fieldValue}`
}

export const UNFILLED = '待完善'

/** How a stored value reads on the pet's own page. */
export function displayValue(field: PetField, stored: unknown): string {
  if (stored === undefined || stored === null || stored === '') return UNFILLED
  const kind = kindOf(field)
  if (kind === 'boolean') return `${stored}` === 'true' ? '是' : '否'
  if (isMultiple(field)) return (storedList(stored) ?? [`${stored}`]).join('、') || UNFILLED
  return kind === 'number' ? `${stored}${field.unit ?? ''}` : `${stored}`
}
