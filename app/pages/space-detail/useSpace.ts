import { computed, reactive } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { useAutoRefresh, useIntervalWhileShown } from '../../composables/useAutoRefresh'
import { getPet, type PetRecord } from '../../data/pets/pet'
import { changeHomeCard, findHomeCard } from '../../data/spaces/home-cards'
import { createSpaceContentsCache, getSpaceContents, type SpaceContents } from '../../data/spaces/space-contents'
import { getSpace, isInvited, type SpaceRecord } from '../../data/spaces/space'
import type { ApiResponse } from '../../services/reply'
import { createResponseCacheByKey, createResponseCache, type ResponseCache } from '../../services/response-cache'

/** Milliseconds until the page has what another phone changed: a device may have moved to other animals. */
const REFRESH_INTERVAL_MS = 5000

/** What the home tab and this page know of a space is the same. */
function createSpaceCache(getSpaceId: () => string): ResponseCache {
  const ownCache = createResponseCacheByKey('space', getSpaceId)
  return {
    get: <Value>() => (findHomeCard(getSpaceId()) as Value | undefined) ?? ownCache.get<Value>(),
    set(space) {
      ownCache.set(space)
      changeHomeCard(getSpaceId(), space as SpaceRecord | null)
    },
  }
}

/** Any one sign of a guest is enough: what belongs to somebody else is not offered as one's own. */
async function loadSpace(id: string): Promise<ApiResponse<SpaceRecord>> {
  const { data, ...reply } = await getSpace(id)
  if (!data) return reply
  const isRecipient = isInvited(data) || isInvited({ creator: data.creator }) || !!findHomeCard(id)?.isInvited
  return { ...reply, data: { ...data, isInvited: isRecipient } }
}

/** What the page knows of its space. A pet's page shows the space in which the pet lives. */
export function useSpace({ id: petId = '', spaceId = '' }: Record<string, string>) {
  const pet = useRecord(() => (petId ? getPet(petId) : null), { cache: createResponseCache(`pet_${petId}`) })
  /** Empty while unknown, and for a pet without a home. */
  const id = computed(() => (petId ? String(pet.data.value?.spaceId ?? '') : spaceId))
  const getId = () => id.value
  const spaceRecord = useRecord(() => (id.value ? loadSpace(id.value) : null), {
    dependsOn: getId,
    cache: createSpaceCache(getId),
  })
  const contents = useRecord<SpaceContents>(
    () => (id.value ? getSpaceContents(id.value, currentContents.value) : null),
    {
      dependsOn: getId,
      cache: createSpaceContentsCache(getId),
    },
  )
  /** Nothing of the last space once the pet has moved. */
  const currentContents = computed((): SpaceContents | null => (contents.isKnown.value ? contents.data.value : null))

  const records = [pet, spaceRecord, contents]
  for (const one of records) useAutoRefresh(() => one)
  useIntervalWhileShown(REFRESH_INTERVAL_MS, () => {
    for (const { isGone, isLoading, refresh } of records) if (!isGone.value && !isLoading.value) void refresh()
  })

  return reactive({
    petId,
    id,
    pet: computed((): Partial<PetRecord> => pet.data.value ?? {}),
    /** Of a space that is gone the last that was known. */
    info: computed((lastInfo: Partial<SpaceRecord> = {}): Partial<SpaceRecord> => {
      if (spaceRecord.isGone.value) return lastInfo
      return (spaceRecord.isKnown.value && spaceRecord.data.value) || {}
    }),
    pets: computed(() => currentContents.value?.pets ?? []),
    devices: computed(() => currentContents.value?.devices ?? []),
    /** The devices are those of the last visit. */
    areDevicesFromCache: contents.isFromCache,
    /** Null while unknown: of what was empty at the last visit, the home tab may have heard otherwise. */
    deviceCount: computed(() => {
      const count = currentContents.value?.deviceCount ?? null
      return !count && contents.isFromCache.value && spaceRecord.data.value?.deviceCount ? null : count
    }),
    isPetGone: pet.isGone,
    /** The page's pet lives nowhere. */
    isPetWithoutSpace: computed(() => pet.isKnown.value && !id.value),
    isGone: spaceRecord.isGone,
    /** The backend answered, but not with a space. */
    isSpaceRefused: computed(
      () => spaceRecord.isRefused.value && !spaceRecord.isGone.value && !spaceRecord.isKnown.value,
    ),
    /** Something could not be read. */
    hasLoadError: computed(() => records.some(({ errorMessage: trouble }) => !!trouble.value)),
    /** Everything anew. True when all of it came. */
    refresh: async () => (await Promise.all(records.map((one) => one.refresh()))).every(Boolean),
    refreshContents: contents.refresh,
    changeInfo: spaceRecord.change,
  })
}

export type Space = ReturnType<typeof useSpace>
