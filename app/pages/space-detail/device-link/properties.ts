/** Whether a reported value means that something is switched on. Some devices report 1 or the text "true". */
export const isOn = (reportedValue: unknown): boolean =>
  reportedValue === true || reportedValue === 'true' || reportedValue === 1

/** Whether a reported value means that a device has an optional module. Also accepts "1", and "true" in upper case. */
const isModuleInstalled = (reportedValue: unknown): boolean =>
  isOn(reportedValue) || (typeof reportedValue === 'string' && ['true', '1'].includes(reportedValue.toLowerCase()))

/**
 * Whether a reported value means that a device has a back light. Unlike for other modules, "1" as text means no, and
 * every number except 0 means yes.
 */
const isBackLightInstalled = (reportedValue: unknown) =>
  typeof reportedValue === 'string' ? reportedValue.toLowerCase() === 'true' : !!reportedValue

const toWholeNumber = (value: unknown, fallback = 0): number => {
  const number = Number.parseInt(String(value), 10)
  return Number.isNaN(number) ? fallback : number
}

/** Converts a colour of a device (0xRRGGBB) into text, such as "#FF0000". */
const rgbwToHex = (rgbwColor: unknown, fallbackColor = 0): string =>
  `#${(toWholeNumber(rgbwColor, fallbackColor) & 0xffffff).toString(16).padStart(6, '0').toUpperCase()}`

const WHITE = 0xffffff
const toHexColours = (value: unknown): string[] =>
  Array.isArray(value) ? value.map((colour) => rgbwToHex(colour, WHITE)) : []

interface PropertyFormat<Value> {
  /** Converts a reported value into the type that cards use. */
  parse: (reportedValue: unknown) => Value
  /** Value for a device that doesn't report this property. */
  defaultValue: Value
  /** Value while the device hasn't reported anything yet. */
  initialValue: Value
}

const defineProperty = <Value>(
  parse: (reportedValue: unknown) => Value,
  defaultValue: Value,
  initialValue = defaultValue,
): PropertyFormat<Value> => ({
  parse,
  defaultValue,
  initialValue,
})
const ON_OFF = defineProperty(isOn, false)
const defineNumberProperty = (defaultValue: number) => defineProperty((value) => toWholeNumber(value), defaultValue)
const COLOUR = defineProperty<string | null>((value) => rgbwToHex(value), null)

/**
 * The known properties of devices, with functions that convert the reported values. A device may report a switch as
 * true, "true" or 1, and a number as text, but cards always get the same type. To show another property on a card, add
 * a line here.
 */
export const PROPERTIES = {
  light_on: ON_OFF,
  /** Brightness in percent. */
  light_brightness: defineNumberProperty(80),
  lighting_effect: defineProperty(String, 'warm'),
  light_color: COLOUR,
  /** Some devices report their colour with this property instead of `light_color`. 0 means that there is none. */
  light_custom_color: defineProperty((value) => (Number(value) ? rgbwToHex(value) : null), null),
  favorite_color_array: defineProperty(toHexColours, []),
  /** Index of the current colour among the six favourites, or 255 or null if it is another colour. */
  favorite_color_index: defineProperty<number | null>((value) => toWholeNumber(value, NaN), null),
  /** The selected lamp, to which the other light properties belong: 0 is both, 1 left, 2 right. */
  light_ctrl_sele_silent: defineNumberProperty(0),

  back_light_on: ON_OFF,
  back_light_color: COLOUR,

  fan_on: ON_OFF,
  fan_gear: defineNumberProperty(0),
  filter_on: ON_OFF,
  filter_gear: defineNumberProperty(0),
  wave_on: ON_OFF,
  wave_gear: defineNumberProperty(0),
  pump_on: ON_OFF,
  pump_gear: defineNumberProperty(1),

  /** Minutes for which the pump stays off after feeding. 0 turns the protection off. */
  feeding_guard_minute: defineNumberProperty(0),
  /** Time of the feeding that started this protection, in milliseconds since the epoch. */
  feeding_guard_since: defineNumberProperty(0),
  /**
   * Whether the device has fed within the last minutes. The device decides this, because the clocks of phones may be
   * wrong and other users can feed too.
   */
  just_fed: ON_OFF,
  /** Water level in percent. */
  liquid_level: defineNumberProperty(50),
  continuous_operation: ON_OFF,
  water_proc_running: defineProperty((value) => value === true || value === 'true', false),

  /** Whether the lid with the light, fan and feeder is connected. */
  gateway_active: defineProperty(isModuleInstalled, false, true),
  back_module_active: defineProperty(isBackLightInstalled, true),
  wave_module_active: defineProperty(isModuleInstalled, true),
  oxygen_available: defineProperty(isModuleInstalled, false),
  usb_power_available: defineProperty(isModuleInstalled, false),
  top_off_available: defineProperty(isModuleInstalled, false),
}

export type PropertyName = keyof typeof PROPERTIES
export type PropertyValue<Name extends PropertyName> = ReturnType<(typeof PROPERTIES)[Name]['parse']>

export const isKnownProperty = (name: string): name is PropertyName => Object.hasOwn(PROPERTIES, name)
