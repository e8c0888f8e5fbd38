import { computed, ref, watch } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { deletePhoto, movePhotos, updateAlbum, type PetAlbum, type PetPhoto } from '../../data/pets/album'
import { hasSucceeded } from '../../services/reply'
import { showToast, useAskUser } from '../../shell/overlays'
import type { AlbumStore } from './useAlbumStore'

const DELETION = { title: '删除照片', icon: 'ri:delete-bin-line', confirmText: '删除', theme: 'error' } as const

/** Deletes or moves photos, or makes one the cover of its album. The user can mark several photos. */
export function usePhotoActions({ albums, getPhotoList, selectedAlbumId, removePhotoFromList }: AlbumStore) {
  const askUser = useAskUser()

  const isMarking = ref(false)
  /** The marked photos, in the order in which the user has tapped them. */
  const markedPhotos = ref<PetPhoto[]>([])
  const isMarked = ({ id }: PetPhoto) => markedPhotos.value.some((photo) => photo.id === id)
  const unmarkPhoto = ({ id }: PetPhoto) =>
    void (markedPhotos.value = markedPhotos.value.filter((photo) => photo.id !== id))
  const togglePhotoMark = (photo: PetPhoto) =>
    isMarked(photo) ? unmarkPhoto(photo) : void markedPhotos.value.push(photo)
  /** Starts or ends the mode in which a tap marks a photo. */
  function setMarkingMode(isOn: boolean) {
    isMarking.value = isOn
    markedPhotos.value = []
  }
  watch(selectedAlbumId, () => setMarkingMode(false))

  /** Returns whether any photo is marked. If not, asks the user to mark one. */
  function ensurePhotosMarked(): boolean {
    if (!markedPhotos.value.length) showToast({ title: '请先选择照片' })
    return markedPhotos.value.length > 0
  }

  /** Deletes a photo after asking the user. Returns whether it was deleted. */
  async function removePhoto(photo: PetPhoto): Promise<boolean> {
    const content = '确定要删除这张照片吗？'
    const requestPhotoDeletion = () => deletePhoto(photo.id)
    if (!(await askUser({ ...DELETION, content, onConfirm: requestPhotoDeletion, failed: '删除失败' }))) return false
    removePhotoFromList(photo)
    showToast({ title: '删除成功', icon: 'success' })
    return true
  }

  /**
   * Deletes the marked photos one after the other. If this fails, the photos that were already deleted have
   * disappeared.
   */
  async function deleteMarkedPhotos() {
    for (const photo of [...markedPhotos.value]) {
      const reply = await deletePhoto(photo.id)
      if (!hasSucceeded(reply)) return reply
      removePhotoFromList(photo)
      unmarkPhoto(photo)
    }
  }
  /** Deletes the marked photos after asking the user. */
  async function removeMarkedPhotos() {
    if (!ensurePhotosMarked()) return
    const content = `确定要删除选中的 ${markedPhotos.value.length} 张照片吗？`
    if (!(await askUser({ ...DELETION, content, onConfirm: deleteMarkedPhotos, failed: '删除失败' }))) return
    setMarkingMode(false)
    showToast({ title: '删除成功', icon: 'success' })
  }

  const isMoveSheetOpen = ref(false)
  const targetAlbums = computed(() =>
    albums.items.value.filter(({ id, isAuto }) => !isAuto && id !== selectedAlbumId.value),
  )
  async function moveMarkedPhotos(targetAlbum: PetAlbum) {
    const photos = markedPhotos.value
    const ids = photos.map(({ id }) => id)
    if (!(await sendOrShowError(() => movePhotos(ids, targetAlbum.id), { loading: '迁移中...', failed: '迁移失败' })))
      // Loads the albums again. If another phone has deleted the target album, it can then no longer be chosen.
      return void albums.refresh()
    const movedPhotos = photos.filter(({ albumId }) => albumId !== targetAlbum.id)
    movedPhotos.forEach(removePhotoFromList)
    isMoveSheetOpen.value = false
    setMarkingMode(false)
    const targetPhotos = getPhotoList(targetAlbum.id)
    const previousCount = targetPhotos.total.value
    // Counts the photos that another phone has deleted in the meantime, because the toast says how many were moved.
    const missingCount = (await targetPhotos.refresh())
      ? Math.max(0, previousCount + movedPhotos.length - targetPhotos.total.value)
      : 0
    showToast({ title: `已迁移 ${photos.length - missingCount} 张照片` })
  }

  async function setAlbumCover({ id, albumId, photoUrl }: PetPhoto) {
    const album = albums.items.value.find((item) => item.id === albumId)
    if (!album) return showToast({ title: '请先选择相册' })
    const saveAlbumCover = () => updateAlbum(album, { coverPhotoId: id })
    const isSet = await sendOrShowError(saveAlbumCover, { loading: '设置中...', failed: '设置失败' })
    if (isSet) {
      albums.change(albumId, { coverPhotoId: id, coverUrl: photoUrl })
      showToast({ title: '设置成功', icon: 'success' })
    }
    // Loads the albums again, even after an error: another phone may have changed them, or the backend may have saved
    // the cover although no confirmation has arrived.
    void albums.refresh()
  }

  return {
    isMarking,
    markedPhotos,
    isMarked,
    togglePhotoMark,
    setMarkingMode,
    removePhoto,
    removeMarkedPhotos,
    isMoveSheetOpen,
    targetAlbums,
    openMoveSheet: () => void (isMoveSheetOpen.value = ensurePhotosMarked()),
    moveMarkedPhotos,
    setAlbumCover,
  }
}
export type PhotoActions = ReturnType<typeof usePhotoActions>
