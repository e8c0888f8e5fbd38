import { computed } from 'vue'
import { isOnline } from '../../data/devices/device'
import type { SpaceReading } from '../../data/spaces/space'
import type { DeviceLink } from './device-link/device-link'
import type { SpaceState } from './space-state'

/** The readings beside the space's picture. Its record tells which there are, the devices keep them up to date. */
export function useReadings(space: SpaceState, link: () => DeviceLink) {
  /** Not every record says which device a reading comes from. */
  function sourceOf({ deviceId, property }: SpaceReading): string {
    const { devices, latest } = link()
    return deviceId ?? devices.value.find((one) => isOnline(one) && latest(one.id, property) !== undefined)?.id ?? ''
  }
  const readings = computed(() =>
    space.spaceDeviceProperties.map((reading) => ({
      ...reading,
      value: link().latest(sourceOf(reading), reading.property) ?? reading.value,
    })),
  )
  return { readings, sources: () => space.spaceDeviceProperties.map(sourceOf) }
}
