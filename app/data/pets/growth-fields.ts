import { isYes, type Flag } from '../general/codes'
import { log } from '../../shell/log'
import {
  answersOf,
  bySortOrder,
  chooseOptions,
  fitToOptions,
  formatTimeValue,
  isMultiple,
  kindOf,
  numberText,
  optionsOf,
  OTHER,
  parseRule,
  readMoment,
  type FieldRule,
  type FormFieldRecord,
  type FormKind,
} from '../general/form-fields'

/** A measurement that a behaviour type asks for, as the backend defines it. */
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

/** The same measurement, ready to be filled in. */
export interface GrowthMetric extends FormFieldRecord, Pick<GrowthMetricDef, 'metricCode' | 'metricName' | 'required'> {
  /** Its `metricCode` and `metricName`. */
  value: string
  label: string
  metricValue: string | boolean | string[]
}

export const GROWTH_FORM: FormKind = {
  fieldKey: 'value',
  fieldName: 'label',
  valueKey: 'metricValue',
  toasts: true,
}

/** One value of a stored growth record; the backend fills some of the members. */
export interface StoredMetricValue {
  metricCode: string
  stringValue?: string | number | boolean | null
  numberValue?: number | null
  booleanValue?: boolean | null
  dateValue?: string | null
  timeValue?: string | null
  datetimeValue?: string | null
}

/** A behaviour type's measurements in the order of the form, all empty. */
export const prepareMetrics = (definitions: GrowthMetricDef[] | undefined): GrowthMetric[] =>
  [...(definitions ?? [])].sort(bySortOrder).map(prepareMetric)

function prepareMetric(definition: GrowthMetricDef): GrowthMetric {
  const rule = parseRule(definition.validationRule)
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

/** A choice without options has nothing to draw; a value that it has stored stays. */
export const isMetricShown = (metric: GrowthMetric): boolean =>
  metric.dataType?.toUpperCase() !== 'JSON' || optionsOf(metric).length > 0

/** Fills the metrics with what a record has stored. */
export function readMetrics(metrics: GrowthMetric[], stored: StoredMetricValue[] | null | undefined): void {
  for (const metric of metrics) {
    const entry = stored?.find(({ metricCode }) => metricCode === metric.metricCode)
    if (!entry) continue
    const { stringValue, numberValue, booleanValue, dateValue, timeValue, datetimeValue } = entry
    const value = stringValue ?? numberValue ?? booleanValue ?? dateValue ?? timeValue ?? datetimeValue ?? ''
    if (isMultiple(metric)) chooseOptions(metric, GROWTH_FORM, `${value}`.split(',').filter(Boolean))
    else if (kindOf(metric) === 'boolean') metric.metricValue = isYes(value)
    else if (kindOf(metric) === 'datetime') readMoment(metric, GROWTH_FORM, `${value}`)
    else metric.metricValue = `${value}`
    fitToOptions(metric, GROWTH_FORM)
  }
}

/** The value that a record keeps; null when there is none, as for a switch that is off. */
export function metricAnswer(metric: GrowthMetric): string | true | null {
  const { metricValue } = metric
  switch (kindOf(metric)) {
    case 'boolean':
      return metricValue === true || null
    case 'choice':
      return answersOf(metric, GROWTH_FORM).join(',') || null
    case 'number':
      return numberText(metricValue) || null
    case 'time':
      return formatTimeValue(metricValue) || null
    default:
      return `${metricValue}` || null
  }
}

/** Whether the metric says something: "其他" without a text of the user's own does not. */
function isFilled(metric: GrowthMetric): boolean {
  if (kindOf(metric) === 'boolean') return metric.metricValue !== ''
  const answer = `${metricAnswer(metric) ?? ''}`.trim()
  return answer !== '' && !(kindOf(metric) === 'choice' && answer === OTHER)
}

const isRequired = ({ isRequired, required, validationRule: rule }: GrowthMetric) =>
  [isRequired, required, rule?.required, (rule as { isRequired?: Flag }).isRequired].some(isYes)

/** Whether the record can be saved: nothing pending, nothing required left out, and at least one value in it. */
export function areMetricsComplete(metrics: GrowthMetric[]): boolean {
  const shown = metrics.filter(isMetricShown)
  return (
    shown.every((metric) => !metric.validationError && (isFilled(metric) || !isRequired(metric))) &&
    metrics.some((metric) => isFilled(metric) && metric.metricValue !== false)
  )
}
