import type { DeviceState, ThingInput } from '../../app/data/devices/device'
import { NOT_POSSIBLE, refuse } from '../core/area'
import { productOf } from './products'

export type Values = Record<string, unknown>

/**
 * A device as it is kept. What it reports follows from this record and the time of day, so nothing has to tick,
 * and a restart of the backend passes unnoticed.
 */
export interface SimulatedDevice {
  productId: string
  state: DeviceState
  onlineTime: number
  offlineTime: number
  /** The `offlineTime` of the last outage that its people were told of. */
  missedSince: number
  /** What was last set; for a reading, the value around which it drifts. */
  values: Values
  /** Each choice of `light_ctrl_sele_silent` has a light of its own; here those that are not chosen. */
  lamps?: Record<number, Values>
  /** A running or finished water program: the levels that it goes to, one after the other. */
  water?: { levels: number[]; since: number }
  /** Pump and filter rest until then, so that the animals can eat. */
  restUntil?: number
  /** When it last fed, by whatever button or scene. */
  fedAt?: number
  runsOnUntil?: number
  /** In milliseconds. */
  runsOnFor?: number
  /** Alarms that go on, each with the limit that was passed. */
  alarms?: Record<string, number>
}

const MINUTE = 60_000
const LONGEST_REST = 60 * MINUTE
const JUST_FED = 10 * MINUTE
const DAY = 24 * 60 * MINUTE

/** How far readings move to either side, and by which part of a day each lags behind the temperature. */
const DRIFT: Record<string, { size: number; lag: number }> = {
  temp: { size: 0.4, lag: 0 },
  tds: { size: 8, lag: 0.3 },
  humidity: { size: 4, lag: 0.5 },
}
export const READINGS = Object.keys(DRIFT)
/** Water is never quite still. */
const WAVES = 3
/** A reading that moves by less has not really changed. */
export const marginOf = (id: string) => (id === 'liquid_level' ? WAVES : (DRIFT[id]?.size ?? 0))
const LAMP = ['light_on', 'light_brightness', 'light_color', 'favorite_color_index']
const CUSTOM_COLOUR = 255
const LEVEL_PER_SECOND = 5
const DRAINED = 30
const FILLED = 90

export function newDevice(productId: string, now: number, values: Values = {}): SimulatedDevice {
  const defaults = productOf(productId)!.properties.map(({ id, defaultValue }) => [id, defaultValue])
  return {
    productId,
    state: 'online',
    onlineTime: now,
    offlineTime: 0,
    missedSince: 0,
    values: { ...Object.fromEntries(defaults), ...values },
  }
}

/** Everything that the device reports. One that is offline stays at what it last said. */
export function valuesOf(device: SimulatedDevice, time: number): Values {
  const now = device.state === 'online' ? time : device.offlineTime
  const values = { ...device.values, ...waterOf(device, now), ...readingsAround(device.values, now) }
  // What would last longer than it can was begun by a clock that was ahead.
  const lasts = (end = 0, longest = Infinity) => now < end && end <= now + longest
  if (lasts(device.restUntil, LONGEST_REST)) {
    for (const id of ['pump_on', 'filter_on']) if (id in values) values[id] = false
  }
  if ('fed_portions' in values) values.just_fed = lasts(Number(device.fedAt) + JUST_FED, JUST_FED)
  if ('continuous_operation' in values) values.continuous_operation = lasts(device.runsOnUntil, device.runsOnFor)
  // Whole minutes, from the first on: nobody can read what a mere 0 counts.
  values.run_time = Math.floor((now - device.onlineTime) / MINUTE + 1) * 60
  return values
}

/** What is measured at a time, while the device's own values are these. */
export const readingsAround = (values: Values, time: number): Values =>
  Object.fromEntries(
    READINGS.filter((id) => id in values).map((id) => [id, rounded(id, Number(values[id]) + drift(id, time))]),
  )

/** In percent. With less the app drains no water, and heaters stand in the air. */
const LOWEST_LEVEL = 20

/** Each with its limit, or the property that holds it. */
const ALARMS = [
  { id: 'over_temperature', reading: 'temp', limit: 'high_temp_threshold', sign: 1 },
  { id: 'low_temperature', reading: 'temp', limit: 'low_temp_threshold', sign: -1 },
  { id: 'over_tds', reading: 'tds', limit: 'high_tds_threshold', sign: 1 },
  { id: 'low_tds', reading: 'tds', limit: 'low_tds_threshold', sign: -1 },
  { id: 'low_water', reading: 'liquid_level', limit: LOWEST_LEVEL, sign: -1 },
]

export const isAlarmLimit = (id: string) => ALARMS.some(({ limit }) => limit === id)

/**
 * Alarms that what the device measures gives cause for. A reading that hovers at its limit gives one, not one each time:
 * the alarm goes on until the reading has really moved away, or the limit has.
 */
export function alarmsOf(device: SimulatedDevice, now: number): Record<string, number> {
  const { alarms: known = {} } = device
  const values = valuesOf(device, now)
  const limited = ALARMS.map(({ limit, ...alarm }) => ({
    ...alarm,
    limit: Number(typeof limit === 'string' ? values[limit] : limit),
  }))
  const isOn = ({ id, reading, limit, sign }: (typeof limited)[number]) => {
    // A water change empties the tank on purpose.
    if (reading === 'liquid_level' && values.water_proc_running) return id in known
    const margin = known[id] === limit ? marginOf(reading) : 0
    return (Number(values[reading]) - limit) * sign > -margin
  }
  return Object.fromEntries(limited.filter(isOn).map(({ id, limit }) => [id, limit]))
}

/**
 * Whether a device has been offline for so long that its people should know. A short break is no news, and after one
 * that was, only a long one is for a day: some routers fail forty times a night.
 */
export function isMissed({ state, offlineTime, missedSince }: SimulatedDevice, now: number) {
  const patience = Math.abs(offlineTime - missedSince) < DAY ? 60 * MINUTE : 10 * MINUTE
  return state === 'offline' && offlineTime !== missedSince && Math.abs(now - offlineTime) >= patience
}

/** What a user wants to set, with the value in the property's own type. */
export function settingOf({ productId }: SimulatedDevice, id: string, value: unknown) {
  const property = productOf(productId)!.properties.find((one) => one.id === id)
  if (!property?.expands?.type?.includes('write')) refuse(NOT_POSSIBLE, '设备不支持该设置')
  return { property, value: typed(property, value) }
}

/** A function that a user wants to call, with its inputs. */
export function functionOf({ productId }: SimulatedDevice, id: string, given: Values) {
  const task = productOf(productId)!.functions.find((one) => one.id === id)
  if (!task) refuse(NOT_POSSIBLE, '设备不支持该功能')
  return { task, inputs: Object.fromEntries(task.inputs.map((input) => [input.id, typed(input, given[input.id])])) }
}

/** The device after one of its values has changed, by whatever cause, with what follows from it. */
export function changed<D extends SimulatedDevice>(device: D, id: string, value: unknown, now: number): D {
  const { values } = device
  const put = (changes: Values, rest: Partial<SimulatedDevice> = {}): D => ({
    ...device,
    ...rest,
    values: { ...values, ...changes },
  })

  switch (id) {
    case 'light_ctrl_sele_silent': {
      const shown = Object.fromEntries(LAMP.map((key) => [key, values[key]]))
      // Older records of some products have none chosen: all lamps.
      const lamps = { ...device.lamps, [Number(values[id] ?? 0)]: shown }
      return put({ ...lamps[Number(value)], [id]: value }, { lamps })
    }
    case 'light_color':
      return put({ light_color: value, favorite_color_index: CUSTOM_COLOUR })
    case 'favorite_color_index': {
      const colour = (values.favorite_color_array as number[])[Number(value)]
      return put({ favorite_color_index: value, light_color: colour ?? values.light_color })
    }
    case 'manual_feed':
      return value ? fed(device, 1, now) : device
    case 'pump_on':
    case 'filter_on':
      return put({ [id]: value }, { restUntil: 0 })
    case 'liquid_level':
    case 'water_proc_running':
      return put({ ...waterOf(device, now), [id]: value }, { water: undefined })
    default:
      return put({ [id]: id in DRIFT ? Number(value) - drift(id, now) : value })
  }
}

/**
 * The device after something was done with the light of all its lamps, whichever a phone has chosen. `deed` is done once
 * for each lamp, so it must not do more than that.
 */
export function litAlike<D extends SimulatedDevice>(device: D, deed: (device: D) => D, now: number): D {
  const chosen = Number(device.values.light_ctrl_sele_silent ?? 0)
  const others = Object.keys(device.lamps ?? {}).map(Number)
  return [...others.filter((lamp) => lamp !== chosen), chosen].reduce(
    (one, lamp) => deed(changed(one, 'light_ctrl_sele_silent', lamp, now)),
    device,
  )
}
/** Whether a property or function is about a lamp's light and nothing else. */
export const isOfLamps = (id: string) => [...LAMP, 'sunrise', 'sunset', 'dim_light'].includes(id)

const FEEDS = ['execute_feeding', 'manual_feed']
/** What people see to themselves when a device doesn't: done late, it would come on top of that. */
export const isCare = (id: string) => [...FEEDS, 'start_water_change', 'start_drain', 'start_top_off'].includes(id)
/** Whether a device that is to feed has done so since. */
export const hasFed = ({ fedAt = 0 }: SimulatedDevice, id: string, since: number) =>
  FEEDS.includes(id) && fedAt >= since

/** The device after one of its functions was called. */
export function called<D extends SimulatedDevice>(device: D, id: string, inputs: Values, now: number): D {
  const level = Number({ ...device.values, ...waterOf(device, now) }.liquid_level)
  const moveWater = (...levels: number[]): D => ({ ...device, water: { levels: [level, ...levels], since: now } })
  const runsOnFor = Number(inputs.duration) * MINUTE
  const shine = (changes: Values) =>
    Object.entries(changes).reduce((lit, [property, value]) => changed(lit, property, value, now), device)

  switch (id) {
    case 'execute_feeding':
      return fed(device, Number(inputs.times), now)
    case 'start_water_change':
      return moveWater(Math.min(level, DRAINED), level)
    case 'start_drain':
      return moveWater(Math.min(level, DRAINED))
    case 'start_top_off':
      return moveWater(Math.max(level, FILLED))
    case 'interrupt_water_proc':
      return moveWater()
    case 'entering_continuous_operation_state':
      return { ...device, runsOnUntil: now + runsOnFor, runsOnFor }
    case 'exit_continuous_operation_state':
      return { ...device, runsOnUntil: 0 }
    case 'sunrise':
      return shine({ light_on: true, light_color: 0xffc46b, light_brightness: 70 })
    case 'sunset':
      return shine({ light_on: true, light_color: 0xff7a45, light_brightness: 25 })
    case 'dim_light':
      return shine({ light_on: true, light_brightness: inputs.brightness })
    default:
      throw new Error(`No behaviour for ${id}`)
  }
}

function fed<D extends SimulatedDevice>(device: D, portions: number, now: number): D {
  const { fed_portions, feeding_guard_minute, feeding_guard_since } = device.values
  const rest = Number(feeding_guard_minute) * MINUTE
  const isGuarded = Math.abs(now - Number(feeding_guard_since)) < rest
  const values = {
    ...device.values,
    fed_portions: Number(fed_portions) + portions,
    feeding_guard_since: isGuarded ? feeding_guard_since : now,
  }
  return { ...device, restUntil: now + rest, fedAt: now, values }
}

function waterOf({ water }: SimulatedDevice, now: number): Values {
  if (!water) return {}
  // What begins only later was begun by a clock that was ahead: it is over.
  const time = now < water.since ? Infinity : now - water.since
  let moved = (time / 1000) * LEVEL_PER_SECOND
  let level = water.levels[0]!
  for (const next of water.levels.slice(1)) {
    const way = Math.abs(next - level)
    if (moved < way) {
      return { liquid_level: Math.round(level + Math.sign(next - level) * moved), water_proc_running: true }
    }
    moved -= way
    level = next
  }
  return { liquid_level: level, water_proc_running: false }
}

/** A slow wave over the day with a small one on top. */
function drift(id: string, now: number) {
  const { size, lag } = DRIFT[id]!
  const wave = (period: number) => Math.sin((now / period - lag) * 2 * Math.PI)
  return size * (0.7 * wave(DAY) + 0.3 * wave(7 * MINUTE))
}

const rounded = (id: string, value: number) => (id === 'temp' ? Math.round(value * 10) / 10 : Math.round(value))

/** The value in the property's own type; calls carry numbers and booleans also as text. */
function typed({ name, valueType }: ThingInput, value: unknown) {
  const { type, elements, ...range } = valueType
  const { min = -Infinity, max = Infinity } = { ...range.spec, ...range }
  const number = typeof value === 'string' && value.trim() === '' ? NaN : Number(value ?? NaN)
  if (type === 'boolean') {
    if (['true', '1'].includes(String(value))) return true
    if (['false', '0'].includes(String(value))) return false
  }
  if (type === 'enum') {
    const element = elements?.find((one) => String(one.value) === String(value))
    if (element) return element.value
  }
  if (type === 'array' && Array.isArray(value) && value.length === 6 && value.every(Number.isInteger)) return value
  if ((type === 'int' || type === 'float') && number >= min && number <= max) {
    return type === 'int' ? Math.round(number) : number
  }
  refuse(NOT_POSSIBLE, `${name}的取值不正确`)
}
