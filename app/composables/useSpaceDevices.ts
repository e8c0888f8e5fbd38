import { computed, ref } from 'vue'
import { loadSpaceDevices } from '../data/spaces/space-devices'
import { storedCopy } from '../services/stored-copy'
import { usePage } from '../shell/page'
import { useRecord } from './useRecord'

/** A page about one device at a time: the one that it was opened for, or the first of its space, until another is chosen. */
export function useSpaceDevices() {
  const { spaceId = '', deviceId = '' } = usePage()!.query
  const chosenId = ref(deviceId)
  const devices = useRecord(async () => ({ code: 0, data: spaceId ? await loadSpaceDevices(spaceId) : [] }), {
    copy: storedCopy(`space_devices_${spaceId}`),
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
