import { beforeEach, expect, it, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { stubBackend } from '../../testing/backend'
import { mountPage } from '../../testing/mount'
import { useAlbumStore } from './useAlbumStore'

beforeEach(() => saveLoginData({ userId: 1, accessToken: 'a', refreshToken: 'b' }))

const createPhotos = (albumId: number) =>
  Array.from({ length: 12 }, (_, index) => ({ id: albumId * 100 + index, albumId, photoUrl: `/${index}.jpg` }))

/** Loads the albums of a pet that has 43 albums with 12 photos each. */
async function loadAlbums(album: object) {
  const list = Array.from({ length: 43 }, (_, id) => ({ id: id + 1, title: `相册${id}`, ...album }))
  const calls = stubBackend({
    'GET /app-api/pet/album/page': { code: 0, data: { list, total: 43 } },
    'GET /app-api/pet/photos/album-photos': ({ query }: { query: Record<string, string> }) => ({
      code: 0,
      data: { list: createPhotos(Number(query.albumId)), total: 12 },
    }),
  })
  let store!: ReturnType<typeof useAlbumStore>
  mountPage({ setup: () => ((store = useAlbumStore('7')), () => null) })
  await vi.waitFor(() => expect(store).toBeTruthy())
  await store.albums.refresh()
  await vi.waitFor(() => expect(store.visibleList.isLoading.value).toBe(false))
  return { store, countPhotoRequests: () => calls.filter(({ path }) => path.endsWith('/album-photos')).length }
}

it('loads photos only when they are needed, but knows their number before', async () => {
  const { store, countPhotoRequests } = await loadAlbums({ photoCount: 12 })
  expect(countPhotoRequests()).toBe(3)
  expect(store.visibleList.photos.value).toHaveLength(36)
  expect(store.visibleList.total.value).toBe(43 * 12)
  await store.visibleList.loadMore()
  await vi.waitFor(() => expect(store.visibleList.photos.value).toHaveLength(72))
  expect(countPhotoRequests()).toBe(6)

  store.selectedAlbumId.value = 40
  await vi.waitFor(() => expect(store.visibleList.photos.value).toHaveLength(12))
  expect(countPhotoRequests()).toBe(7)
})

it('loads the photos of all albums at once if their numbers are unknown', async () => {
  const { store } = await loadAlbums({})
  await vi.waitFor(() => expect(store.visibleList.photos.value).toHaveLength(43 * 12))
})

it('uses the newest photo as the cover after the chosen one was deleted', async () => {
  const { store } = await loadAlbums({ photoCount: 12, coverPhotoId: 105, coverUrl: '/5.jpg' })
  const cover = () => store.getAlbumCoverUrl(store.albums.items.value[0])
  expect(cover()).toContain('/5.jpg')
  store.removePhotoFromList(store.visibleList.photos.value[5])
  expect(cover()).toContain('/0.jpg')
})

it('selects all albums once the selected one is deleted', async () => {
  const { store } = await loadAlbums({ photoCount: 12 })
  store.selectedAlbumId.value = 40
  store.albums.remove(39)
  expect(store.selectedAlbumId.value).toBe(40)
  store.albums.remove(40)
  expect(store.selectedAlbumId.value).toBe(null)
})
