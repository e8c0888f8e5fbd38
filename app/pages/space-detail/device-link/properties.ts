/**
 * How the values of devices are read. A device may report a switch as true, "true" or 1 and a number as text; the cards
 * see only what comes out of this table. A new property that a card shows is one line here.
 */

export const isOn = (value: unknown): boolean => value === true || value === 'true' || value === 1

/** For modules and outlets that a device may have: also "1", and "TRUE" in any case. */
const isFitted = (value: unknown): boolean =>
  isOn(value) || (typeof value === 'string' && ['true', '1'].includes(value.toLowerCase()))

/** The back light's module has a rule of its own: of texts only "true" says yes, of numbers all but 0. */
const hasBackLight = (value: unknown) => (typeof value === 'string' ? value.toLowerCase() === 'true' : !!value)

const wholeNumber = (value: unknown, otherwise = 0): number => {
  const number = Number.parseInt(String(value), 10)
  return Number.isNaN(number) ? otherwise : number
}

/** A colour of a device, 0xRRGGBB, as text. */
const rgbwToHex = (value: unknown, otherwise = 0): string =>
  `#${(wholeNumber(value, otherwise) & 0xffffff).toString(16).padStart(6, '0').toUpperCase()}`

const WHITE = 0xffffff
const colours = (value: unknown): string[] => (Array.isArray(value) ? value.map((one) => rgbwToHex(one, WHITE)) : [])

interface Property<Value> {
  read: (value: unknown) => Value
  /** For a device that does not report it. */
  missing: Value
  /** For a device that has not said anything yet. */
  unheard: Value
}

const property = <Value>(read: (value: unknown) => Value, missing: Value, unheard = missing): Property<Value> => ({
  read,
  missing,
  unheard,
})
const onOff = property(isOn, false)
const whole = (missing: number) => property((value) => wholeNumber(value), missing)
const colour = property<string | null>((value) => rgbwToHex(value), null)

export const PROPERTIES = {
  light_on: onOff,
  /** Percent. */
  light_brightness: whole(80),
  lighting_effect: property(String, 'warm'),
  light_color: colour,
  /** Another name for the same; 0 is none. */
  light_custom_color: property((value) => (Number(value) ? rgbwToHex(value) : null), null),
  favorite_color_array: property(colours, []),
  /** 0 to 5; 255 and null stand for a colour that is none of them. */
  favorite_color_index: property<number | null>((value) => wholeNumber(value, NaN), null),
  /** Which lamp the other light properties mean: 0 both, 1 left, 2 right. */
  light_ctrl_sele_silent: whole(0),

  back_light_on: onOff,
  back_light_color: colour,

  fan_on: onOff,
  fan_gear: whole(0),
  filter_on: onOff,
  filter_gear: whole(0),
  wave_on: onOff,
  wave_gear: whole(0),
  pump_on: onOff,
  pump_gear: whole(1),

  /** Minutes; 0 is off. */
  feeding_guard_minute: whole(0),
  /** When the feed was with which the protection began, whoever fed; milliseconds since the epoch. */
  feeding_guard_since: whole(0),
  /** Within the last minutes, whoever fed. Only the device knows: clocks of phones may differ. */
  just_fed: onOff,
  /** Percent. */
  liquid_level: whole(50),
  continuous_operation: onOff,
  water_proc_running: property((value) => value === true || value === 'true', false),

  /** The lid through which light, fan and feeder are reached. */
  gateway_active: property(isFitted, false, true),
  back_module_active: property(hasBackLight, true),
  wave_module_active: property(isFitted, true),
  oxygen_available: property(isFitted, false),
  usb_power_available: property(isFitted, false),
  top_off_available: property(isFitted, false),
}

export type PropertyName = keyof typeof PROPERTIES
export type PropertyValue<Name extends PropertyName> = ReturnType<(typeof PROPERTIES)[Name]['read']>

export const isKnownProperty = (name: string): name is PropertyName => Object.hasOwn(PROPERTIES, name)
