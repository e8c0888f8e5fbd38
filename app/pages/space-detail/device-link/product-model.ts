import type { ThingModel } from '../../../data/devices/thing-model'

export interface LightMode {
  value: string | number
  /** A short name with at most three characters. */
  label: string
  fullLabel: string
  color: string
}

/** Colour in which each light effect is shown on its button. */
const EFFECT_COLOURS: Record<string, string> = {
  white: '#ffffff',
  cool_white: '#e0f2fe',
  warm_white: '#fef3c7',
  neutral_white: '#f5f5f5',
  low_night_light: '#dbeafe',
  deep_red: '#dc2626',
  orange_red: '#f97316',
  light_green: '#86efac',
  emerald_green: '#10b981',
  cyan_green_mix: '#14b8a6',
  deep_blue: '#3b82f6',
  light_blue: '#60a5fa',
  lake_blue: '#0284c7',
  blue_white_mix: '#7dd3fc',
  blue_purple: '#8b5cf6',
  light_purple: '#c084fc',
  red_blue_mix: '#a855f7',
  yellow_white_mix: '#fbbf24',
  orange_yellow: '#fb923c',
  warm_yellow: '#fcd34d',
  gray_white: '#9ca3af',
  custom: 'custom',
}

/** Converts the light effects of a product into buttons with a short label and a colour. */
export const toLightModes = (effects: readonly { value: string | number; text: string }[]): LightMode[] =>
  effects.map(({ value, text }) => ({
    value,
    label: text.replace(/[（(][^（()）]*[）)]/g, '').slice(0, 3),
    fullLabel: text,
    color: EFFECT_COLOURS[value] ?? '#94a3b8',
  }))

/** Lists the numbers from `min` to `max`. If the step is not positive, 1 is used. */
export function listNumbersInSteps(min: number, max: number, step: number): number[] {
  const validStep = step > 0 ? step : 1
  // Rounding errors must not remove the last number. For example, 4.9 / 0.1 is a little less than 49.
  const count = Math.floor((max - min) / validStep + 1e-6) + 1
  return Array.from({ length: Math.max(count, 0) }, (_, index) => min + index * validStep)
}

/** Returns the gears (power levels) that a product offers for a property, or null if the product lacks the property. */
export function findGearOptions({ properties }: Pick<ThingModel, 'properties'>, propertyId: string) {
  const { valueType, expands } = properties.find(({ id }) => id === propertyId) ?? {}
  if (!valueType) return null
  if (valueType.type === 'enum' && Array.isArray(valueType.elements)) {
    const values = valueType.elements.map(({ value }) => Number(value))
    const isExperimentalGear = (gear: number) => gear > 3 && gear === values.length
    return values.map((value) => ({ value, label: isExperimentalGear(value) ? '实验模式 ' : `${value}档 ` }))
  }
  const metric = expands?.metrics?.find(({ id, range }) => id === 'gear' || range === true)
  const [min, max] = Array.isArray(metric?.value)
    ? [metric.value[0] || 0, metric.value[1] || 5]
    : [valueType.min ?? 0, valueType.max ?? 5]
  const values = listNumbersInSteps(min, max, valueType.step ?? 1).filter((value) => value > 0)
  return values.map((value) => ({ value, label: `${value}档` }))
}

/** Returns the allowed values of a property, or 0 to 5 if the thing model doesn't define them. */
export function getGearRange({ properties }: Pick<ThingModel, 'properties'>, propertyId: string): number[] {
  const { min, max, step } = properties.find(({ id }) => id === propertyId)?.valueType ?? {}
  return listNumbersInSteps(min || 0, max || 5, step || 1)
}
