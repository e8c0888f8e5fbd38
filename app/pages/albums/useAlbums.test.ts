import { beforeEach, expect, it, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { stubBackend } from '../../testing/backend'
import { mountPage } from '../../testing/mount'
import { useAlbums } from './useAlbums'

beforeEach(() => saveLoginData({ userId: 1, accessToken: 'a', refreshToken: 'b' }))

const photosOf = (albumId: number) =>
  Array.from({ length: 12 }, (_, place) => ({ id: albumId * 100 + place, albumId, photoUrl: `/${place}.jpg` }))

/** A pet with 43 albums of 12 photos each. */
async function open(album: object) {
  const list = Array.from({ length: 43 }, (_, id) => ({ id: id + 1, title: `相册${id}`, ...album }))
  const calls = stubBackend({
    'GET /app-api/pet/album/page': { code: 0, data: { list, total: 43 } },
    'GET /app-api/pet/photos/album-photos': ({ query }: { query: Record<string, string> }) => ({
      code: 0,
      data: { list: photosOf(Number(query.albumId)), total: 12 },
    }),
  })
  let store!: ReturnType<typeof useAlbums>
  mountPage({ setup: () => ((store = useAlbums('7')), () => null) })
  await vi.waitFor(() => expect(store).toBeTruthy())
  await store.albums.refresh()
  await vi.waitFor(() => expect(store.view.isLoading.value).toBe(false))
  return { store, asked: () => calls.filter(({ path }) => path.endsWith('/album-photos')).length }
}

it('photos are asked for as somebody comes near them, and counted before', async () => {
  const { store, asked } = await open({ photoCount: 12 })
  expect(asked()).toBe(3)
  expect(store.view.photos.value).toHaveLength(36)
  expect(store.view.total.value).toBe(43 * 12)
  await store.view.loadMore()
  await vi.waitFor(() => expect(store.view.photos.value).toHaveLength(72))
  expect(asked()).toBe(6)

  store.selectedId.value = 40
  await vi.waitFor(() => expect(store.view.photos.value).toHaveLength(12))
  expect(asked()).toBe(7)
})

it('an album that does not tell how many photos it has is asked at once', async () => {
  const { store } = await open({})
  await vi.waitFor(() => expect(store.view.photos.value).toHaveLength(43 * 12))
})

it('the cover that the user has chosen stands until its photo goes, then the newest one does', async () => {
  const { store } = await open({ photoCount: 12, coverPhotoId: 105, coverUrl: '/5.jpg' })
  const cover = () => store.cover(store.albums.items.value[0])
  expect(cover()).toContain('/5.jpg')
  store.drop(store.view.photos.value[5])
  expect(cover()).toContain('/0.jpg')
})

it('selects all albums once the selected one is deleted', async () => {
  const { store } = await open({ photoCount: 12 })
  store.selectedId.value = 40
  store.albums.remove(39)
  expect(store.selectedId.value).toBe(40)
  store.albums.remove(40)
  expect(store.selectedId.value).toBe(null)
})
