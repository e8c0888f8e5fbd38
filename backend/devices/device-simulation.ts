import type { DeviceState, ThingInput } from '../../app/data/devices/device'
import { NOT_POSSIBLE, refuse } from '../core/routes'
import { findProduct } from './products'

export type DeviceValues = Record<string, unknown>

/**
 * The saved state of a simulated device. All values that it reports are calculated from this record and the time. So no
 * timer is needed, and a restart of the backend changes nothing.
 */
export interface SimulatedDevice {
  productId: string
  state: DeviceState
  onlineTime: number
  offlineTime: number
  /** The `offlineTime` of the last outage for which users got a notice. */
  missedSince: number
  /**
   * The values that were set last. For a reading, such as the temperature, it is the value around which the reading
   * varies.
   */
  values: DeviceValues
  /**
   * Light settings of the lamps that are not selected, by the number of the lamp. The property `light_ctrl_sele_silent`
   * selects a lamp, whose settings are in `values`.
   */
  lamps?: Record<number, DeviceValues>
  /** The last water change, drain or refill: the water levels that it goes through, and when it began. */
  water?: { levels: number[]; since: number }
  /** Time until which pump and filter stay off, so that the animals can eat. */
  restUntil?: number
  /** When the device fed last, no matter whether a user or a scene caused it. */
  fedAt?: number
  /** Time until which the device runs continuously, as the user has asked. */
  runsOnUntil?: number
  /** Duration of the continuous operation in milliseconds. */
  runsOnFor?: number
  /** Active alarms, each with the limit that the reading has passed. */
  alarms?: Record<string, number>
}

const MINUTE = 60_000
const MAX_FEEDING_PAUSE_MS = 60 * MINUTE
const JUST_FED_MS = 10 * MINUTE
const DAY = 24 * 60 * MINUTE

/**
 * How far each reading varies around its average during a day. `lag` is its delay after the temperature as a fraction
 * of a day, so 0.5 means twelve hours.
 */
const FLUCTUATIONS: Record<string, { size: number; lag: number }> = {
  temp: { size: 0.4, lag: 0 },
  tds: { size: 8, lag: 0.3 },
  humidity: { size: 4, lag: 0.5 },
}
export const READING_IDS = Object.keys(FLUCTUATIONS)
/** How far the water level varies by itself, in percent. */
const WATER_LEVEL_FLUCTUATION = 3
/** Returns how far a reading varies by itself. Smaller changes are ignored. */
export const getMaxFluctuation = (propertyId: string) =>
  propertyId === 'liquid_level' ? WATER_LEVEL_FLUCTUATION : (FLUCTUATIONS[propertyId]?.size ?? 0)
const LAMP_PROPERTIES = ['light_on', 'light_brightness', 'light_color', 'favorite_color_index']
const CUSTOM_COLOUR_INDEX = 255
const LEVEL_PER_SECOND = 5
const DRAINED_LEVEL = 30
const FILLED_LEVEL = 90

export function createSimulatedDevice(productId: string, time: number, values: DeviceValues = {}): SimulatedDevice {
  const defaults = findProduct(productId)!.properties.map(({ id, defaultValue }) => [id, defaultValue])
  return {
    productId,
    state: 'online',
    onlineTime: time,
    offlineTime: 0,
    missedSince: 0,
    values: { ...Object.fromEntries(defaults), ...values },
  }
}

/** Returns all values that a device reports at a time. An offline device keeps its last ones. */
export function getDeviceValues(device: SimulatedDevice, time: number): DeviceValues {
  const reportTime = device.state === 'online' ? time : device.offlineTime
  const values = {
    ...device.values,
    ...getWaterValues(device, reportTime),
    ...calculateReadings(device.values, reportTime),
  }
  // An end that is too far in the future is ignored, because the clock must have been wrong when it was set.
  const isStillRunning = (endTime = 0, maxDurationMs = Infinity) =>
    reportTime < endTime && endTime <= reportTime + maxDurationMs
  if (isStillRunning(device.restUntil, MAX_FEEDING_PAUSE_MS)) {
    for (const id of ['pump_on', 'filter_on']) if (id in values) values[id] = false
  }
  if ('fed_portions' in values) values.just_fed = isStillRunning(Number(device.fedAt) + JUST_FED_MS, JUST_FED_MS)
  if ('continuous_operation' in values)
    values.continuous_operation = isStillRunning(device.runsOnUntil, device.runsOnFor)
  // The running time begins with one minute and grows in whole minutes, because users would not know what a 0 means.
  values.run_time = Math.floor((reportTime - device.onlineTime) / MINUTE + 1) * 60
  return values
}

/** Returns the readings at a time, which vary around the given averages. */
export const calculateReadings = (averages: DeviceValues, time: number): DeviceValues =>
  Object.fromEntries(
    READING_IDS.filter((id) => id in averages).map((id) => [
      id,
      roundReading(id, Number(averages[id]) + calculateFluctuation(id, time)),
    ]),
  )

/** Percent. Below this level the app drains no more water, and heaters are no longer covered. */
const MIN_WATER_LEVEL = 20

/**
 * Alarms, each for a reading that passes a limit. `limit` is a number, or the id of the property that contains it.
 * `sign` is 1 for a maximum and -1 for a minimum.
 */
const ALARMS = [
  { id: 'over_temperature', reading: 'temp', limit: 'high_temp_threshold', sign: 1 },
  { id: 'low_temperature', reading: 'temp', limit: 'low_temp_threshold', sign: -1 },
  { id: 'over_tds', reading: 'tds', limit: 'high_tds_threshold', sign: 1 },
  { id: 'low_tds', reading: 'tds', limit: 'low_tds_threshold', sign: -1 },
  { id: 'low_water', reading: 'liquid_level', limit: MIN_WATER_LEVEL, sign: -1 },
]

export const isAlarmLimit = (propertyId: string) => ALARMS.some(({ limit }) => limit === propertyId)

/**
 * Returns the alarms that the current readings cause, each with its limit. An alarm ends only when the reading has
 * moved away from the limit by more than it varies by itself, or when the user has changed the limit. Otherwise a
 * reading near its limit would cause one alarm after the other.
 */
export function getActiveAlarms(device: SimulatedDevice, time: number): Record<string, number> {
  const { alarms: activeAlarms = {} } = device
  const values = getDeviceValues(device, time)
  const alarmsWithLimits = ALARMS.map(({ limit, ...alarm }) => ({
    ...alarm,
    limit: Number(typeof limit === 'string' ? values[limit] : limit),
  }))
  const isAlarmActive = ({ id, reading, limit, sign }: (typeof alarmsWithLimits)[number]) => {
    // A water change empties the tank on purpose, so it causes no new alarm.
    if (reading === 'liquid_level' && values.water_proc_running) return id in activeAlarms
    const margin = activeAlarms[id] === limit ? getMaxFluctuation(reading) : 0
    return (Number(values[reading]) - limit) * sign > -margin
  }
  return Object.fromEntries(alarmsWithLimits.filter(isAlarmActive).map(({ id, limit }) => [id, limit]))
}

/**
 * Whether users should get a notice that a device is offline. True after 10 minutes, or after an hour if another outage
 * was reported less than a day before, because some routers lose the connection forty times a night.
 */
export function shouldReportOffline({ state, offlineTime, missedSince }: SimulatedDevice, time: number) {
  const minOfflineTime = Math.abs(offlineTime - missedSince) < DAY ? 60 * MINUTE : 10 * MINUTE
  return state === 'offline' && offlineTime !== missedSince && Math.abs(time - offlineTime) >= minOfflineTime
}

/** Checks a property that a user wants to set, and converts the value to the type of the property. */
export function parsePropertyValue({ productId }: SimulatedDevice, propertyId: string, value: unknown) {
  const property = findProduct(productId)!.properties.find((candidate) => candidate.id === propertyId)
  if (!property?.expands?.type?.includes('write')) refuse(NOT_POSSIBLE, '设备不支持该设置')
  return { property, value: parseValue(property, value) }
}

/** Checks a function that a user wants to call, and converts its inputs to their types. */
export function parseFunctionInputs({ productId }: SimulatedDevice, functionId: string, inputValues: DeviceValues) {
  const task = findProduct(productId)!.functions.find((candidate) => candidate.id === functionId)
  if (!task) refuse(NOT_POSSIBLE, '设备不支持该功能')
  return {
    task,
    inputs: Object.fromEntries(task.inputs.map((input) => [input.id, parseValue(input, inputValues[input.id])])),
  }
}

/**
 * Returns the device after a property was set. Some properties change others too: a new light colour, for example,
 * deselects the favourite colour.
 */
export function applyPropertyChange<D extends SimulatedDevice>(
  device: D,
  propertyId: string,
  value: unknown,
  time: number,
): D {
  const { values } = device
  const getChangedDevice = (changedValues: DeviceValues, otherChanges: Partial<SimulatedDevice> = {}): D => ({
    ...device,
    ...otherChanges,
    values: { ...values, ...changedValues },
  })

  switch (propertyId) {
    case 'light_ctrl_sele_silent': {
      const currentLight = Object.fromEntries(LAMP_PROPERTIES.map((key) => [key, values[key]]))
      // Some older records have no selected lamp. This means 0, which stands for all lamps.
      const lamps = { ...device.lamps, [Number(values[propertyId] ?? 0)]: currentLight }
      return getChangedDevice({ ...lamps[Number(value)], [propertyId]: value }, { lamps })
    }
    case 'light_color':
      return getChangedDevice({ light_color: value, favorite_color_index: CUSTOM_COLOUR_INDEX })
    case 'favorite_color_index': {
      const colour = (values.favorite_color_array as number[])[Number(value)]
      return getChangedDevice({ favorite_color_index: value, light_color: colour ?? values.light_color })
    }
    case 'manual_feed':
      return value ? applyFeeding(device, 1, time) : device
    case 'pump_on':
    case 'filter_on':
      return getChangedDevice({ [propertyId]: value }, { restUntil: 0 })
    case 'liquid_level':
    case 'water_proc_running':
      return getChangedDevice({ ...getWaterValues(device, time), [propertyId]: value }, { water: undefined })
    default:
      return getChangedDevice({
        [propertyId]: propertyId in FLUCTUATIONS ? Number(value) - calculateFluctuation(propertyId, time) : value,
      })
  }
}

/**
 * Returns the device after a change of the light of every lamp, not only of the selected one. `applyChange` is called
 * once for each lamp, so it must change nothing but the light.
 */
export function applyToAllLamps<D extends SimulatedDevice>(device: D, applyChange: (device: D) => D, time: number): D {
  const selectedLamp = Number(device.values.light_ctrl_sele_silent ?? 0)
  const storedLamps = Object.keys(device.lamps ?? {}).map(Number)
  return [...storedLamps.filter((lamp) => lamp !== selectedLamp), selectedLamp].reduce(
    (changedDevice, lamp) => applyChange(applyPropertyChange(changedDevice, 'light_ctrl_sele_silent', lamp, time)),
    device,
  )
}
/** Whether a property or function changes only the light of a lamp. */
export const isLampCommand = (commandId: string) =>
  [...LAMP_PROPERTIES, 'sunrise', 'sunset', 'dim_light'].includes(commandId)

const FEEDING_COMMANDS = ['execute_feeding', 'manual_feed']
/**
 * Whether a property or function feeds the animals or changes their water. Users do this by hand when a device fails,
 * so a device must not do it again much later.
 */
export const isCareCommand = (commandId: string) =>
  [...FEEDING_COMMANDS, 'start_water_change', 'start_drain', 'start_top_off'].includes(commandId)
/** Whether a command is for feeding, although the device has already fed since the command was due. */
export const isRepeatedFeeding = ({ fedAt = 0 }: SimulatedDevice, commandId: string, dueTime: number) =>
  FEEDING_COMMANDS.includes(commandId) && fedAt >= dueTime

/** Returns the device after one of its functions was called. */
export function applyFunctionCall<D extends SimulatedDevice>(
  device: D,
  functionId: string,
  inputs: DeviceValues,
  time: number,
): D {
  const level = Number({ ...device.values, ...getWaterValues(device, time) }.liquid_level)
  const startWaterProgram = (...targetLevels: number[]): D => ({
    ...device,
    water: { levels: [level, ...targetLevels], since: time },
  })
  const runsOnFor = Number(inputs.duration) * MINUTE
  const changeLight = (newValues: DeviceValues) =>
    Object.entries(newValues).reduce(
      (changedDevice, [property, value]) => applyPropertyChange(changedDevice, property, value, time),
      device,
    )

  switch (functionId) {
    case 'execute_feeding':
      return applyFeeding(device, Number(inputs.times), time)
    case 'start_water_change':
      return startWaterProgram(Math.min(level, DRAINED_LEVEL), level)
    case 'start_drain':
      return startWaterProgram(Math.min(level, DRAINED_LEVEL))
    case 'start_top_off':
      return startWaterProgram(Math.max(level, FILLED_LEVEL))
    case 'interrupt_water_proc':
      return startWaterProgram()
    case 'entering_continuous_operation_state':
      return { ...device, runsOnUntil: time + runsOnFor, runsOnFor }
    case 'exit_continuous_operation_state':
      return { ...device, runsOnUntil: 0 }
    case 'sunrise':
      return changeLight({ light_on: true, light_color: 0xffc46b, light_brightness: 70 })
    case 'sunset':
      return changeLight({ light_on: true, light_color: 0xff7a45, light_brightness: 25 })
    case 'dim_light':
      return changeLight({ light_on: true, light_brightness: inputs.brightness })
    default:
      throw new Error(`No behaviour for ${functionId}`)
  }
}

function applyFeeding<D extends SimulatedDevice>(device: D, portions: number, time: number): D {
  const { fed_portions, feeding_guard_minute, feeding_guard_since } = device.values
  const pauseMs = Number(feeding_guard_minute) * MINUTE
  const isGuarded = Math.abs(time - Number(feeding_guard_since)) < pauseMs
  const values = {
    ...device.values,
    fed_portions: Number(fed_portions) + portions,
    feeding_guard_since: isGuarded ? feeding_guard_since : time,
  }
  return { ...device, restUntil: time + pauseMs, fedAt: time, values }
}

function getWaterValues({ water }: SimulatedDevice, time: number): DeviceValues {
  if (!water) return {}
  // If the program seems to begin in the future, the clock was wrong when it was started. It counts as finished.
  const runningMs = time < water.since ? Infinity : time - water.since
  let remainingWay = (runningMs / 1000) * LEVEL_PER_SECOND
  let level = water.levels[0]!
  for (const targetLevel of water.levels.slice(1)) {
    const distance = Math.abs(targetLevel - level)
    if (remainingWay < distance) {
      return {
        liquid_level: Math.round(level + Math.sign(targetLevel - level) * remainingWay),
        water_proc_running: true,
      }
    }
    remainingWay -= distance
    level = targetLevel
  }
  return { liquid_level: level, water_proc_running: false }
}

/**
 * Returns how far a reading is from its average at a time. It follows a slow wave over the day and a small one over
 * seven minutes.
 */
function calculateFluctuation(readingId: string, time: number) {
  const { size, lag } = FLUCTUATIONS[readingId]!
  const calculateWave = (periodMs: number) => Math.sin((time / periodMs - lag) * 2 * Math.PI)
  return size * (0.7 * calculateWave(DAY) + 0.3 * calculateWave(7 * MINUTE))
}

const roundReading = (readingId: string, value: number) =>
  readingId === 'temp' ? Math.round(value * 10) / 10 : Math.round(value)

/**
 * Converts a value to the type of a property or function input, and refuses values outside its range. Requests may
 * contain numbers and booleans as text.
 */
function parseValue({ name, valueType }: ThingInput, value: unknown) {
  const { type, elements, ...limits } = valueType
  const { min = -Infinity, max = Infinity } = { ...limits.spec, ...limits }
  const number = typeof value === 'string' && value.trim() === '' ? NaN : Number(value ?? NaN)
  if (type === 'boolean') {
    if (['true', '1'].includes(String(value))) return true
    if (['false', '0'].includes(String(value))) return false
  }
  if (type === 'enum') {
    const element = elements?.find((candidate) => String(candidate.value) === String(value))
    if (element) return element.value
  }
  if (type === 'array' && Array.isArray(value) && value.length === 6 && value.every(Number.isInteger)) return value
  if ((type === 'int' || type === 'float') && number >= min && number <= max) {
    return type === 'int' ? Math.round(number) : number
  }
  refuse(NOT_POSSIBLE, `${name}的取值不正确`)
}
