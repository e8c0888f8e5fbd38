import { computed, ref, watch } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { deletePhoto, movePhotos, updateAlbum, type PetAlbum, type PetPhoto } from '../../data/pets/album'
import { hasSucceeded } from '../../services/reply'
import { showToast, useAskUser } from '../../shell/overlays'
import type { Albums } from './useAlbums'

const DELETION = { title: '删除照片', icon: 'ri:delete-bin-line', confirmText: '删除', theme: 'error' } as const

/** What can be done with one photo, or with several that the user has marked. */
export function usePhotoActions({ albums, photosIn, selectedId, drop }: Albums) {
  const askUser = useAskUser()

  const isSelecting = ref(false)
  /** In the order in which they were tapped. */
  const marked = ref<PetPhoto[]>([])
  const isMarked = ({ id }: PetPhoto) => marked.value.some((one) => one.id === id)
  const unmark = ({ id }: PetPhoto) => void (marked.value = marked.value.filter((one) => one.id !== id))
  const mark = (photo: PetPhoto) => (isMarked(photo) ? unmark(photo) : void marked.value.push(photo))
  function select(on: boolean) {
    isSelecting.value = on
    marked.value = []
  }
  watch(selectedId, () => select(false))

  function hasMarked(): boolean {
    if (!marked.value.length) showToast({ title: '请先选择照片' })
    return marked.value.length > 0
  }

  async function remove(photo: PetPhoto): Promise<boolean> {
    const content = '确定要删除这张照片吗？'
    const isGone = await askUser({ ...DELETION, content, operation: () => deletePhoto(photo.id), failed: '删除失败' })
    if (!isGone) return false
    drop(photo)
    showToast({ title: '删除成功', icon: 'success' })
    return true
  }

  /** One after the other: what is gone has left the screen when the next one fails. */
  async function deleteMarked() {
    for (const photo of [...marked.value]) {
      const reply = await deletePhoto(photo.id)
      if (!hasSucceeded(reply)) return reply
      drop(photo)
      unmark(photo)
    }
  }
  async function removeMarked() {
    if (!hasMarked()) return
    const content = `确定要删除选中的 ${marked.value.length} 张照片吗？`
    if (!(await askUser({ ...DELETION, content, operation: deleteMarked, failed: '删除失败' }))) return
    select(false)
    showToast({ title: '删除成功', icon: 'success' })
  }

  const isMoving = ref(false)
  const targets = computed(() => albums.items.value.filter(({ id, isAuto }) => !isAuto && id !== selectedId.value))
  async function moveTo(target: PetAlbum) {
    const photos = marked.value
    const ids = photos.map(({ id }) => id)
    if (!(await sendOrShowError(() => movePhotos(ids, target.id), { loading: '迁移中...', failed: '迁移失败' })))
      // Another phone may have deleted the album, which is then no longer on offer.
      return void albums.refresh()
    const newcomers = photos.filter(({ albumId }) => albumId !== target.id)
    newcomers.forEach(drop)
    isMoving.value = false
    select(false)
    const there = photosIn(target.id)
    const before = there.total.value
    // Another phone may have deleted some of them.
    const lost = (await there.refresh()) ? Math.max(0, before + newcomers.length - there.total.value) : 0
    showToast({ title: `已迁移 ${photos.length - lost} 张照片` })
  }

  async function setCover({ id, albumId, photoUrl }: PetPhoto) {
    const album = albums.items.value.find((one) => one.id === albumId)
    if (!album) return showToast({ title: '请先选择相册' })
    const change = () => updateAlbum(album, { coverPhotoId: id })
    const isSet = await sendOrShowError(change, { loading: '设置中...', failed: '设置失败' })
    if (isSet) {
      albums.change(albumId, { coverPhotoId: id, coverUrl: photoUrl })
      showToast({ title: '设置成功', icon: 'success' })
    }
    // Another phone may have changed or deleted the album. After a lost reply, the cover may have been saved.
    void albums.refresh()
  }

  return {
    isSelecting,
    marked,
    isMarked,
    mark,
    select,
    remove,
    removeMarked,
    isMoving,
    targets,
    openMove: () => void (isMoving.value = hasMarked()),
    moveTo,
    setCover,
  }
}
export type PhotoActions = ReturnType<typeof usePhotoActions>
