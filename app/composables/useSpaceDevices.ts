import { computed, ref } from 'vue'
import { copyOfContents, type SpaceContents } from '../data/spaces/space-contents'
import { loadSpaceDevices } from '../data/spaces/space-devices'
import { createResponseCache, type ResponseCache } from '../services/response-cache'
import { usePage } from '../shell/page'
import { useRecord } from './useRecord'

/** A page about one device at a time: the one that it was opened for, or the first of its space, until another is chosen. */
export function useSpaceDevices() {
  const { spaceId = '', deviceId = '' } = usePage()!.query
  const chosenId = ref(deviceId)
  const copy = createResponseCache(`space_devices_${spaceId}`)
  /** As the page of the space has shown them. */
  const inside = copyOfContents(() => spaceId)
  const devices = useRecord(async () => ({ code: 0, data: spaceId ? await loadSpaceDevices(spaceId) : [] }), {
    copy: { get: () => copy.get() ?? inside.get<SpaceContents>()?.devices, set: copy.set } as ResponseCache,
  })
  return {
    spaceId,
    devices,
    /** Empty: there is none to show. One that has left the space makes room for the first that is in it. */
    deviceId: computed({
      get() {
        const ids = devices.data.value?.map(({ id }) => id) ?? []
        return !ids.length || ids.includes(chosenId.value) ? chosenId.value : ids[0]
      },
      set: (id) => void (chosenId.value = id),
    }),
  }
}
