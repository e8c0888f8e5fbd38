import { beforeEach, expect, it, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { stubBackend } from '../../testing/backend'
import { mountPage } from '../../testing/mount'
import { useAlbumActions } from './useAlbumActions'
import { useAlbumStore } from './useAlbumStore'

beforeEach(() => saveLoginData({ userId: 1, accessToken: 'a', refreshToken: 'b' }))

it('shows a new title that was saved although its reply was lost', async () => {
  let album = { id: 1, petId: 7, title: '院子', photoCount: 0 }
  stubBackend({
    'GET /app-api/pet/album/page': () => ({ code: 0, data: { list: [album], total: 1 } }),
    'PUT /app-api/pet/album/update': ({ body }: { body: object }) => {
      album = { ...album, ...body }
      return new Error('connection lost')
    },
  })
  let store!: ReturnType<typeof useAlbumStore>
  let actions!: ReturnType<typeof useAlbumActions>
  const setup = () => {
    store = useAlbumStore('7')
    actions = useAlbumActions('7', store)
    return () => null
  }
  mountPage({ setup })
  await vi.waitFor(() => expect(actions).toBeTruthy())
  await store.albums.refresh()
  actions.openRenameDialog(album)
  await actions.saveAlbum('花园')
  expect(actions.dialog.visible).toBe(true)
  await expect.poll(() => store.albums.items.value[0].title).toBe('花园')
})
