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
const UNTIL_NEXT_LOOK = 5000

/** What the home tab and this page know of a space is the same. */
function copyOfSpace(id: () => string): ResponseCache {
  const others = createResponseCacheByKey('space', id)
  return {
    get: <Value>() => (findHomeCard(id()) as Value | undefined) ?? others.get<Value>(),
    set(space) {
      others.set(space)
      changeHomeCard(id(), space as SpaceRecord | null)
    },
  }
}

/** Any one sign of a guest is enough: what belongs to somebody else is not offered as one's own. */
async function readSpace(id: string): Promise<ApiResponse<SpaceRecord>> {
  const { data, ...reply } = await getSpace(id)
  if (!data) return reply
  const isGuest = isInvited(data) || isInvited({ creator: data.creator }) || !!findHomeCard(id)?.isInvited
  return { ...reply, data: { ...data, isInvited: isGuest } }
}

/** What the page knows of its space. A pet's page shows the space in which the pet lives. */
export function useSpace({ id: petId = '', spaceId = '' }: Record<string, string>) {
  const pet = useRecord(() => (petId ? getPet(petId) : null), { cache: createResponseCache(`pet_${petId}`) })
  /** Empty while unknown, and for a pet without a home. */
  const id = computed(() => (petId ? String(pet.data.value?.spaceId ?? '') : spaceId))
  const choice = () => id.value
  const record = useRecord(() => (id.value ? readSpace(id.value) : null), {
    dependsOn: choice,
    cache: copyOfSpace(choice),
  })
  const contents = useRecord<SpaceContents>(() => (id.value ? getSpaceContents(id.value, inside.value) : null), {
    dependsOn: choice,
    cache: createSpaceContentsCache(choice),
  })
  /** Nothing of the last space once the pet has moved. */
  const inside = computed((): SpaceContents | null => (contents.isKnown.value ? contents.data.value : null))

  const all = [pet, record, contents]
  for (const one of all) useAutoRefresh(() => one)
  useIntervalWhileShown(UNTIL_NEXT_LOOK, () => {
    for (const { isGone, isLoading, refresh } of all) if (!isGone.value && !isLoading.value) void refresh()
  })

  return reactive({
    petId,
    id,
    pet: computed((): Partial<PetRecord> => pet.data.value ?? {}),
    /** Of a space that is gone the last that was known. */
    info: computed((last: Partial<SpaceRecord> = {}): Partial<SpaceRecord> => {
      if (record.isGone.value) return last
      return (record.isKnown.value && record.data.value) || {}
    }),
    pets: computed(() => inside.value?.pets ?? []),
    devices: computed(() => inside.value?.devices ?? []),
    /** The devices are those of the last visit. */
    areRemembered: contents.isFromCache,
    /** Null while unknown: of what was empty at the last visit, the home tab may have heard otherwise. */
    deviceCount: computed(() => {
      const count = inside.value?.deviceCount ?? null
      return !count && contents.isFromCache.value && record.data.value?.deviceCount ? null : count
    }),
    isPetGone: pet.isGone,
    /** The page's pet lives nowhere. */
    isHomeless: computed(() => pet.isKnown.value && !id.value),
    isGone: record.isGone,
    /** The backend answered, but not with a space. */
    isBroken: computed(() => record.isRefused.value && !record.isGone.value && !record.isKnown.value),
    /** Something could not be read. */
    isOutdated: computed(() => all.some(({ errorMessage: trouble }) => !!trouble.value)),
    /** Everything anew. True when all of it came. */
    refresh: async () => (await Promise.all(all.map((one) => one.refresh()))).every(Boolean),
    refreshContents: contents.refresh,
    change: record.change,
  })
}

export type Space = ReturnType<typeof useSpace>
