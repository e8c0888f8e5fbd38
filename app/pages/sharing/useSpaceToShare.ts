import { computed, ref, shallowRef } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { getMySpacePage, getSpaceDevices, type SpaceBinding, type SpaceRecord } from '../../data/spaces/space'
import { createResponseCache } from '../../services/response-cache'
import { getDevices } from './shared-devices'

/**
 * What can be shared: one of the user's spaces that have devices, with all or some of them. When the page was opened
 * for one, only that is on offer.
 */
export function useSpaceToShare(requestedId?: string) {
  const selectedId = ref<SpaceRecord['id'] | null>(null)
  const excludedIds = shallowRef<ReadonlySet<string>>(new Set())

  const spaces = useRecord(
    async () => {
      const reply = await getMySpacePage({ pageNo: 1, pageSize: 100, type: 1 })
      const canBeShared = ({ id, deviceCount = 0 }: SpaceRecord) =>
        deviceCount > 0 && (!requestedId || String(id) === requestedId)
      return { ...reply, data: reply.data?.filter(canBeShared) }
    },
    { cache: createResponseCache(`spaces_to_share_${requestedId ?? ''}`), failed: '加载空间列表失败' },
  )
  /** The first until another is chosen; it stays when a newer list begins with another. */
  const space = computed((previousSpace?: SpaceRecord) => {
    const sharableSpaces = spaces.data.value ?? []
    return sharableSpaces.find(({ id }) => id === (selectedId.value ?? previousSpace?.id)) ?? sharableSpaces[0]
  })

  /** Whoever returns to a space finds its devices there; no longer, for what is shared must have been seen as it is. */
  const cachedBindings = new Map<SpaceRecord['id'], unknown>()
  const bindings = useRecord(
    async () => (space.value ? getSpaceDevices(space.value.id) : { code: 0, data: [] as SpaceBinding[] }),
    {
      dependsOn: () => space.value?.id,
      cache: {
        get: <Value>() => cachedBindings.get(space.value?.id) as Value,
        set: (value) => cachedBindings.set(space.value?.id, value),
      },
      failed: '加载设备列表失败',
    },
  )
  const devices = computed(() => (bindings.isKnown.value ? getDevices(bindings.data.value) : []))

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
