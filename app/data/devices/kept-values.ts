import { storage } from '../../shell/storage'
import type { DeviceProperty } from './device'

/** What devices last said, kept on the phone to be shown at once next time. */
type Values = Record<string, unknown>

const LIFETIME = 30 * 60_000
const keyOf = (deviceId: string) => `ws_device_props_${deviceId}`

export const valuesIn = (list: readonly DeviceProperty[]): Values =>
  Object.fromEntries(list.filter((one) => one.property).map((one) => [one.property, one.value]))

export const keepValues = (deviceId: string, properties: Values, timestamp = Date.now()): boolean =>
  storage.trySet(keyOf(deviceId), { deviceId, properties, timestamp })

/** Null for a device that has said nothing in the last half hour. */
export function recallValues(deviceId: string): { properties: Values; timestamp: number } | null {
  const saved = storage.get<{ properties?: Values; timestamp: number } | null>(keyOf(deviceId))
  if (!saved?.properties) return null
  if (Date.now() - saved.timestamp <= LIFETIME) return { ...saved, properties: saved.properties }
  storage.remove(keyOf(deviceId))
  return null
}
