import { checkVal } from './decoders'
import type { DeviceLink, ModuleName } from './types'

type Values = Pick<DeviceLink, 'deviceOf' | 'devicePropertiesMap'>

/** What a device must have fitted before a card is of use. Reactive when asked in a computed value. */
const reported = (link: Values, module: ModuleName, property: string): unknown =>
  link.devicePropertiesMap[link.deviceOf(module)]?.[property] ?? undefined

/**
 * The lid through which light, fan and feeder are reached. A device that says nothing of one has none; of a device that
 * has not said anything yet nobody should claim so.
 */
export const checkLidGateway = (link: Values, module: ModuleName) =>
  !link.devicePropertiesMap[link.deviceOf(module)] || checkVal(reported(link, module, 'gateway_active'))
export const checkOxygen = (link: Values) => checkVal(reported(link, 'switch', 'oxygen_available'))
export const checkUSB = (link: Values) => checkVal(reported(link, 'switch', 'usb_power_available'))
export const checkTopOff = (link: Values) => checkVal(reported(link, 'waterChange', 'top_off_available'))

/** Fitted unless the device denies it; of texts only "true" says yes. */
export function isBackLightModuleActive(link: Values): boolean {
  const value = reported(link, 'backLight', 'back_module_active')
  return typeof value === 'string' ? value.toLowerCase() === 'true' : value === undefined || !!value
}

/** Fitted unless the device denies it. */
export function isWaveModuleActive(link: Values): boolean {
  const value = reported(link, 'wave', 'wave_module_active')
  return ['boolean', 'string', 'number'].includes(typeof value) ? checkVal(value) : true
}
