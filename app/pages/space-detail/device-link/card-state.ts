import { decimal, isOn, isTrue, rgbwToHex, wholeNumber } from './decoders'
import type { BusyFlags, CardState, DeviceProperties, ModuleName } from './types'

export const newCardState = (): CardState => ({
  lightStatus: false,
  deviceLightStatus: false,
  lightMode: 'warm',
  deviceLightingEffect: '',
  lightBrightness: 80,
  deviceLightBrightness: 0,
  localBrightnessValue: null,
  customLightColor: '#FFFFFF',
  deviceLightCustomColor: 0,
  favoriteColors: [],
  favoriteColorIndex: null,
  lightCtrlSeleSilent: 0,
  deviceLightCtrlSeleSilent: 0,
  backLightStatus: false,
  deviceBackLightStatus: false,
  customBackLightColor: '#FFFFFF',
  backLightFavoriteColorIndex: null,
  fanOn: false,
  currentFanGear: 0,
  filterOn: false,
  currentFilterGear: 0,
  waveOn: false,
  currentWaveGear: 0,
  pumpStatus: false,
  feedProtectionTime: 0,
  currentLiquidLevel: 50,
  waterLevel: 50,
  waterMonitorStatus: false,
  waterGear: 1,
  waterMode: 'manual',
  tdsMax: 0,
  tdsMin: 0,
  tempMax: 0,
  tempMin: 0,
})

export const newBusyFlags = (): BusyFlags => ({
  isTogglingLight: false,
  isSelectingLightMode: false,
  isSelectingLightCtrlMode: false,
  isSettingCustomColor: false,
  isAdjustingBrightness: false,
  brightnessSyncLocked: false,
  isTogglingBackLight: false,
  isSelectingFanGear: false,
  isSelectingFilterGear: false,
  isSelectingWaveGear: false,
  isTogglingPump: false,
  isFeeding: false,
  isClosingFilterForFeeding: false,
})

/**
 * How values reach a card: a `report` of its device or a reading, the `choice` of another device, a `restore` of the
 * choices of an earlier visit, and the `load` of the product's thing model.
 */
export type Path = 'report' | 'choice' | 'restore' | 'load'

/** Reads a value; undefined leaves the card as it is. */
type Reader<Value> = (value: unknown) => Value | undefined

type Row = {
  [Field in keyof CardState]: {
    module: ModuleName
    property: string
    field: Field
    /** Gets the value at all times: what the device itself said. */
    told?: keyof CardState
    /** The paths that carry the property, each with its own way to read it. */
    read: Partial<Record<Path, Reader<CardState[Field]>>>
    /** While one of them is set, the field belongs to the user. */
    heldBy?: (keyof BusyFlags)[]
    /** So it does for ten seconds after any operation of the user. */
    isGuarded?: boolean
  }
}[keyof CardState]

const ON_OFF = { report: isOn, choice: isTrue, restore: isTrue }
const WHOLE = { report: wholeNumber, choice: wholeNumber, restore: wholeNumber }

/** For a device that does not report the property: the card keeps what it shows. */
const present =
  <Value>(read: Reader<Value>): Reader<Value> =>
  (value) =>
    value === undefined ? undefined : read(value)

/** Zero counts as missing too. */
const above0 =
  (otherwise: number): Reader<number> =>
  (value) =>
    wholeNumber(value) || otherwise

const everywhere = <Value>(read: Reader<Value>) => ({ report: read, choice: read, restore: read })

const colour = present((value) => rgbwToHex(wholeNumber(value)))
const customColour = (value: unknown) => (Number(value) ? rgbwToHex(value) : undefined)
const effect = (value: unknown) => (value ? String(value) : 'warm')
const colours = (value: unknown) => (Array.isArray(value) ? value.map(rgbwToHex) : undefined)

const ROWS: Row[] = [
  {
    module: 'light',
    property: 'light_on',
    field: 'lightStatus',
    told: 'deviceLightStatus',
    read: { ...ON_OFF, load: isTrue },
    heldBy: ['isTogglingLight'],
    isGuarded: true,
  },
  {
    module: 'light',
    property: 'lighting_effect',
    field: 'lightMode',
    told: 'deviceLightingEffect',
    read: { report: String, choice: effect, restore: effect, load: String },
    heldBy: ['isSelectingLightMode'],
    isGuarded: true,
  },
  {
    module: 'light',
    property: 'light_brightness',
    field: 'lightBrightness',
    told: 'deviceLightBrightness',
    read: { report: wholeNumber, choice: above0(80), restore: above0(80), load: above0(80) },
    heldBy: ['isAdjustingBrightness', 'brightnessSyncLocked'],
  },
  // Of the two colours that a light may report, a report prefers the first of them, a choice the second.
  { module: 'light', property: 'light_custom_color', field: 'customLightColor', read: { report: customColour } },
  { module: 'light', property: 'light_color', field: 'customLightColor', read: everywhere(colour) },
  {
    module: 'light',
    property: 'light_color',
    field: 'deviceLightCustomColor',
    read: everywhere(present(wholeNumber)),
  },
  { module: 'light', property: 'light_custom_color', field: 'customLightColor', read: { choice: customColour } },
  {
    module: 'light',
    property: 'light_custom_color',
    field: 'deviceLightCustomColor',
    read: { choice: (value) => wholeNumber(value) || undefined },
  },
  {
    module: 'light',
    property: 'favorite_color_array',
    field: 'favoriteColors',
    read: {
      report: colours,
      choice: colours,
      restore: (value) => (Array.isArray(value) && value.length === 6 ? colours(value) : undefined),
    },
  },
  {
    module: 'light',
    property: 'favorite_color_index',
    field: 'favoriteColorIndex',
    read: everywhere(present((value) => wholeNumber(value, NaN))),
  },
  {
    module: 'light',
    property: 'light_ctrl_sele_silent',
    field: 'lightCtrlSeleSilent',
    told: 'deviceLightCtrlSeleSilent',
    read: WHOLE,
    heldBy: ['isSelectingLightCtrlMode'],
    isGuarded: true,
  },

  {
    module: 'backLight',
    property: 'back_light_on',
    field: 'backLightStatus',
    told: 'deviceBackLightStatus',
    read: { report: isOn, choice: isTrue },
    heldBy: ['isTogglingBackLight'],
    isGuarded: true,
  },
  {
    module: 'backLight',
    property: 'back_light_color',
    field: 'customBackLightColor',
    read: { report: colour, choice: colour },
  },

  ...gear('fan', 'fanOn', 'currentFanGear', ['isSelectingFanGear']),
  ...gear('filter', 'filterOn', 'currentFilterGear', ['isSelectingFilterGear', 'isClosingFilterForFeeding']),
  ...gear('wave', 'waveOn', 'currentWaveGear', ['isSelectingWaveGear']),
  {
    module: 'pump',
    property: 'pump_on',
    field: 'pumpStatus',
    read: { report: isOn },
    heldBy: ['isTogglingPump'],
    isGuarded: true,
  },

  {
    module: 'feeding',
    property: 'feeding_guard_minute',
    field: 'feedProtectionTime',
    read: { report: wholeNumber },
  },

  {
    module: 'waterChange',
    property: 'liquid_level',
    field: 'currentLiquidLevel',
    read: { report: wholeNumber, choice: (value) => wholeNumber(value, 50) },
  },
  { module: 'waterChange', property: 'water_level', field: 'waterLevel', read: { choice: above0(50) } },
  { module: 'waterChange', property: 'water_monitor', field: 'waterMonitorStatus', read: { choice: isTrue } },
  { module: 'waterChange', property: 'water_gear', field: 'waterGear', read: { choice: above0(1) } },
  {
    module: 'waterChange',
    property: 'water_change_mode',
    field: 'waterMode',
    read: { choice: (value) => (value && value !== 'auto' ? String(value) : 'manual') },
  },

  ...limit('tds_max', 'tdsMax', wholeNumber),
  ...limit('tds_min', 'tdsMin', wholeNumber),
  ...limit('temp_max', 'tempMax', decimal),
  ...limit('temp_min', 'tempMin', decimal),
]

function gear(
  module: 'fan' | 'filter' | 'wave',
  on: 'fanOn' | 'filterOn' | 'waveOn',
  level: 'currentFanGear' | 'currentFilterGear' | 'currentWaveGear',
  heldBy: (keyof BusyFlags)[],
): Row[] {
  const held = { module, heldBy, isGuarded: true }
  return [
    { ...held, property: `${module}_on`, field: on, read: ON_OFF },
    { ...held, property: `${module}_gear`, field: level, read: WHOLE },
  ]
}

function limit(property: string, field: 'tdsMax' | 'tdsMin' | 'tempMax' | 'tempMin', read: Reader<number>): Row[] {
  return [{ module: 'settings', property, field, read: { choice: present(read), restore: present(read) } }]
}

const sameList = (one: unknown, other: unknown) => Array.isArray(one) && String(one) === String(other)

/** What a card would show of these values if nothing held it back. */
export function readReport(module: ModuleName, properties: DeviceProperties): Partial<CardState> {
  const shown: Record<string, unknown> = {}
  for (const { module: owner, property, field, read } of ROWS) {
    const value = owner === module && property in properties ? read.report?.(properties[property]) : undefined
    if (value !== undefined) shown[field] = value
  }
  return shown
}

/** Lets values of devices into the cards, unless a field belongs to the user at the moment. */
export function createCardWriter(cards: CardState, busy: BusyFlags, isOperating: () => boolean) {
  /** Which device a field was last taken from: what holds back the values of one says nothing of another. */
  const sources = new Map<keyof CardState, string>()

  return function show(path: Path, module: ModuleName, deviceId: string, properties: DeviceProperties): void {
    const target = cards as unknown as Record<string, unknown>
    for (const { module: owner, property, field, told, read, heldBy, isGuarded } of ROWS) {
      if (owner !== module) continue
      // A new device shows its defaults for what it does not report; any other path brings what it brings.
      if (!(property in properties) && (path === 'report' || path === 'load')) continue
      const value = read[path]?.(properties[property])
      if (value === undefined) continue
      if (told) target[told] = value
      const isHeld = heldBy?.some((flag) => busy[flag]) || (isGuarded && isOperating())
      if (isHeld && (sources.get(field) ?? deviceId) === deviceId) continue
      sources.set(field, deviceId)
      if (!sameList(target[field], value)) target[field] = value
    }
  }
}
