import { computed } from 'vue'
import { isOnline, stateOf, type DeviceRecord } from '../../data/devices/device'
import { getSpaceReadings, type SpaceReading } from '../../data/spaces/space'
import type { DeviceLink } from './device-link/device-link'
import type { Space } from './useSpace'

/** The readings beside the space's picture. Its record tells which there are, the devices keep them up to date. */
export function useReadings(space: Space, link: () => DeviceLink) {
  /** Not every record says which device a reading comes from. */
  function sourceOf({ deviceId, property }: SpaceReading): DeviceRecord | undefined {
    const { devices, findDevice, latest } = link()
    const known = devices.value.filter((one) => latest(one.id, property) !== undefined)
    return deviceId ? findDevice(deviceId) : (known.find(isOnline) ?? known[0])
  }
  const told = computed(() => getSpaceReadings(space.info))
  const readings = computed(() =>
    told.value.map((reading) => {
      const source = sourceOf(reading)
      if (!source) return reading
      return { ...reading, value: link().latest(source.id, reading.property) ?? reading.value, state: stateOf(source) }
    }),
  )
  return { readings, sources: () => told.value.flatMap((reading) => sourceOf(reading)?.id ?? []) }
}
