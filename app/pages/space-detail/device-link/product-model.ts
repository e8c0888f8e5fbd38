import type { ThingProperty } from '../../../data/devices/device'

export interface LightMode {
  value: string | number
  /** At most three characters. */
  label: string
  fullLabel: string
  color: string
}

export type GearId = 'fan_gear' | 'filter_gear' | 'wave_gear'

export interface GearConfig {
  title: string
  min: number
  max: number
  step: number
  range: number[]
  gearOptions: { value: number; label: string }[]
}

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

export const lightModesOf = (effects: readonly { value: string | number; text: string }[]): LightMode[] =>
  effects.map(({ value, text }) => ({
    value,
    label: text.replace(/[（(].*?[）)]/g, '').slice(0, 3),
    fullLabel: text,
    color: EFFECT_COLOURS[value] ?? '#94a3b8',
  }))

const GEAR_TITLES: Record<GearId, string> = {
  fan_gear: '风扇控制',
  filter_gear: '过滤控制',
  wave_gear: '造浪控制',
}

/** From `min` to `max`. A step that leads nowhere counts as 1. */
export function steps(min: number, max: number, step: number): number[] {
  const stride = step > 0 ? step : 1
  // 4.9 / 0.1 is a little less than 49.
  const count = Math.floor((max - min) / stride + 1e-6) + 1
  return Array.from({ length: Math.max(count, 0) }, (_, index) => min + index * stride)
}

function gearConfigOf(title: string, { valueType, expands }: ThingProperty): GearConfig {
  if (valueType.type === 'enum' && Array.isArray(valueType.elements)) {
    const range = valueType.elements.map(({ value }) => Number(value))
    const gearOptions = range.map((value) => ({
      value,
      label: value > 3 && value === range.length ? '实验模式 ' : `${value}档 `,
    }))
    return { title, min: range[0], max: range.at(-1)!, step: 1, range, gearOptions }
  }
  let min = valueType.min ?? 0
  let max = valueType.max ?? 5
  const step = valueType.step ?? 1
  const metric = expands?.metrics?.find(({ id, range }) => id === 'gear' || range === true)
  if (Array.isArray(metric?.value)) {
    min = metric.value[0] || 0
    max = metric.value[1] || 5
  }
  const range = steps(min, max, step)
  const gearOptions = range.filter((value) => value > 0).map((value) => ({ value, label: `${value}档` }))
  return { title, min, max, step, range, gearOptions }
}

/** The gears that a product has. */
export function gearConfigsOf(properties: readonly ThingProperty[]): Partial<Record<GearId, GearConfig>> {
  const configs: Partial<Record<GearId, GearConfig>> = {}
  for (const [id, title] of Object.entries(GEAR_TITLES) as [GearId, string][]) {
    const property = properties.find((one) => one.id === id)
    if (property?.valueType) configs[id] = gearConfigOf(title, property)
  }
  return configs
}

export function getGearRange(properties: readonly ThingProperty[], propertyId: string): number[] {
  const { min, max, step } = properties.find(({ id }) => id === propertyId)?.valueType ?? {}
  return steps(min || 0, max || 5, step || 1)
}
