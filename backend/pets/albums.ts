import type { PetAlbum, PetPhoto } from '../../app/data/pets/album'
import { PET_ALBUM, PET_PHOTO } from '../../app/services/endpoints/pets'
import { type RouteModule, MAX_NAME_LENGTH, NOT_POSSIBLE, ok, paginate, refuse, isSameId, GONE } from '../core/routes'
import { isFileAvailable } from '../core/files'
import { createSpaceAccess } from '../spaces/space-access'
import { createSampleAlbums, createSamplePhotos } from './sample-records'
import { defineTable, type Id, type Store } from '../core/store'

export type Album = Required<Pick<PetAlbum, 'id' | 'petId' | 'title' | 'description' | 'isAuto'>> & {
  coverPhotoId: number | null
}

export interface Photo extends PetPhoto {
  createTime: number
  /** Id of the growth record to which the photo was added. */
  recordId?: number
}

export const ALBUMS = defineTable<Album>('albums', createSampleAlbums)
export const PHOTOS = defineTable<Photo>('photos', createSamplePhotos)

/** Returns the path of a file without the host, because a backend can have several addresses. */
export const getUrlPath = (url: string) => url.replace(/^https?:\/\/[^/]+/, '')
const getPhotoPath = ({ photoUrl }: Photo) => getUrlPath(photoUrl)

/**
 * Returns functions to change the album that the backend creates for each pet. This album contains the photos of the
 * pet's growth records.
 */
export function createGrowthAlbums(store: Store) {
  const albums = store.open(ALBUMS)
  const photos = store.open(PHOTOS)

  const getGrowthAlbum = (petId: number) =>
    albums.where('petId', petId).find((album) => album.isAuto) ??
    albums.add({ petId, title: '成长轨迹', description: '', isAuto: true, coverPhotoId: null })

  return {
    /** Adds new photos of a growth record to the album, and removes those that are no longer in the record. */
    updateRecordPhotos(petId: number, recordId: number, previousUrls: string[], currentUrls: string[]) {
      const [previousPaths, currentPaths] = [previousUrls.map(getUrlPath), currentUrls.map(getUrlPath)]
      for (const photo of photos.where('recordId', recordId)) {
        // Keeps photos that the user has moved to another album.
        if (!currentPaths.includes(getUrlPath(photo.photoUrl)) && albums.get(photo.albumId)?.isAuto)
          photos.remove(photo.id)
      }
      for (const photoUrl of currentUrls.filter((url) => !previousPaths.includes(getUrlPath(url))))
        photos.add({ petId, albumId: getGrowthAlbum(petId).id, photoUrl, createTime: Date.now(), recordId })
    },
  }
}

/** Routes for the albums and photos of a pet. Only its owner can use them, not the guests of its space. */
export const albums: RouteModule = ({ api, store, bus, dataDir }) => {
  const table = store.open(ALBUMS)
  const photos = store.open(PHOTOS)
  const access = createSpaceAccess(store)

  const getPhotosNewestFirst = (albumId: Id) =>
    photos.where('albumId', albumId).sort((a, b) => b.createTime - a.createTime || b.id - a.id)

  function toAlbumRecord(album: Album): PetAlbum {
    const albumPhotos = getPhotosNewestFirst(album.id)
    const cover = photos.get(album.coverPhotoId) ?? albumPhotos[0]
    return { ...album, coverUrl: cover?.photoUrl ?? '', photoCount: albumPhotos.length }
  }

  function requireAlbum(userId: number, id: string) {
    const album = table.get(id) ?? refuse(GONE, '相册不存在或已被删除')
    access.requireOwnPet(userId, album.petId)
    return album
  }
  function requireEditableAlbum(userId: number, id: string) {
    const album = requireAlbum(userId, id)
    return album.isAuto ? refuse(NOT_POSSIBLE, '系统相册不能修改') : album
  }
  function requireOwnPhoto(userId: number, id: string) {
    const photo = photos.get(id) ?? refuse(GONE, '照片不存在或已被删除')
    access.requireOwnPet(userId, photo.petId)
    return photo
  }

  /** Clears the cover of the photo's album if it is this photo. Call this before the photo is deleted or moved. */
  function unsetAlbumCover({ albumId, id }: Photo) {
    if (isSameId(table.get(albumId)?.coverPhotoId, id)) table.update(albumId, { coverPhotoId: null })
  }

  api.get(PET_ALBUM.PAGE, ({ user, input }) => {
    const { list, total } = paginate(table.where('petId', access.requireOwnPet(user.id, input.text('petId')).id), input)
    return ok({ list: list.map(toAlbumRecord), total })
  })

  // Phones that haven't been updated yet request an album here before they change it.
  api.get(PET_ALBUM.GET, ({ user, input }) => ok(toAlbumRecord(requireAlbum(user.id, input.text('id')))))

  api.post(PET_ALBUM.CREATE, ({ user, input }) => {
    const title = input.text('title', MAX_NAME_LENGTH) || refuse(NOT_POSSIBLE, '请输入相册名称')
    const { id: petId } = access.requireOwnPet(user.id, input.text('petId'))
    return ok(table.add({ petId, title, description: input.text('description'), isAuto: false, coverPhotoId: null }).id)
  })

  api.put(PET_ALBUM.UPDATE, ({ user, input }) => {
    const { id } = requireEditableAlbum(user.id, input.text('id'))
    const title = input.text('title', MAX_NAME_LENGTH) || refuse(NOT_POSSIBLE, '请输入相册名称')
    const cover = input.has('coverPhotoId') && requireOwnPhoto(user.id, input.text('coverPhotoId'))
    if (cover && cover.albumId !== id) refuse(NOT_POSSIBLE, '封面要从相册里选')
    table.update(id, { title, description: input.text('description'), ...(cover && { coverPhotoId: cover.id }) })
    return ok(true)
  })

  api.delete(PET_ALBUM.DELETE, ({ user, input }) => {
    const { id } = requireEditableAlbum(user.id, input.text('id'))
    for (const photo of photos.where('albumId', id)) photos.remove(photo.id)
    table.remove(id)
    return ok(true)
  })

  api.put(PET_ALBUM.UPDATE_ALBUM, ({ user, input }) => {
    const targetAlbum = requireEditableAlbum(user.id, input.text('albumId'))
    // Ignores photos that another phone has deleted in the meantime.
    const ids = input.textList('photoId')
    const existingIds = ids.filter((id) => photos.get(id))
    const photosToMove = (existingIds.length ? existingIds : ids).map((id) => requireOwnPhoto(user.id, id))
    if (photosToMove.some(({ petId }) => petId !== targetAlbum.petId)) refuse(NOT_POSSIBLE, '只能迁移到同一宠物的相册')
    for (const photo of photosToMove) {
      if (photo.albumId !== targetAlbum.id) unsetAlbumCover(photo)
      photos.update(photo.id, { albumId: targetAlbum.id })
    }
    return ok(true)
  })

  api.get(PET_PHOTO.ALBUM_PHOTOS, ({ user, input }) =>
    ok(paginate(getPhotosNewestFirst(requireAlbum(user.id, input.text('albumId')).id), input)),
  )

  api.get(PET_PHOTO.GET, ({ user, input }) => ok(requireOwnPhoto(user.id, input.text('id'))))

  api.post(PET_PHOTO.CREATE, ({ user, input }) => {
    const { id: albumId, petId } = requireEditableAlbum(user.id, input.text('albumId'))
    const photoUrl = input.text('photoUrl') || refuse(400, '请选择要上传的照片')
    // The app repeats the request if the reply was lost.
    const existingPhoto = photos.where(getPhotoPath, getUrlPath(photoUrl)).find((photo) => photo.albumId === albumId)
    if (!existingPhoto && !isFileAvailable(dataDir, photoUrl)) refuse(GONE, '照片已经不在了，请重新上传')
    return ok((existingPhoto ?? photos.add({ petId, albumId, photoUrl, createTime: Date.now() })).id)
  })

  api.delete(PET_PHOTO.DELETE, ({ user, input }) => {
    const photo = requireOwnPhoto(user.id, input.text('id'))
    unsetAlbumCover(photo)
    photos.remove(photo.id)
    return ok(true)
  })

  bus.on('pet-removed', (petId) => {
    for (const petTable of [table, photos])
      for (const record of petTable.where('petId', petId)) petTable.remove(record.id)
  })
}
