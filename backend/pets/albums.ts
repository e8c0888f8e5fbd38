import type { PetAlbum, PetPhoto } from '../../app/data/pets/album'
import { PET_ALBUM, PET_PHOTO } from '../../app/services/endpoints/pets'
import { type Area, LONGEST_NAME, NOT_POSSIBLE, ok, pageOf, refuse, sameId, GONE } from '../core/area'
import { isFileThere } from '../core/files'
import { createSpaceAccess } from '../spaces/space-access'
import { sampleAlbums, samplePhotos } from './sample-moments'
import { defineTable, type Id, type Store } from '../core/store'

export type Album = Required<Pick<PetAlbum, 'id' | 'petId' | 'title' | 'description' | 'isAuto'>> & {
  coverPhotoId: number | null
}

export interface Photo extends PetPhoto {
  createTime: number
  /** The growth record that it came with. */
  recordId?: number
}

export const ALBUMS = defineTable<Album>('albums', sampleAlbums)
export const PHOTOS = defineTable<Photo>('photos', samplePhotos)

/** The same file under whatever name this machine has. */
export const fileOf = (url: string) => url.replace(/^https?:\/\/[^/]+/, '')
const FILE = ({ photoUrl }: Photo) => fileOf(photoUrl)

/** The album that the backend keeps for a pet. */
export function recordAlbumsOf(store: Store) {
  const albums = store.open(ALBUMS)
  const photos = store.open(PHOTOS)

  const albumFor = (petId: number) =>
    albums.where('petId', petId).find((one) => one.isAuto) ??
    albums.add({ petId, title: '成长轨迹', description: '', isAuto: true, coverPhotoId: null })

  return {
    /** Photos that were added to a growth record come into its pet's album, those taken out of it leave. */
    follow(petId: number, recordId: number, before: string[], now: string[]) {
      const [old, kept] = [before.map(fileOf), now.map(fileOf)]
      for (const photo of photos.where('recordId', recordId)) {
        // One that was moved to another album belongs to that one.
        if (!kept.includes(fileOf(photo.photoUrl)) && albums.get(photo.albumId)?.isAuto) photos.remove(photo.id)
      }
      for (const photoUrl of now.filter((url) => !old.includes(fileOf(url))))
        photos.add({ petId, albumId: albumFor(petId).id, photoUrl, createTime: Date.now(), recordId })
    },
  }
}

/** A pet's albums and their photos: for its owner alone, not for guests of its space. */
export const albums: Area = ({ api, store, bus, dataDir }) => {
  const all = store.open(ALBUMS)
  const photos = store.open(PHOTOS)
  const access = createSpaceAccess(store)

  const newestFirst = (albumId: Id) =>
    photos.where('albumId', albumId).sort((a, b) => b.createTime - a.createTime || b.id - a.id)

  function recordOf(album: Album): PetAlbum {
    const inside = newestFirst(album.id)
    const cover = photos.get(album.coverPhotoId) ?? inside[0]
    return { ...album, coverUrl: cover?.photoUrl ?? '', photoCount: inside.length }
  }

  function albumFor(userId: number, id: string) {
    const album = all.get(id) ?? refuse(GONE, '相册不存在或已被删除')
    access.requireOwnPet(userId, album.petId)
    return album
  }
  function ownAlbum(userId: number, id: string) {
    const album = albumFor(userId, id)
    return album.isAuto ? refuse(NOT_POSSIBLE, '系统相册不能修改') : album
  }
  function ownPhoto(userId: number, id: string) {
    const photo = photos.get(id) ?? refuse(GONE, '照片不存在或已被删除')
    access.requireOwnPet(userId, photo.petId)
    return photo
  }

  /** Does not leave an album with a cover that is elsewhere. */
  function uncover({ albumId, id }: Photo) {
    if (sameId(all.get(albumId)?.coverPhotoId, id)) all.update(albumId, { coverPhotoId: null })
  }

  api.get(PET_ALBUM.PAGE, ({ user, input }) => {
    const { list, total } = pageOf(all.where('petId', access.requireOwnPet(user.id, input.text('petId')).id), input)
    return ok({ list: list.map(recordOf), total })
  })

  // Phones that haven't been updated yet request an album here before they change it.
  api.get(PET_ALBUM.GET, ({ user, input }) => ok(recordOf(albumFor(user.id, input.text('id')))))

  api.post(PET_ALBUM.CREATE, ({ user, input }) => {
    const title = input.text('title', LONGEST_NAME) || refuse(NOT_POSSIBLE, '请输入相册名称')
    const { id: petId } = access.requireOwnPet(user.id, input.text('petId'))
    return ok(all.add({ petId, title, description: input.text('description'), isAuto: false, coverPhotoId: null }).id)
  })

  api.put(PET_ALBUM.UPDATE, ({ user, input }) => {
    const { id } = ownAlbum(user.id, input.text('id'))
    const title = input.text('title', LONGEST_NAME) || refuse(NOT_POSSIBLE, '请输入相册名称')
    const cover = input.has('coverPhotoId') && ownPhoto(user.id, input.text('coverPhotoId'))
    if (cover && cover.albumId !== id) refuse(NOT_POSSIBLE, '封面要从相册里选')
    all.update(id, { title, description: input.text('description'), ...(cover && { coverPhotoId: cover.id }) })
    return ok(true)
  })

  api.delete(PET_ALBUM.DELETE, ({ user, input }) => {
    const { id } = ownAlbum(user.id, input.text('id'))
    for (const photo of photos.where('albumId', id)) photos.remove(photo.id)
    all.remove(id)
    return ok(true)
  })

  api.put(PET_ALBUM.UPDATE_ALBUM, ({ user, input }) => {
    const target = ownAlbum(user.id, input.text('albumId'))
    // What another phone has deleted meanwhile does not hold up the others.
    const ids = input.texts('photoId')
    const there = ids.filter((id) => photos.get(id))
    const moved = (there.length ? there : ids).map((id) => ownPhoto(user.id, id))
    if (moved.some(({ petId }) => petId !== target.petId)) refuse(NOT_POSSIBLE, '只能迁移到同一宠物的相册')
    for (const photo of moved) {
      if (photo.albumId !== target.id) uncover(photo)
      photos.update(photo.id, { albumId: target.id })
    }
    return ok(true)
  })

  api.get(PET_PHOTO.ALBUM_PHOTOS, ({ user, input }) =>
    ok(pageOf(newestFirst(albumFor(user.id, input.text('albumId')).id), input)),
  )

  api.get(PET_PHOTO.GET, ({ user, input }) => ok(ownPhoto(user.id, input.text('id'))))

  api.post(PET_PHOTO.CREATE, ({ user, input }) => {
    const { id: albumId, petId } = ownAlbum(user.id, input.text('albumId'))
    const photoUrl = input.text('photoUrl') || refuse(400, '请选择要上传的照片')
    // A phone that did not hear the answer asks again.
    const known = photos.where(FILE, fileOf(photoUrl)).find((one) => one.albumId === albumId)
    if (!known && !isFileThere(dataDir, photoUrl)) refuse(GONE, '照片已经不在了，请重新上传')
    return ok((known ?? photos.add({ petId, albumId, photoUrl, createTime: Date.now() })).id)
  })

  api.delete(PET_PHOTO.DELETE, ({ user, input }) => {
    const photo = ownPhoto(user.id, input.text('id'))
    uncover(photo)
    photos.remove(photo.id)
    return ok(true)
  })

  bus.on('pet-removed', (petId) => {
    for (const table of [all, photos]) for (const one of table.where('petId', petId)) table.remove(one.id)
  })
}
