import { computed, ref, shallowRef } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { getMySpacePage, getSpaceDevices, type SpaceBinding, type SpaceRecord } from '../../data/spaces/space'
import { createResponseCache } from '../../services/response-cache'
import { toSharedDevices } from './shared-devices'

/**
 * Lets the user select one of their spaces, and which of its devices to share. Only spaces with devices are offered.
 * With `requestedId`, only that space is offered.
 */
export function useSpaceToShare(requestedId?: string) {
  const selectedId = ref<SpaceRecord['id'] | null>(null)
  const excludedIds = shallowRef<ReadonlySet<string>>(new Set())

  async function loadSharableSpaces() {
    const reply = await getMySpacePage({ pageNo: 1, pageSize: 100, type: 1 })
    const canBeShared = ({ id, deviceCount = 0 }: SpaceRecord) =>
      deviceCount > 0 && (!requestedId || String(id) === requestedId)
    return { ...reply, data: reply.data?.filter(canBeShared) }
  }
  const spaces = useRecord(loadSharableSpaces, {
    cache: createResponseCache(`spaces_to_share_${requestedId ?? ''}`),
    failed: '加载空间列表失败',
  })
  /**
   * The selected space, or the first one if the user has not selected any. It stays the same when a reloaded list
   * begins with another space.
   */
  const space = computed((previousSpace?: SpaceRecord) => {
    const sharableSpaces = spaces.data.value ?? []
    return sharableSpaces.find(({ id }) => id === (selectedId.value ?? previousSpace?.id)) ?? sharableSpaces[0]
  })

  /**
   * Space id → its devices, so that they appear at once when the user selects the same space again. They are only
   * cached while the page is open, because users must see the current devices before they share them.
   */
  const cachedSpaceDevices = new Map<SpaceRecord['id'], unknown>()
  const getSelectedSpaceId = () => space.value?.id
  const getCachedSpaceDevices = <Value>() => cachedSpaceDevices.get(getSelectedSpaceId()) as Value
  const cacheSpaceDevices = (spaceDevices: unknown) => cachedSpaceDevices.set(getSelectedSpaceId(), spaceDevices)
  const bindings = useRecord(
    async () => (space.value ? getSpaceDevices(space.value.id) : { code: 0, data: [] as SpaceBinding[] }),
    {
      getRecordKey: getSelectedSpaceId,
      cache: { getCachedData: getCachedSpaceDevices, setCachedData: cacheSpaceDevices },
      failed: '加载设备列表失败',
    },
  )
  const devices = computed(() => (bindings.isKnown.value ? toSharedDevices(bindings.data.value) : []))

  return {
    spaces,
    space,
    selectSpace: (id: SpaceRecord['id']) => void (selectedId.value = id),
    bindings,
    devices,
    excludedIds,
    allowedDevices: computed(() => devices.value.filter(({ id }) => !excludedIds.value.has(id))),
  }
}
