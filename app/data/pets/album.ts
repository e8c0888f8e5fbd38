import { GONE } from '../../services/endpoints/general'
import { PET_ALBUM, PET_PHOTO } from '../../services/endpoints/pets'
import { fillPath } from '../../services/fill-path'
import { $smallUrl } from '../../services/environment'
import {
  hasSucceeded,
  treatGoneAsDeleted,
  type ApiResponse,
  type PageQuery,
  type PageResult,
} from '../../services/reply'
import { request } from '../../services/request'
import { createRecordOnce } from '../general/create-once'
import { parseTime } from '../general/time-labels'

export interface PetAlbum {
  id: number
  petId: number
  title: string
  /** Not shown in the app. It must be sent with every change, because the backend clears a missing description. */
  description?: string
  /** The id of the photo that the user has chosen as the cover. */
  coverPhotoId?: number | null
  /** The URL of the album's cover. Some backends return it as `photoUrl`. */
  coverUrl?: string
  photoUrl?: string
  /** The number of photos. Only some backends return it. */
  photoCount?: number
  /** True for the album that the backend fills with photos from the pet's growth records. The user can't change it. */
  isAuto?: boolean
}

export interface PetPhoto {
  id: number
  petId: number
  albumId: number
  photoUrl: string
  createTime: number | string
}

/** Title of the album for photos that the user adds without choosing an album. */
export const DEFAULT_ALBUM = '默认相册'

const ALBUMS_PER_PAGE = 100

/** Returns one page of a pet's albums, or all of them if `page` is missing. */
export async function listAlbums(petId: number | string, page?: PageQuery): Promise<ApiResponse<PageResult<PetAlbum>>> {
  const requestAlbumPage = (query: PageQuery) =>
    request<PageResult<PetAlbum>>({ url: PET_ALBUM.PAGE, data: { petId, ...query } })
  if (page) return requestAlbumPage(page)
  const albums: PetAlbum[] = []
  for (let pageNo = 1; ; pageNo++) {
    const reply = await requestAlbumPage({ pageNo, pageSize: ALBUMS_PER_PAGE })
    if (!hasSucceeded(reply) || !reply.data) return reply
    const { list, total } = reply.data
    albums.push(...list)
    // An empty page ends the list even if `total` is wrong.
    if (!list.length || !(albums.length < total)) return { ...reply, data: { list: albums, total } }
  }
}

/** Creates an album and returns its id. */
export function createAlbum(petId: number | string, title: string, description = ''): Promise<ApiResponse<number>> {
  const data = { title, description, petId: Number(petId) }
  return createRecordOnce({
    kind: 'album',
    record: data,
    async sendCreateRequest() {
      const reply = await request<number | { id: number }>({ url: PET_ALBUM.CREATE, method: 'POST', data })
      // The backend returns either the id or a record with the id.
      return { ...reply, data: typeof reply.data === 'object' ? reply.data?.id : reply.data }
    },
    loadExistingRecords: () => listAlbums(petId),
    isDuplicate: (existingAlbum) => existingAlbum.title === title && !existingAlbum.isAuto,
    isRecordEmpty: async ({ id: albumId }) => (await listPhotos(albumId, { pageNo: 1, pageSize: 1 })).data?.total === 0,
  })
}

/**
 * Changes an album. The backend requires a title and clears a missing description, so both are always sent. They are
 * requested again first, because another phone may have changed them.
 */
export async function updateAlbum(album: PetAlbum, changes: Partial<PetAlbum>): Promise<ApiResponse> {
  const reply = await listAlbums(album.petId)
  if (!hasSucceeded(reply) || !reply.data) return reply
  const current = reply.data.list.find(({ id }) => id === album.id)
  if (!current) return { code: GONE, msg: '相册不存在或已被删除' }
  const { id, petId, title, description = '' } = current
  return request({ url: PET_ALBUM.UPDATE, method: 'PUT', data: { id, title, description, petId, ...changes } })
}

/** Deletes an album and its photos. */
export const deleteAlbum = (id: number) =>
  treatGoneAsDeleted(request({ url: fillPath(PET_ALBUM.DELETE, { id }), method: 'DELETE' }))

/** Requests one page of an album's photos, starting with the newest. */
export const listPhotos = (albumId: number, page: PageQuery) =>
  request<PageResult<PetPhoto>>({ url: PET_PHOTO.ALBUM_PHOTOS, data: { albumId, ...page } })

/** Adds a photo to an album. `photoUrl` is the URL of the uploaded file. */
export const addPhoto = ({ petId, albumId, photoUrl }: Pick<PetPhoto, 'petId' | 'albumId' | 'photoUrl'>) =>
  request<number>({
    url: PET_PHOTO.CREATE,
    method: 'POST',
    data: { petId, photoUrl, thumbUrl: photoUrl, description: '', albumId },
  })

export const deletePhoto = (id: number) =>
  treatGoneAsDeleted(request({ url: fillPath(PET_PHOTO.DELETE, { id }), method: 'DELETE' }))

export const movePhotos = (photoIds: number[], albumId: number) =>
  request({ url: PET_ALBUM.UPDATE_ALBUM, method: 'PUT', data: { photoId: photoIds, albumId } })

/**
 * Returns the URL of an album's cover: the photo that the user has chosen, or the newest photo. While `photos` is empty
 * because the photos are still loading, returns the URL of the cover that the backend has chosen.
 */
export function getCoverUrl({ coverPhotoId, coverUrl, photoUrl }: PetAlbum, photos: readonly PetPhoto[]): string {
  if (coverPhotoId && coverUrl) return $smallUrl(coverUrl)
  // Times are usually numbers. Only texts are parsed, because parsing the times of thousands of photos would be slow.
  const getCreationTime = ({ createTime }: PetPhoto) =>
    typeof createTime === 'number' ? createTime : (parseTime(createTime)?.getTime() ?? 0)
  const newest = photos.reduce<PetPhoto | undefined>(
    (latest, photo) => (latest && getCreationTime(latest) >= getCreationTime(photo) ? latest : photo),
    undefined,
  )
  return $smallUrl(newest?.photoUrl || coverUrl || photoUrl)
}
