import { computed, ref, shallowRef } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { getMySpacePage, getSpaceDevices, type SpaceBinding, type SpaceRecord } from '../../data/spaces/space'
import { createResponseCache } from '../../services/response-cache'
import { devicesAmong } from './shared-devices'

/**
 * What can be shared: one of the user's spaces that have devices, with all or some of them. When the page was opened
 * for one, only that is on offer.
 */
export function useSpaceToShare(wantedId?: string) {
  const chosenId = ref<SpaceRecord['id'] | null>(null)
  const withheld = shallowRef<ReadonlySet<string>>(new Set())

  const spaces = useRecord(
    async () => {
      const reply = await getMySpacePage({ pageNo: 1, pageSize: 100, type: 1 })
      const isOffered = ({ id, deviceCount = 0 }: SpaceRecord) =>
        deviceCount > 0 && (!wantedId || String(id) === wantedId)
      return { ...reply, data: reply.data?.filter(isOffered) }
    },
    { cache: createResponseCache(`spaces_to_share_${wantedId ?? ''}`), failed: '加载空间列表失败' },
  )
  /** The first until another is chosen; it stays when a newer list begins with another. */
  const space = computed((shown?: SpaceRecord) => {
    const offered = spaces.data.value ?? []
    return offered.find(({ id }) => id === (chosenId.value ?? shown?.id)) ?? offered[0]
  })

  /** Whoever returns to a space finds its devices there; no longer, for what is shared must have been seen as it is. */
  const known = new Map<SpaceRecord['id'], unknown>()
  const bindings = useRecord(
    async () => (space.value ? getSpaceDevices(space.value.id) : { code: 0, data: [] as SpaceBinding[] }),
    {
      dependsOn: () => space.value?.id,
      cache: {
        get: <Value>() => known.get(space.value?.id) as Value,
        set: (value) => known.set(space.value?.id, value),
      },
      failed: '加载设备列表失败',
    },
  )
  const devices = computed(() => (bindings.isKnown.value ? devicesAmong(bindings.data.value) : []))

  return {
    spaces,
    space,
    chooseSpace: (id: SpaceRecord['id']) => void (chosenId.value = id),
    bindings,
    devices,
    withheld,
    granted: computed(() => devices.value.filter(({ id }) => !withheld.value.has(id))),
  }
}
