import { computed, reactive } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { useAutoRefresh, useIntervalWhileShown } from '../../composables/useAutoRefresh'
import { getPet, type PetRecord } from '../../data/pets/pet'
import { updateSpaceInLists, findHomeCard } from '../../data/spaces/home-cards'
import { createSpaceContentsCache, getSpaceContents, type SpaceContents } from '../../data/spaces/space-contents'
import { getSpace, isSharedByOtherUser, type SpaceRecord } from '../../data/spaces/space'
import type { ApiResponse } from '../../services/reply'
import { createKeyedResponseCache, createResponseCache, type ResponseCache } from '../../services/response-cache'

/** The page loads its data again at this interval, because another phone may move a device to another space. */
const REFRESH_INTERVAL_MS = 5000

/** Creates a cache for the record of a space. It shares its data with the home tab, so that both show the same. */
function createSpaceCache(getSpaceId: () => string): ResponseCache {
  const ownCache = createKeyedResponseCache('space', getSpaceId)
  function cacheSpaceAndUpdateHomeCard(space: unknown): void {
    ownCache.setCachedData(space)
    updateSpaceInLists(getSpaceId(), space as SpaceRecord | null)
  }
  return {
    getCachedData: <Value>() => (findHomeCard(getSpaceId()) as Value | undefined) ?? ownCache.getCachedData<Value>(),
    setCachedData: cacheSpaceAndUpdateHomeCard,
  }
}

/**
 * Loads the record of a space. `isInvited` becomes true if any source says that the space belongs to another user, so
 * that the page never offers actions that only the owner may use.
 */
async function loadSpace(id: string): Promise<ApiResponse<SpaceRecord>> {
  const { data, ...reply } = await getSpace(id)
  if (!data) return reply
  const isRecipient =
    isSharedByOtherUser(data) || isSharedByOtherUser({ creator: data.creator }) || !!findHomeCard(id)?.isInvited
  return { ...reply, data: { ...data, isInvited: isRecipient } }
}

/** Loads the space that the page shows, with its pets and devices. The page of a pet shows the space of that pet. */
export function useSpace({ id: petId = '', spaceId = '' }: Record<string, string>) {
  const pet = useRecord(() => (petId ? getPet(petId) : null), { cache: createResponseCache(`pet_${petId}`) })
  /** Id of the space. "" while it is unknown, and for a pet that is in no space. */
  const id = computed(() => (petId ? String(pet.data.value?.spaceId ?? '') : spaceId))
  const getSpaceId = () => id.value
  const spaceRecord = useRecord(() => (id.value ? loadSpace(id.value) : null), {
    getRecordKey: getSpaceId,
    cache: createSpaceCache(getSpaceId),
  })
  const contents = useRecord<SpaceContents>(
    () => (id.value ? getSpaceContents(id.value, currentContents.value) : null),
    {
      getRecordKey: getSpaceId,
      cache: createSpaceContentsCache(getSpaceId),
    },
  )
  /**
   * The pets and devices of the space, or null while they are loading, for example after the pet has changed spaces.
   */
  const currentContents = computed((): SpaceContents | null => (contents.isKnown.value ? contents.data.value : null))

  const records = [pet, spaceRecord, contents]
  for (const record of records) useAutoRefresh(() => record)
  function refreshPetAndSpace(): void {
    for (const { isGone, isLoading, refresh } of records) if (!isGone.value && !isLoading.value) void refresh()
  }
  useIntervalWhileShown(REFRESH_INTERVAL_MS, refreshPetAndSpace)

  return reactive({
    petId,
    id,
    pet: computed((): Partial<PetRecord> => pet.data.value ?? {}),
    /** The record of the space. If the space was deleted, its last known values. */
    info: computed((lastInfo: Partial<SpaceRecord> = {}): Partial<SpaceRecord> => {
      if (spaceRecord.isGone.value) return lastInfo
      return (spaceRecord.isKnown.value && spaceRecord.data.value) || {}
    }),
    pets: computed(() => currentContents.value?.pets ?? []),
    devices: computed(() => currentContents.value?.devices ?? []),
    /** Whether the devices are those of the last visit, because the backend has not replied yet. */
    areDevicesFromCache: contents.isFromCache,
    /**
     * Number of devices, or null while it is unknown. A cached 0 also counts as unknown if the record of the space says
     * that there are devices, because they were added after the 0 was cached.
     */
    deviceCount: computed(() => {
      const count = currentContents.value?.deviceCount ?? null
      return !count && contents.isFromCache.value && spaceRecord.data.value?.deviceCount ? null : count
    }),
    isPetGone: pet.isGone,
    /** Whether this is the page of a pet that is in no space. */
    isPetWithoutSpace: computed(() => pet.isKnown.value && !id.value),
    isGone: spaceRecord.isGone,
    /** Whether the space can't be shown, because the backend has replied with an error other than "deleted". */
    isSpaceRefused: computed(
      () => spaceRecord.isRefused.value && !spaceRecord.isGone.value && !spaceRecord.isKnown.value,
    ),
    /** Whether some of the data could not be loaded. */
    hasLoadError: computed(() => records.some(({ errorMessage }) => !!errorMessage.value)),
    /** Loads all data again. Resolves to true if everything was loaded. */
    refreshAllData: async () => (await Promise.all(records.map((record) => record.refresh()))).every(Boolean),
    refreshContents: contents.refresh,
    changeInfo: spaceRecord.change,
  })
}

export type Space = ReturnType<typeof useSpace>
