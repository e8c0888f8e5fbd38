import { computed, getCurrentScope, ref, shallowReactive, watch } from 'vue'
import { usePagedList, type PagedList } from '../../composables/usePagedList'
import { useSecondTries } from '../../composables/useUpkeep'
import { coverOf, listAlbums, listPhotos, type PetAlbum, type PetPhoto } from '../../data/pets/album'
import { storedCopy } from '../../services/stored-copy'
import { onShow } from '../../shell/page'

/**
 * A pet's albums, each with the photos loaded so far, and those on show: of one album, or of all in their order. The
 * photos of all are shown as far as none is missing in between.
 */
export function useAlbums(petId: string) {
  const albums = usePagedList<PetAlbum>((page) => listAlbums(petId, page), {
    pageSize: 100,
    copy: storedCopy(`pet_albums_${petId}`),
  })

  const photosByAlbum = shallowReactive(new Map<string, PagedList<PetPhoto>>())
  const photosIn = (albumId: number) => photosByAlbum.get(String(albumId))!
  const scope = getCurrentScope()!
  function openAlbum({ id }: PetAlbum) {
    const photos = scope.run(() =>
      usePagedList<PetPhoto>((page) => listPhotos(id, page), { pageSize: 30, copy: storedCopy(`album_photos_${id}`) }),
    )!
    photosByAlbum.set(String(id), photos)
    void photos.refresh()
  }
  watch(albums.items, (now) => now.filter(({ id }) => !photosByAlbum.has(String(id))).forEach(openAlbum), {
    flush: 'sync',
  })

  /** Null: all albums. */
  const selectedId = ref<number | null>(null)
  const selected = computed(() => albums.items.value.find(({ id }) => id === selectedId.value))
  const lists = computed(() => (selected.value ? [selected.value] : albums.items.value).map(({ id }) => photosIn(id)))

  // Other phones may have changed them meanwhile.
  onShow(() => lists.value.forEach((list) => void list.refresh()))

  const isMissing = ({ isLoading, isKnown, items, total, hasMore, trouble, troubleWithMore }: PagedList<PetPhoto>) => {
    if (trouble.value || troubleWithMore.value) return false
    return isLoading.value ? !isKnown.value || items.value.length < total.value : hasMore.value
  }
  const photos = computed(() => {
    const whole = lists.value.findIndex(isMissing)
    return lists.value.slice(0, whole < 0 ? undefined : whole + 1).flatMap(({ items }) => items.value)
  })

  const unfinished = computed(() => lists.value.filter(({ hasMore }) => hasMore.value))
  const troubled = computed(() => lists.value.filter(({ trouble }) => trouble.value))
  /** The photos on show as one list. */
  const view = {
    photos,
    total: computed(() => lists.value.reduce((sum, { total }) => sum + total.value, 0)),
    isKnown: computed(() => lists.value.every(({ isKnown, trouble }) => isKnown.value || trouble.value)),
    isLoading: computed(() => lists.value.some(({ isLoading }) => isLoading.value)),
    isLoadingMore: computed(() => lists.value.some(({ isLoadingMore }) => isLoadingMore.value)),
    hasMore: computed(() => unfinished.value.length > 0),
    trouble: computed(() => troubled.value[0]?.trouble.value ?? ''),
    troubleWithMore: computed(() => unfinished.value[0]?.troubleWithMore.value ?? ''),
    refresh: () => Promise.all(troubled.value.map((list) => list.refresh())),
    loadMore: async () => unfinished.value[0]?.loadMore(),
  }
  useSecondTries(() => view)

  const countOf = ({ id }: PetAlbum) => photosIn(id).total.value
  const isEmpty = (album: PetAlbum) => photosIn(album.id).isKnown.value && !countOf(album)
  return {
    albums,
    photosIn,
    selectedId,
    selected,
    view,
    countOf,
    countOfAll: computed(() => albums.items.value.reduce((sum, album) => sum + countOf(album), 0)),
    cover: (album: PetAlbum) => (isEmpty(album) ? '' : coverOf(album, photosIn(album.id).items.value)),
    /** The backend no longer has them there. */
    drop: (gone: PetPhoto) => photosIn(gone.albumId)?.remove(gone.id),
  }
}
export type Albums = ReturnType<typeof useAlbums>
