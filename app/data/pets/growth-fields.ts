import { isYes, type Flag } from '../general/codes'
import { log } from '../../shell/log'
import {
  getOptionsToSave,
  compareSortOrder,
  setChosenOptions,
  convertUnlistedValueToCustomText,
  formatTimeValue,
  isMultipleChoice,
  getFieldKind,
  formatNumberValue,
  getFieldOptions,
  OTHER_OPTION,
  parseFieldRule,
  setDateTime,
  type FieldRule,
  type FormFieldRecord,
  type FormConfig,
} from '../general/form-fields'

/** The definition of a value that a growth record can contain, such as a weight. It comes from the backend. */
export interface GrowthMetricDef {
  metricCode: string
  metricName: string
  sortOrder?: number | string
  dataType: string
  unit?: string
  isRequired?: Flag
  required?: boolean
  validationRule?: string | (FieldRule & { isRequired?: Flag }) | null
}

/** A field in the form for growth records. It contains the value that the user has entered. */
export interface GrowthMetric extends FormFieldRecord, Pick<GrowthMetricDef, 'metricCode' | 'metricName' | 'required'> {
  /** `value` and `label` are the same as `metricCode` and `metricName`. */
  value: string
  label: string
  metricValue: string | boolean | string[]
}

export const GROWTH_FORM: FormConfig = {
  fieldKey: 'value',
  fieldName: 'label',
  valueKey: 'metricValue',
  toasts: true,
}

/** One value of a stored growth record. The backend sets only some of the fields. */
export interface StoredMetricValue {
  metricCode: string
  stringValue?: string | number | boolean | null
  numberValue?: number | null
  booleanValue?: boolean | null
  dateValue?: string | null
  timeValue?: string | null
  datetimeValue?: string | null
}

/** Creates an empty form field for each definition, in the order of the form. */
export const createGrowthMetrics = (definitions: GrowthMetricDef[] | undefined): GrowthMetric[] =>
  [...(definitions ?? [])].sort(compareSortOrder).map(createGrowthMetric)

function createGrowthMetric(definition: GrowthMetricDef): GrowthMetric {
  const rule = parseFieldRule(definition.validationRule)
  if (!rule) log('warn', 'growth-fields', `解析${definition.metricName}的validationRule失败：`)
  return {
    ...definition,
    value: definition.metricCode,
    label: definition.metricName,
    validationRule: { ...rule, min: rule?.min || 0.01, max: rule?.max || 999 },
    metricValue: '',
    otherValue: '',
    multiSelected: [],
    dateValue: '',
    timeValue: '',
    validationError: '',
  }
}

/** Whether a form field is shown. A choice without options is hidden, but keeps its stored value. */
export const isMetricShown = (metric: GrowthMetric): boolean =>
  metric.dataType?.toUpperCase() !== 'JSON' || getFieldOptions(metric).length > 0

/** Fills the form fields with the values of a stored record. */
export function fillMetrics(metrics: GrowthMetric[], storedValues: StoredMetricValue[] | null | undefined): void {
  for (const metric of metrics) {
    const storedValue = storedValues?.find(({ metricCode }) => metricCode === metric.metricCode)
    if (!storedValue) continue
    const { stringValue, numberValue, booleanValue, dateValue, timeValue, datetimeValue } = storedValue
    const value = stringValue ?? numberValue ?? booleanValue ?? dateValue ?? timeValue ?? datetimeValue ?? ''
    if (isMultipleChoice(metric)) setChosenOptions(metric, GROWTH_FORM, `${value}`.split(',').filter(Boolean))
    else if (getFieldKind(metric) === 'boolean') metric.metricValue = isYes(value)
    else if (getFieldKind(metric) === 'datetime') setDateTime(metric, GROWTH_FORM, `${value}`)
    else metric.metricValue = `${value}`
    convertUnlistedValueToCustomText(metric, GROWTH_FORM)
  }
}

/**
 * Returns the entered value of a form field as it is saved. Returns null for an empty field or a switch that is off.
 */
export function serialiseMetric(metric: GrowthMetric): string | true | null {
  const { metricValue } = metric
  switch (getFieldKind(metric)) {
    case 'boolean':
      return metricValue === true || null
    case 'choice':
      return getOptionsToSave(metric, GROWTH_FORM).join(',') || null
    case 'number':
      return formatNumberValue(metricValue) || null
    case 'time':
      return formatTimeValue(metricValue) || null
    default:
      return `${metricValue}` || null
  }
}

/**
 * Whether a form field has a value. The option "其他" (other) doesn't count until the user has entered a text for it.
 */
function isFilled(metric: GrowthMetric): boolean {
  if (getFieldKind(metric) === 'boolean') return metric.metricValue !== ''
  const answer = `${serialiseMetric(metric) ?? ''}`.trim()
  return answer !== '' && !(getFieldKind(metric) === 'choice' && answer === OTHER_OPTION)
}

const isRequired = ({ isRequired, required, validationRule: rule }: GrowthMetric) =>
  [isRequired, required, rule?.required, (rule as { isRequired?: Flag }).isRequired].some(isYes)

/**
 * Whether the record can be saved: no field has an error message, all required fields are filled, and there is at least
 * one value.
 */
export function areMetricsComplete(metrics: GrowthMetric[]): boolean {
  const visibleMetrics = metrics.filter(isMetricShown)
  return (
    visibleMetrics.every((metric) => !metric.validationError && (isFilled(metric) || !isRequired(metric))) &&
    metrics.some((metric) => isFilled(metric) && metric.metricValue !== false)
  )
}
