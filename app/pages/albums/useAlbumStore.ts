import { computed, getCurrentScope, ref, shallowReactive, watch } from 'vue'
import { usePagedList, type PagedList } from '../../composables/usePagedList'
import { useAutoRetry } from '../../composables/useAutoRefresh'
import { getCoverUrl, listAlbums, listPhotos, type PetAlbum, type PetPhoto } from '../../data/pets/album'
import { createResponseCache } from '../../services/response-cache'
import { onShow } from '../../shell/page'

/**
 * Number of photos that are requested at a time. Users scroll through photos quickly and would have to wait for smaller
 * pages.
 */
const PAGE_SIZE = 100
/** Number of photos that fill the screen. If albums are small, several are loaded at the same time to get this many. */
const PHOTOS_PER_SCREEN = 30

/**
 * Loads the albums of a pet and their photos. `visibleList` contains the photos of the selected album, or of all albums
 * one after the other.
 */
export function useAlbumStore(petId: string) {
  const albums = usePagedList<PetAlbum>((page) => listAlbums(petId, page), {
    pageSize: 100,
    cache: createResponseCache(`pet_albums_${petId}`),
  })

  const photosByAlbum = shallowReactive(new Map<string, PagedList<PetPhoto>>())
  /** Returns the photos of an album as a paged list. */
  const getPhotoList = (albumId: number) => photosByAlbum.get(String(albumId))!
  const scope = getCurrentScope()!
  function createPhotoList({ id }: PetAlbum) {
    const photos = scope.run(() =>
      usePagedList<PetPhoto>((page) => listPhotos(id, page), {
        pageSize: PAGE_SIZE,
        cache: createResponseCache(`album_photos_${id}`),
      }),
    )!
    photosByAlbum.set(String(id), photos)
  }

  /** The id of the selected album, or null for all albums. */
  const selectedAlbumId = ref<number | null>(null)
  const selectedAlbum = computed(() => albums.items.value.find(({ id }) => id === selectedAlbumId.value))
  const visibleAlbums = computed(() => (selectedAlbum.value ? [selectedAlbum.value] : albums.items.value))
  const photoLists = computed(() => visibleAlbums.value.map(({ id }) => getPhotoList(id)))

  /** Whether the photos of an album have been requested, even if the request is still running or has failed. */
  const werePhotosRequested = ({ id }: PetAlbum) => {
    const { isKnown, isLoading, errorMessage } = getPhotoList(id)
    return isKnown.value || isLoading.value || !!errorMessage.value
  }
  /**
   * Returns the number of photos in an album. While they are not loaded, the number comes from the album itself, but
   * not all backends return it there. It is 0 then.
   */
  const getPhotoCount = (album: PetAlbum) =>
    getPhotoList(album.id).isKnown.value ? getPhotoList(album.id).total.value : (album.photoCount ?? 0)
  const isAlbumEmpty = (album: PetAlbum) =>
    (getPhotoList(album.id).isKnown.value || album.photoCount !== undefined) && !getPhotoCount(album)
  const shouldRequestPhotos = (album: PetAlbum) => !werePhotosRequested(album) && !isAlbumEmpty(album)

  /** Requests the photos of the next albums at the same time, as many albums as fill the screen. */
  function loadPhotosOfNextAlbums() {
    let count = 0
    for (const album of visibleAlbums.value.filter(shouldRequestPhotos)) {
      if (count >= PHOTOS_PER_SCREEN) return
      void getPhotoList(album.id).refresh()
      count += getPhotoCount(album)
    }
  }
  function createMissingPhotoLists(loadedAlbums: PetAlbum[]) {
    // The selected album may have been deleted, perhaps on another phone.
    if (!selectedAlbum.value) selectedAlbumId.value = null
    loadedAlbums.filter(({ id }) => !photosByAlbum.has(String(id))).forEach(createPhotoList)
    if (!loadedAlbums.some(werePhotosRequested)) loadPhotosOfNextAlbums()
  }
  watch(albums.items, createMissingPhotoLists, { flush: 'sync' })
  watch(selectedAlbum, loadPhotosOfNextAlbums)

  /** Loads the photos again, because other phones may have added or deleted some in the meantime. */
  function reloadVisiblePhotos() {
    for (const { id } of visibleAlbums.value.filter(werePhotosRequested)) void getPhotoList(id).refresh()
  }
  onShow(reloadVisiblePhotos)

  /** Whether more photos of an album will be loaded. False after an error. */
  function hasUnloadedPhotos(album: PetAlbum) {
    const { isLoading, isKnown, items, total, hasMore, errorMessage, loadMoreError } = getPhotoList(album.id)
    if (shouldRequestPhotos(album)) return true
    if (errorMessage.value || loadMoreError.value) return false
    return isLoading.value ? !isKnown.value || items.value.length < total.value : hasMore.value
  }
  /** The loaded photos. They end with the first incomplete album, so that no photos appear between others later. */
  const photos = computed(() => {
    const incompleteIndex = visibleAlbums.value.findIndex(hasUnloadedPhotos)
    return photoLists.value
      .slice(0, incompleteIndex < 0 ? undefined : incompleteIndex + 1)
      .flatMap(({ items }) => items.value)
  })

  const incompleteAlbums = computed(() =>
    visibleAlbums.value.filter((album) => shouldRequestPhotos(album) || getPhotoList(album.id).hasMore.value),
  )
  const failedLists = computed(() => photoLists.value.filter(({ errorMessage }) => errorMessage.value))
  const reloadFailedPhotoLists = () => Promise.all(failedLists.value.map((list) => list.refresh()))
  /** Loads more photos of the first incomplete album. Returns false if nothing was requested or the request failed. */
  async function loadMorePhotos(): Promise<boolean> {
    const [nextAlbum] = incompleteAlbums.value
    if (!nextAlbum) return false
    if (!shouldRequestPhotos(nextAlbum)) return getPhotoList(nextAlbum.id).loadMore()
    loadPhotosOfNextAlbums()
    return true
  }
  /** The photos of all visible albums. It has the same members as a list from `usePagedList`. */
  const visibleList = {
    photos,
    total: computed(() => visibleAlbums.value.reduce((sum, album) => sum + getPhotoCount(album), 0)),
    isKnown: computed(
      () =>
        !!photos.value.length ||
        visibleAlbums.value.every(
          (album) =>
            isAlbumEmpty(album) || getPhotoList(album.id).isKnown.value || getPhotoList(album.id).errorMessage.value,
        ),
    ),
    isLoading: computed(() => photoLists.value.some(({ isLoading }) => isLoading.value)),
    isLoadingMore: computed(() => photoLists.value.some(({ isLoadingMore }) => isLoadingMore.value)),
    hasMore: computed(() => incompleteAlbums.value.length > 0),
    errorMessage: computed(() => failedLists.value[0]?.errorMessage.value ?? ''),
    loadMoreError: computed(() => {
      const [nextAlbum] = incompleteAlbums.value
      return nextAlbum ? getPhotoList(nextAlbum.id).loadMoreError.value : ''
    }),
    refresh: reloadFailedPhotoLists,
    loadMore: loadMorePhotos,
  }
  useAutoRetry(() => visibleList)

  return {
    albums,
    getPhotoList,
    selectedAlbumId,
    selectedAlbum,
    visibleList,
    getPhotoCount,
    totalPhotoCount: computed(() => albums.items.value.reduce((sum, album) => sum + getPhotoCount(album), 0)),
    getAlbumCoverUrl: (album: PetAlbum) =>
      isAlbumEmpty(album) ? '' : getCoverUrl(album, getPhotoList(album.id).items.value),
    /** Removes a photo from the list of its album. Call this after the backend has deleted or moved the photo. */
    removePhotoFromList({ id, albumId }: PetPhoto) {
      getPhotoList(albumId)?.remove(id)
      const isCover = albums.items.value.some((album) => album.id === albumId && album.coverPhotoId === id)
      if (isCover) albums.change(albumId, { coverPhotoId: null, coverUrl: '' })
    },
  }
}
export type AlbumStore = ReturnType<typeof useAlbumStore>
