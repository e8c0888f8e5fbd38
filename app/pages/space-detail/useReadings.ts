import { computed } from 'vue'
import { isOnline, stateOf, type DeviceRecord } from '../../data/devices/device'
import { getSpaceReadings, type SpaceReading } from '../../data/spaces/space'
import type { DeviceLink } from './device-link/device-link'
import type { Space } from './useSpace'

/** The readings beside the space's picture. Its record tells which there are, the devices keep them up to date. */
export function useReadings(space: Space, getLink: () => DeviceLink) {
  /** Not every record says which device a reading comes from. */
  function findSourceDevice({ deviceId, property }: SpaceReading): DeviceRecord | undefined {
    const { devices, findDevice, latest } = getLink()
    const devicesWithValue = devices.value.filter((one) => latest(one.id, property) !== undefined)
    return deviceId ? findDevice(deviceId) : (devicesWithValue.find(isOnline) ?? devicesWithValue[0])
  }
  const recordedReadings = computed(() => getSpaceReadings(space.info))
  const readings = computed(() =>
    recordedReadings.value.map((reading) => {
      const source = findSourceDevice(reading)
      if (!source) return reading
      return {
        ...reading,
        value: getLink().latest(source.id, reading.property) ?? reading.value,
        state: stateOf(source),
      }
    }),
  )
  return {
    readings,
    getReadingDeviceIds: () => recordedReadings.value.flatMap((reading) => findSourceDevice(reading)?.id ?? []),
  }
}
