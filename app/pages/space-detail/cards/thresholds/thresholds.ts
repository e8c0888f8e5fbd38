import type { ThingProperty } from '../../../../data/devices/device'
import { formatUnit } from '../../../../data/devices/scene-options'
import { steps } from '../../device-link/product-model'

/** A limit or interval that a sensor keeps: what it is about, and the values to choose from. */
export interface ThresholdItem {
  id: string
  name: string
  description: string
  valueType: 'int' | 'float'
  unit: string
  /** ri:… */
  icon: string
  color: string
  min: number
  max: number
  step: number
  /** Decimals of a float. */
  scale?: number
  /** For a device that has not reported any. */
  default: number
  /** The only values that there are, each with its name. */
  named?: Choice[]
}

export interface Choice {
  text: string
  value: number
}

const item = (
  id: string,
  name: string,
  description: string,
  unit: string,
  [icon, color]: [icon: string, color: string],
  [min, max, step, usual]: [min: number, max: number, step: number, usual: number],
): ThresholdItem => {
  const type = unit === '℃' ? { valueType: 'float' as const, scale: 2 } : { valueType: 'int' as const }
  return { id, name, description, unit, icon, color, min, max, step, default: usual, ...type }
}

/** For sensors that do not tell what can be set. */
const THRESHOLDS: readonly ThresholdItem[] = [
  item(
    'low_tds_threshold',
    'TDS过低阈值',
    '低于此值将触发告警',
    'ppm',
    ['ri:water-flash-line', '#3b82f6'],
    [10, 200, 10, 50],
  ),
  item(
    'high_tds_threshold',
    'TDS过高阈值',
    '高于此值将触发告警',
    'ppm',
    ['ri:water-flash-line', '#ef4444'],
    [100, 1000, 50, 500],
  ),
  item(
    'low_temp_threshold',
    '温度过低阈值',
    '低于此温度将触发告警',
    '℃',
    ['ri:temp-cold-line', '#3b82f6'],
    [0, 30, 0.5, 18],
  ),
  item(
    'high_temp_threshold',
    '温度过高阈值',
    '高于此温度将触发告警',
    '℃',
    ['ri:temp-hot-line', '#ef4444'],
    [20, 50, 0.5, 28],
  ),
  item(
    'detection_interval',
    '检测间隔',
    '设备检测水质的时间间隔',
    '秒',
    ['ri:timer-line', '#8b5cf6'],
    [10, 600, 10, 120],
  ),
  item(
    'reporting_interval',
    '上报间隔',
    '设备上报数据的时间间隔',
    '秒',
    ['ri:upload-cloud-line', '#8b5cf6'],
    [300, 1800, 60, 900],
  ),
  item('tds_diff', 'TDS上报差值', 'TDS变化超过此值才上报', 'ppm', ['ri:pulse-line', '#10b981'], [5, 100, 5, 10]),
  item(
    'temp_diff',
    '温度上报差值',
    '温度变化超过此值才上报',
    '℃',
    ['ri:temp-cold-line', '#10b981'],
    [0.1, 5, 0.1, 0.5],
  ),
]
export const THRESHOLD_IDS = THRESHOLDS.map(({ id }) => id)

/** Sensors that tell what can be set, but not how far, differ from the others in this one. */
const FALLBACKS: Record<string, ThresholdItem> = Object.fromEntries(THRESHOLDS.map((one) => [one.id, one]))
FALLBACKS.temp_diff = { ...FALLBACKS.temp_diff, icon: 'ri:pulse-line', min: 0.5, max: 10, step: 0.5, default: 2 }

/** The values that a product allows, in one of three forms; empty when it does not say. */
function rangeOf({ valueType, expands, defaultValue }: ThingProperty): Partial<ThresholdItem> {
  const usual = (otherwise: number) => Number(defaultValue ?? otherwise)
  const metrics = expands?.metrics ?? []
  const span = metrics.find(({ range, value }) => range && Array.isArray(value))
  if (span) {
    const [min, max] = (span.value as unknown[]).map(Number)
    return { min, max, step: span.step || 1, default: usual(min) }
  }
  const named = metrics
    .filter(({ range, value }) => !range && value !== undefined && value !== null)
    .map(({ name, value }) => ({ text: name || String(value), value: Number(value) }))
  if (named.length) return { named, default: usual(named[0].value) }
  const { min, max, step } = valueType?.spec ?? {}
  if (min === undefined || max === undefined) return {}
  return { min, max, step: step || 1, default: usual(min) }
}

/** The thresholds that a product has, in its own order; those that all know when it names none. */
export function thresholdsOf(properties: readonly ThingProperty[] = []): readonly ThresholdItem[] {
  const items = properties
    .filter(({ id }) => id in FALLBACKS)
    .map((property): ThresholdItem => {
      const { id, name, description, valueType, expands } = property
      const isFloat = valueType?.type === 'float'
      return {
        ...FALLBACKS[id],
        name: name || id,
        description: description || expands?.description || '',
        valueType: isFloat ? 'float' : 'int',
        unit: valueType?.unit || expands?.unit || '',
        scale: isFloat ? (valueType.scale ?? valueType.spec?.scale) : undefined,
        ...rangeOf(property),
      }
    })
  return items.length ? items : THRESHOLDS
}

const MINUTE = 60
const isInSeconds = ({ unit }: ThresholdItem) => unit === '秒' || unit === 'seconds'
/** Nobody counts half an hour in seconds. */
const isInMinutes = (one: ThresholdItem) => isInSeconds(one) && one.min >= MINUTE
const unitOf = ({ unit }: ThresholdItem) => (unit === 'celsiusDegrees' ? '℃' : formatUnit(unit))

/** A value as the user reads it. */
export function labelOf(one: ThresholdItem, value: number): { text: string; unit: string } {
  if (one.named) return { text: one.named.find((choice) => choice.value === value)?.text ?? String(value), unit: '' }
  const isWholeMinutes = isInSeconds(one) && value >= MINUTE && value % MINUTE === 0
  return isWholeMinutes ? { text: String(value / MINUTE), unit: '分钟' } : { text: String(value), unit: unitOf(one) }
}

export function choicesOf(one: ThresholdItem): { choices: readonly Choice[]; unit: string } {
  if (one.named) return { choices: one.named, unit: '' }
  const size = isInMinutes(one) ? MINUTE : 1
  const write = (value: number) =>
    one.valueType === 'float' ? value.toFixed(one.scale || 1) : String(Number(value.toFixed(2)))
  const step = isInMinutes(one) ? Math.max(one.step, MINUTE) : one.step
  const choices = steps(one.min, one.max, step).map((value) => {
    const text = write(value / size)
    return { text, value: one.valueType === 'float' ? Number(text) * size : value }
  })
  return { choices, unit: isInMinutes(one) ? '分钟' : unitOf(one) }
}

/** The place of a value among the choices, or of the one nearest to it. */
export function placeOf(value: number, choices: readonly Choice[]): number {
  const distances = choices.map((choice) => Math.abs(choice.value - value))
  return Math.max(0, distances.indexOf(Math.min(...distances)))
}
