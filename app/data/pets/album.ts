import { PET_ALBUM, PET_PHOTO } from '../../services/endpoints/pets'
import { fillPath } from '../../services/fill-path'
import { $smallUrl } from '../../services/environment'
import { treatGoneAsDeleted, type ApiResponse, type PageQuery, type PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { createOnce } from '../general/create-once'
import { parseTime } from '../general/time-labels'

export interface PetAlbum {
  id: number
  petId: number
  title: string
  /** Never shown, but lost on the backend when a change leaves it out. */
  description?: string
  /** What the user has chosen as cover. */
  coverPhotoId?: number | null
  /** The picture to show for the album, and the same under another name. */
  coverUrl?: string
  photoUrl?: string
  /** Not every backend tells it. */
  photoCount?: number
  /** Kept by the backend, which fills it from the pet's growth records. The user cannot change it. */
  isAuto?: boolean
}

export interface PetPhoto {
  id: number
  petId: number
  albumId: number
  photoUrl: string
  createTime: number | string
}

/** Uploads without an album of their own go here. */
export const DEFAULT_ALBUM = '默认相册'

export const listAlbums = (petId: number | string, page: PageQuery = { pageNo: 1, pageSize: 100 }) =>
  request<PageResult<PetAlbum>>({ url: PET_ALBUM.PAGE, data: { petId, ...page } })

/** Answers the new album's id. */
export function createAlbum(petId: number | string, title: string, description = ''): Promise<ApiResponse<number>> {
  const data = { title, description, petId: Number(petId) }
  return createOnce({
    kind: 'album',
    record: data,
    async create() {
      const reply = await request<number | { id: number }>({ url: PET_ALBUM.CREATE, method: 'POST', data })
      // The backend tells it bare or in a record.
      return { ...reply, data: typeof reply.data === 'object' ? reply.data?.id : reply.data }
    },
    list: () => listAlbums(petId),
    isSame: (one) => one.title === title && !one.isAuto,
    isUnused: async ({ id }) => (await listPhotos(id, { pageNo: 1, pageSize: 1 })).data?.total === 0,
  })
}

/** Sends the whole album, as another phone may have left it: the backend takes what is missing for empty. */
export async function updateAlbum({ id }: PetAlbum, changes: Partial<PetAlbum>): Promise<ApiResponse> {
  const { data } = await request<PetAlbum>({ url: PET_ALBUM.GET, data: { id } })
  if (!data) return {}
  const { petId, title, description = '' } = data
  return request({ url: PET_ALBUM.UPDATE, method: 'PUT', data: { id, title, description, petId, ...changes } })
}

/** Its photos go with it. */
export const deleteAlbum = (id: number) =>
  treatGoneAsDeleted(request({ url: fillPath(PET_ALBUM.DELETE, { id }), method: 'DELETE' }))

/** Newest first. */
export const listPhotos = (albumId: number, page: PageQuery) =>
  request<PageResult<PetPhoto>>({ url: PET_PHOTO.ALBUM_PHOTOS, data: { albumId, ...page } })

/** `photoUrl` is where an uploaded file lies. */
export const addPhoto = ({ petId, albumId, photoUrl }: Pick<PetPhoto, 'petId' | 'albumId' | 'photoUrl'>) =>
  request<number>({
    url: PET_PHOTO.CREATE,
    method: 'POST',
    data: { petId, photoUrl, thumbUrl: photoUrl, description: '', albumId },
  })

export const deletePhoto = (id: number) =>
  treatGoneAsDeleted(request({ url: fillPath(PET_PHOTO.DELETE, { id }), method: 'DELETE' }))

export const movePhotos = (ids: number[], albumId: number) =>
  request({ url: PET_ALBUM.UPDATE_ALBUM, method: 'PUT', data: { photoId: ids, albumId } })

/** What the user has chosen, else the album's newest photo; the backend's choice as long as none is loaded. */
export function coverOf({ coverPhotoId, coverUrl, photoUrl }: PetAlbum, photos: readonly PetPhoto[]): string {
  if (coverPhotoId && coverUrl) return $smallUrl(coverUrl)
  // Among thousands of photos only the few times that came as text are worth reading.
  const timeOf = ({ createTime }: PetPhoto) =>
    typeof createTime === 'number' ? createTime : (parseTime(createTime)?.getTime() ?? 0)
  const newest = photos.reduce<PetPhoto | undefined>(
    (latest, photo) => (latest && timeOf(latest) >= timeOf(photo) ? latest : photo),
    undefined,
  )
  return $smallUrl(newest?.photoUrl || coverUrl || photoUrl)
}
