import { afterEach, expect, test, vi } from 'vitest'
import { stubBackend } from '../../testing/backend'
import { updateAlbum } from './album'

afterEach(() => vi.unstubAllGlobals())

test('a new cover leaves the name that another phone has given the album', async () => {
  const album = { id: 1, petId: 3, title: '院子' }
  const calls = stubBackend({
    'GET /app-api/pet/album/get': { code: 0, data: { ...album, title: '外婆家的院子' } },
    'PUT /app-api/pet/album/update': { code: 0 },
  })
  await updateAlbum(album, { coverPhotoId: 7 })
  expect(calls.at(-1)!.body).toMatchObject({ title: '外婆家的院子', coverPhotoId: 7 })
})
