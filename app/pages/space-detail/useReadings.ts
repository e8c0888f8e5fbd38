import { computed } from 'vue'
import { isOnline } from '../../data/devices/device'
import { readingsOf, type SpaceReading } from '../../data/spaces/space'
import type { DeviceLink } from './device-link/device-link'
import type { Space } from './useSpace'

/** The readings beside the space's picture. Its record tells which there are, the devices keep them up to date. */
export function useReadings(space: Space, link: () => DeviceLink) {
  /** Not every record says which device a reading comes from. */
  function sourceOf({ deviceId, property }: SpaceReading): string {
    const { devices, latest } = link()
    return deviceId ?? devices.value.find((one) => isOnline(one) && latest(one.id, property) !== undefined)?.id ?? ''
  }
  const told = computed(() => readingsOf(space.info))
  const readings = computed(() =>
    told.value.map((reading) => ({
      ...reading,
      value: link().latest(sourceOf(reading), reading.property) ?? reading.value,
    })),
  )
  return { readings, sources: () => told.value.map(sourceOf) }
}
