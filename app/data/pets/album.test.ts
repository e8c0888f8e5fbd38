import { afterEach, expect, test, vi } from 'vitest'
import { stubBackend } from '../../testing/backend'
import { updateAlbum, type PetAlbum } from './album'

afterEach(() => vi.unstubAllGlobals())

/** Simulates a backend that returns 100 other albums before the given ones. */
function stubAlbums(...albums: PetAlbum[]) {
  const all = [...Array.from({ length: 100 }, (_, id) => ({ id, petId: 3, title: '旅行' })), ...albums]
  return stubBackend({
    'GET /app-api/pet/album/page': ({ query }: { query: Record<string, string> }) => {
      const [pageNo, pageSize] = [Number(query.pageNo), Number(query.pageSize)]
      return { code: 0, data: { list: all.slice((pageNo - 1) * pageSize, pageNo * pageSize), total: all.length } }
    },
    'PUT /app-api/pet/album/update': { code: 0 },
  })
}
const album = { id: 200, petId: 3, title: '院子' }

test('changing the cover keeps a title and description from another phone, also on the second page', async () => {
  const changed = { ...album, title: '外婆家的院子', description: '夏天' }
  const calls = stubAlbums(changed)
  expect(await updateAlbum(album, { coverPhotoId: 7 })).toMatchObject({ code: 0 })
  expect(calls.at(-1)!.body).toEqual({ ...changed, coverPhotoId: 7 })
})

test('does not update an album that another phone has deleted', async () => {
  const calls = stubAlbums()
  expect(await updateAlbum(album, { title: '花园' })).toMatchObject({ msg: '相册不存在或已被删除' })
  expect(calls.filter(({ method }) => method === 'PUT')).toEqual([])
})
