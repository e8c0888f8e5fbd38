import { computed, getCurrentScope, ref, shallowReactive, watch } from 'vue'
import { usePagedList, type PagedList } from '../../composables/usePagedList'
import { useAutoRetry } from '../../composables/useAutoRefresh'
import { getCoverUrl, listAlbums, listPhotos, type PetAlbum, type PetPhoto } from '../../data/pets/album'
import { createResponseCache } from '../../services/response-cache'
import { onShow } from '../../shell/page'

/** Photos that are asked for at a time: a finger goes through fewer faster than they come. */
const PAGE = 100
/** Photos that fill the screen. Small albums are asked for side by side until there are so many. */
const SCREEN = 30

/**
 * A pet's albums, each with the photos loaded so far, and those on show: of one album, or of all in their order. The
 * photos of all are shown as far as none is missing in between.
 */
export function useAlbums(petId: string) {
  const albums = usePagedList<PetAlbum>((page) => listAlbums(petId, page), {
    pageSize: 100,
    cache: createResponseCache(`pet_albums_${petId}`),
  })

  const photosByAlbum = shallowReactive(new Map<string, PagedList<PetPhoto>>())
  const photosIn = (albumId: number) => photosByAlbum.get(String(albumId))!
  const scope = getCurrentScope()!
  function openAlbum({ id }: PetAlbum) {
    const photos = scope.run(() =>
      usePagedList<PetPhoto>((page) => listPhotos(id, page), {
        pageSize: PAGE,
        cache: createResponseCache(`album_photos_${id}`),
      }),
    )!
    photosByAlbum.set(String(id), photos)
  }

  /** Null: all albums. */
  const selectedId = ref<number | null>(null)
  const selected = computed(() => albums.items.value.find(({ id }) => id === selectedId.value))
  const shown = computed(() => (selected.value ? [selected.value] : albums.items.value))
  const lists = computed(() => shown.value.map(({ id }) => photosIn(id)))

  /** Nobody has needed its photos yet. */
  const isUnasked = ({ id }: PetAlbum) => {
    const { isKnown, isLoading, errorMessage: trouble } = photosIn(id)
    return !isKnown.value && !isLoading.value && !trouble.value
  }
  /** Before its photos have come the album itself tells how many there are, if it does. */
  const countOf = (album: PetAlbum) =>
    photosIn(album.id).isKnown.value ? photosIn(album.id).total.value : (album.photoCount ?? 0)
  const isEmpty = (album: PetAlbum) =>
    (photosIn(album.id).isKnown.value || album.photoCount !== undefined) && !countOf(album)
  const isComing = (album: PetAlbum) => isUnasked(album) && !isEmpty(album)

  /** Asks for the photos of the next albums, side by side: as many as fill a page. */
  function askForNext() {
    let count = 0
    for (const album of shown.value.filter(isComing)) {
      if (count >= SCREEN) return
      void photosIn(album.id).refresh()
      count += countOf(album)
    }
  }
  watch(
    albums.items,
    (now) => {
      // The selected album may have been deleted, also by another phone.
      if (!selected.value) selectedId.value = null
      now.filter(({ id }) => !photosByAlbum.has(String(id))).forEach(openAlbum)
      if (now.every((album) => isUnasked(album))) askForNext()
    },
    { flush: 'sync' },
  )
  watch(selected, askForNext)

  // Other phones may have changed them meanwhile.
  onShow(() => shown.value.filter((album) => !isUnasked(album)).forEach(({ id }) => void photosIn(id).refresh()))

  function isMissing(album: PetAlbum) {
    const {
      isLoading,
      isKnown,
      items,
      total,
      hasMore,
      errorMessage: trouble,
      loadMoreError: troubleWithMore,
    } = photosIn(album.id)
    if (isComing(album)) return true
    if (trouble.value || troubleWithMore.value) return false
    return isLoading.value ? !isKnown.value || items.value.length < total.value : hasMore.value
  }
  const photos = computed(() => {
    const whole = shown.value.findIndex(isMissing)
    return lists.value.slice(0, whole < 0 ? undefined : whole + 1).flatMap(({ items }) => items.value)
  })

  const unfinished = computed(() => shown.value.filter((album) => isComing(album) || photosIn(album.id).hasMore.value))
  const troubled = computed(() => lists.value.filter(({ errorMessage: trouble }) => trouble.value))
  /** The photos on show as one list. */
  const view = {
    photos,
    total: computed(() => shown.value.reduce((sum, album) => sum + countOf(album), 0)),
    isKnown: computed(
      () =>
        !!photos.value.length ||
        shown.value.every(
          (album) => isEmpty(album) || photosIn(album.id).isKnown.value || photosIn(album.id).errorMessage.value,
        ),
    ),
    isLoading: computed(() => lists.value.some(({ isLoading }) => isLoading.value)),
    isLoadingMore: computed(() => lists.value.some(({ isLoadingMore }) => isLoadingMore.value)),
    hasMore: computed(() => unfinished.value.length > 0),
    errorMessage: computed(() => troubled.value[0]?.errorMessage.value ?? ''),
    loadMoreError: computed(() => {
      const [next] = unfinished.value
      return next ? photosIn(next.id).loadMoreError.value : ''
    }),
    refresh: () => Promise.all(troubled.value.map((list) => list.refresh())),
    async loadMore() {
      const [next] = unfinished.value
      if (!next) return false
      if (!isComing(next)) return photosIn(next.id).loadMore()
      askForNext()
      return true
    },
  }
  useAutoRetry(() => view)

  return {
    albums,
    photosIn,
    selectedId,
    selected,
    view,
    countOf,
    countOfAll: computed(() => albums.items.value.reduce((sum, album) => sum + countOf(album), 0)),
    cover: (album: PetAlbum) => (isEmpty(album) ? '' : getCoverUrl(album, photosIn(album.id).items.value)),
    /** The backend no longer has it there. */
    drop({ id, albumId }: PetPhoto) {
      photosIn(albumId)?.remove(id)
      const isCover = albums.items.value.some((album) => album.id === albumId && album.coverPhotoId === id)
      if (isCover) albums.change(albumId, { coverPhotoId: null, coverUrl: '' })
    },
  }
}
export type Albums = ReturnType<typeof useAlbums>
