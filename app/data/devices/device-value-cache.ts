import { storage } from '../../shell/storage'
import type { DeviceProperty } from './device'

/**
 * The last known values of a device by property id. They are cached on the phone, so that pages can show them at once.
 */
type DeviceValues = Record<string, unknown>

const MAX_AGE_MS = 30 * 60_000
const buildStorageKey = (deviceId: string) => `ws_device_props_${deviceId}`

export const toValuesById = (properties: readonly DeviceProperty[]): DeviceValues =>
  Object.fromEntries(properties.filter((one) => one.property).map((one) => [one.property, one.value]))

export const cacheDeviceValues = (deviceId: string, properties: DeviceValues, timestamp = Date.now()): boolean =>
  storage.trySet(buildStorageKey(deviceId), { deviceId, properties, timestamp })

/** Returns the cached values of a device, or null if they are older than 30 minutes. */
export function findCachedDeviceValues(deviceId: string): { properties: DeviceValues; timestamp: number } | null {
  const saved = storage.get<{ properties?: DeviceValues; timestamp: number } | null>(buildStorageKey(deviceId))
  if (!saved?.properties) return null
  if (Date.now() - saved.timestamp <= MAX_AGE_MS) return { ...saved, properties: saved.properties }
  storage.remove(buildStorageKey(deviceId))
  return null
}
