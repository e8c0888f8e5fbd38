import { computed, ref } from 'vue'
import { createSpaceContentsCache, type SpaceContents } from '../data/spaces/space-contents'
import { loadSpaceDevices } from '../data/spaces/space-devices'
import { createResponseCache, type ResponseCache } from '../services/response-cache'
import { usePage } from '../shell/page'
import { useRecord } from './useRecord'

/**
 * Loads the devices of a space for a page that shows one device at a time. At first this is the device from the page's
 * query, or the first device of the space.
 */
export function useSpaceDevices() {
  const { spaceId = '', deviceId = '' } = usePage()!.query
  const selectedId = ref(deviceId)
  const devicesCache = createResponseCache(`space_devices_${spaceId}`)
  /** Cache of the space page, which also contains the devices. */
  const spaceCache = createSpaceContentsCache(() => spaceId)
  const readCachedDevices = () => devicesCache.getCachedData() ?? spaceCache.getCachedData<SpaceContents>()?.devices
  const devices = useRecord(async () => ({ code: 0, data: spaceId ? await loadSpaceDevices(spaceId) : [] }), {
    cache: { getCachedData: readCachedDevices, setCachedData: devicesCache.setCachedData } as ResponseCache,
  })

  function getShownDeviceId(): string {
    const ids = devices.data.value?.map(({ id }) => id) ?? []
    return !ids.length || ids.includes(selectedId.value) ? selectedId.value : ids[0]
  }
  return {
    spaceId,
    devices,
    /**
     * Id of the shown device. If it was removed from the space, the first device is shown instead. "" without devices.
     */
    deviceId: computed({ get: getShownDeviceId, set: (id) => void (selectedId.value = id) }),
  }
}
