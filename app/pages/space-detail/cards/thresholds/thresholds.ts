import type { ThingProperty } from '../../../../data/devices/device'
import { formatUnit } from '../../../../data/devices/scene-options'
import { listNumbersInSteps } from '../../device-link/product-model'

/** A setting of a sensor, such as the temperature above which it raises an alarm, with the values to choose from. */
export interface ThresholdItem {
  id: string
  name: string
  description: string
  valueType: 'int' | 'float'
  unit: string
  /** Name of an icon, `ri:…`. */
  icon: string
  color: string
  min: number
  max: number
  step: number
  /** Number of decimals of a float. */
  scale?: number
  /** Shown if the device hasn't reported a value. */
  default: number
  /** If present, only these values can be chosen, by their names. */
  namedChoices?: ThresholdChoice[]
}

export interface ThresholdChoice {
  text: string
  value: number
}

const createThresholdItem = (
  id: string,
  name: string,
  description: string,
  unit: string,
  [icon, color]: [icon: string, color: string],
  [min, max, step, defaultValue]: [min: number, max: number, step: number, defaultValue: number],
): ThresholdItem => {
  const type = unit === '℃' ? { valueType: 'float' as const, scale: 2 } : { valueType: 'int' as const }
  return { id, name, description, unit, icon, color, min, max, step, default: defaultValue, ...type }
}

/** The thresholds of sensors whose thing model doesn't list any. */
const DEFAULT_THRESHOLDS: readonly ThresholdItem[] = [
  createThresholdItem(
    'low_tds_threshold',
    'TDS过低阈值',
    '低于此值将触发告警',
    'ppm',
    ['ri:water-flash-line', '#3b82f6'],
    [10, 200, 10, 50],
  ),
  createThresholdItem(
    'high_tds_threshold',
    'TDS过高阈值',
    '高于此值将触发告警',
    'ppm',
    ['ri:water-flash-line', '#ef4444'],
    [100, 1000, 50, 500],
  ),
  createThresholdItem(
    'low_temp_threshold',
    '温度过低阈值',
    '低于此温度将触发告警',
    '℃',
    ['ri:temp-cold-line', '#3b82f6'],
    [0, 30, 0.5, 18],
  ),
  createThresholdItem(
    'high_temp_threshold',
    '温度过高阈值',
    '高于此温度将触发告警',
    '℃',
    ['ri:temp-hot-line', '#ef4444'],
    [20, 50, 0.5, 28],
  ),
  createThresholdItem(
    'detection_interval',
    '检测间隔',
    '设备检测水质的时间间隔',
    '秒',
    ['ri:timer-line', '#8b5cf6'],
    [10, 600, 10, 120],
  ),
  createThresholdItem(
    'reporting_interval',
    '上报间隔',
    '设备上报数据的时间间隔',
    '秒',
    ['ri:upload-cloud-line', '#8b5cf6'],
    [300, 1800, 60, 900],
  ),
  createThresholdItem(
    'tds_diff',
    'TDS上报差值',
    'TDS变化超过此值才上报',
    'ppm',
    ['ri:pulse-line', '#10b981'],
    [5, 100, 5, 10],
  ),
  createThresholdItem(
    'temp_diff',
    '温度上报差值',
    '温度变化超过此值才上报',
    '℃',
    ['ri:temp-cold-line', '#10b981'],
    [0.1, 5, 0.1, 0.5],
  ),
]
export const THRESHOLD_IDS = DEFAULT_THRESHOLDS.map(({ id }) => id)

/**
 * Default thresholds by property id. If the thing model of a product doesn't say everything about a threshold, such as
 * its range, the rest is taken from here. `temp_diff` has another range and icon than in `DEFAULT_THRESHOLDS`.
 */
const FALLBACKS_BY_ID: Record<string, ThresholdItem> = Object.fromEntries(
  DEFAULT_THRESHOLDS.map((item) => [item.id, item]),
)
FALLBACKS_BY_ID.temp_diff = {
  ...FALLBACKS_BY_ID.temp_diff,
  icon: 'ri:pulse-line',
  min: 0.5,
  max: 10,
  step: 0.5,
  default: 2,
}

/** Returns the allowed values of a property. Thing models define them in three different ways, or not at all. */
function getValueRange({ valueType, expands, defaultValue }: ThingProperty): Partial<ThresholdItem> {
  const metrics = expands?.metrics ?? []
  const rangeMetric = metrics.find(({ range, value }) => range && Array.isArray(value))
  if (rangeMetric) {
    const [min, max] = (rangeMetric.value as unknown[]).map(Number)
    return { min, max, step: rangeMetric.step || 1, default: Number(defaultValue ?? min) }
  }
  const namedChoices = metrics
    .filter(({ range, value }) => !range && value !== undefined && value !== null)
    .map(({ name, value }) => ({ text: name || String(value), value: Number(value) }))
  if (namedChoices.length) return { namedChoices, default: Number(defaultValue ?? namedChoices[0].value) }
  const { min, max, step } = valueType?.spec ?? {}
  if (min === undefined || max === undefined) return {}
  return { min, max, step: step || 1, default: Number(defaultValue ?? min) }
}

/** Returns the thresholds among the properties of a product, or the default thresholds if there are none. */
export function getThresholds(properties: readonly ThingProperty[] = []): readonly ThresholdItem[] {
  const items = properties
    .filter(({ id }) => id in FALLBACKS_BY_ID)
    .map((property): ThresholdItem => {
      const { id, name, description, valueType, expands } = property
      const isFloat = valueType?.type === 'float'
      return {
        ...FALLBACKS_BY_ID[id],
        name: name || id,
        description: description || expands?.description || '',
        valueType: isFloat ? 'float' : 'int',
        unit: valueType?.unit || expands?.unit || '',
        scale: isFloat ? (valueType.scale ?? valueType.spec?.scale) : undefined,
        ...getValueRange(property),
      }
    })
  return items.length ? items : DEFAULT_THRESHOLDS
}

const SECONDS_PER_MINUTE = 60
const isInSeconds = ({ unit }: ThresholdItem) => unit === '秒' || unit === 'seconds'
/** Whether an interval is chosen in minutes. Half an hour in seconds would be hard to read. */
const isShownInMinutes = (item: ThresholdItem) => isInSeconds(item) && item.min >= SECONDS_PER_MINUTE
const formatItemUnit = ({ unit }: ThresholdItem) => (unit === 'celsiusDegrees' ? '℃' : formatUnit(unit))

/** Formats the value of a threshold for users. Returns its unit separately. */
export function getValueLabel(item: ThresholdItem, value: number): { text: string; unit: string } {
  if (item.namedChoices)
    return { text: item.namedChoices.find((choice) => choice.value === value)?.text ?? String(value), unit: '' }
  const isWholeMinutes = isInSeconds(item) && value >= SECONDS_PER_MINUTE && value % SECONDS_PER_MINUTE === 0
  return isWholeMinutes
    ? { text: String(value / SECONDS_PER_MINUTE), unit: '分钟' }
    : { text: String(value), unit: formatItemUnit(item) }
}

/** Returns the values from which users can choose, and their common unit. */
export function getThresholdChoices(item: ThresholdItem): { choices: readonly ThresholdChoice[]; unit: string } {
  if (item.namedChoices) return { choices: item.namedChoices, unit: '' }
  const unitSize = isShownInMinutes(item) ? SECONDS_PER_MINUTE : 1
  const formatNumber = (value: number) =>
    item.valueType === 'float' ? value.toFixed(item.scale || 1) : String(Number(value.toFixed(2)))
  const step = isShownInMinutes(item) ? Math.max(item.step, SECONDS_PER_MINUTE) : item.step
  const choices = listNumbersInSteps(item.min, item.max, step).map((value) => {
    const text = formatNumber(value / unitSize)
    return { text, value: item.valueType === 'float' ? Number(text) * unitSize : value }
  })
  return { choices, unit: isShownInMinutes(item) ? '分钟' : formatItemUnit(item) }
}

/** Returns the index of the choice that is nearest to a value. */
export function findNearestChoiceIndex(wantedValue: number, choices: readonly ThresholdChoice[]): number {
  const distances = choices.map((choice) => Math.abs(choice.value - wantedValue))
  return Math.max(0, distances.indexOf(Math.min(...distances)))
}
