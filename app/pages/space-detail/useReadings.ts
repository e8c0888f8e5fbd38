import { computed } from 'vue'
import { isOnline, getDeviceState, type DeviceRecord } from '../../data/devices/device'
import { getSpaceReadings, type SpaceReading } from '../../data/spaces/space'
import type { DeviceLink } from './device-link/device-link'
import type { Space } from './useSpace'

/**
 * Returns the readings that are shown next to the picture of a space. The record of the space says which readings there
 * are. The devices provide the latest values.
 */
export function useReadings(space: Space, getDeviceLink: () => DeviceLink) {
  /**
   * Finds the device from which a reading comes. If the record doesn't say that, uses a device that has reported such a
   * value, preferably one that is online.
   */
  function findDeviceOfReading({ deviceId, property }: SpaceReading): DeviceRecord | undefined {
    const { devices, findDevice, getReportedValue } = getDeviceLink()
    const devicesWithValue = devices.value.filter((device) => getReportedValue(device.id, property) !== undefined)
    return deviceId ? findDevice(deviceId) : (devicesWithValue.find(isOnline) ?? devicesWithValue[0])
  }
  const recordedReadings = computed(() => getSpaceReadings(space.info))
  const readings = computed(() =>
    recordedReadings.value.map((reading) => {
      const source = findDeviceOfReading(reading)
      if (!source) return reading
      return {
        ...reading,
        value: getDeviceLink().getReportedValue(source.id, reading.property) ?? reading.value,
        state: getDeviceState(source),
      }
    }),
  )
  return {
    readings,
    getSensorDeviceIds: () => recordedReadings.value.flatMap((reading) => findDeviceOfReading(reading)?.id ?? []),
  }
}
