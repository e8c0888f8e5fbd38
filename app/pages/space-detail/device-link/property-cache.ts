import { storage } from '../../../shell/storage'
import type { DeviceProperties } from './types'

const LIFETIME = 30 * 60_000
const keyOf = (deviceId: string) => `ws_device_props_${deviceId}`

export const saveDevicePropertiesToCache = (deviceId: string, properties: DeviceProperties): boolean =>
  storage.trySet(keyOf(deviceId), { deviceId, properties, timestamp: Date.now() })

export const clearDevicePropertiesCache = (deviceId: string): void => storage.remove(keyOf(deviceId))

/** What a device said in the last half hour, also on an earlier visit. */
export function loadDevicePropertiesFromCache(deviceId: string, maxAge = LIFETIME): DeviceProperties | null {
  const saved = storage.get<{ properties?: DeviceProperties; timestamp: number } | null>(keyOf(deviceId))
  if (!saved) return null
  if (Date.now() - saved.timestamp <= maxAge) return saved.properties ?? null
  clearDevicePropertiesCache(deviceId)
  return null
}
