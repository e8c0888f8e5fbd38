import { computed, ref } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { BINDING } from '../../data/general/codes'
import { getSpaceDevices, type SpaceBinding } from '../../data/spaces/space'
import { succeeded, type ApiResponse } from '../../services/reply'
import { storedCopy } from '../../services/stored-copy'
import { onLoad } from '../../shell/page'

async function devicesIn(spaceId: string): Promise<ApiResponse<SpaceBinding[]>> {
  const reply = await getSpaceDevices(spaceId)
  if (!succeeded(reply)) return reply
  return { ...reply, data: (reply.data ?? []).filter(({ objectType }) => objectType === BINDING.DEVICE) }
}

/** The page is opened for one device, or for a space whose devices it offers, beginning with the first. */
export function useHistoryDevice() {
  const spaceId = ref('')
  const chosenId = ref('')
  onLoad((query) => {
    spaceId.value = query.spaceId ?? ''
    chosenId.value = query.deviceId ?? ''
  })

  const devices = useRecord(async () => (spaceId.value ? devicesIn(spaceId.value) : { code: 0, data: [] }), {
    copy: storedCopy(() => `history_devices_${spaceId.value}`),
  })
  const devicesList = computed(() => devices.data.value ?? [])
  /** Empty: there is none to show. One that has left the space makes room for the first that is in it. */
  const deviceId = computed(() => {
    const ids = devicesList.value.map(({ objectId }) => String(objectId))
    return !ids.length || ids.includes(chosenId.value) ? chosenId.value : ids[0]!
  })

  return {
    devices,
    devicesList,
    deviceId,
    handleDeviceSelect: (id: string) => void (chosenId.value = id),
  }
}
