import { reactive } from 'vue'
import { sendAndGetError } from '../../composables/send-or-show-error'
import { createAlbum, deleteAlbum, updateAlbum, type PetAlbum } from '../../data/pets/album'
import { oneAtATime } from '../../services/one-at-a-time'
import { showToast, useAskUser } from '../../shell/overlays'
import type { AlbumStore } from './useAlbumStore'

const CREATE_DIALOG = { title: '创建相册', subtitle: '为你的宠物记录美好瞬间', confirmText: '创建', initialValue: '' }

/** Creates, renames and deletes the albums of a pet. */
export function useAlbumActions(petId: string, { albums }: AlbumStore) {
  const askUser = useAskUser()
  const { run: saveAlbum, isRunning: loading } = oneAtATime(async (title: string): Promise<void> => {
    const album = editedAlbum
    const errorMessage = await (album
      ? sendAndGetError(() => updateAlbum(album, { title }), { failed: '更新失败' })
      : sendAndGetError(() => createAlbum(petId, title), { failed: '创建失败' }))
    if (errorMessage === null && album) albums.change(album.id, { title })
    // Loads the albums again, even after an error: another phone may have changed them, or the backend may have saved
    // the title although no confirmation has arrived.
    const refreshed = albums.refresh()
    if (errorMessage === null && !album) await refreshed
    // After an error, the dialog stays open with the entered title, so that the user can try again.
    if (errorMessage !== null) return showToast({ title: errorMessage })
    dialog.visible = false
    showToast({ title: album ? '更新成功' : '创建成功', icon: 'success' })
  })
  /** The props of the `EditModal` for a new album or a new title. */
  const dialog = reactive({ ...CREATE_DIALOG, visible: false, loading })
  /** The album that is being renamed, or undefined for a new album. */
  let editedAlbum: PetAlbum | undefined

  function openCreateDialog() {
    editedAlbum = undefined
    Object.assign(dialog, CREATE_DIALOG, { visible: true })
  }
  function openRenameDialog(album: PetAlbum) {
    editedAlbum = album
    const { title: initialValue } = album
    Object.assign(dialog, {
      title: '编辑相册',
      subtitle: '修改相册名称',
      confirmText: '保存',
      initialValue,
      visible: true,
    })
  }

  async function removeAlbum({ id }: PetAlbum) {
    const requestAlbumDeletion = () => deleteAlbum(id)
    const isDeleted = await askUser({
      title: '删除相册',
      content: '确定要删除这个相册吗？相册内的照片也会被删除。',
      icon: 'ri:folder-reduce-line',
      confirmText: '删除',
      theme: 'error',
      onConfirm: requestAlbumDeletion,
      failed: '删除失败',
    })
    if (!isDeleted) return
    albums.remove(id)
    showToast({ title: '删除成功', icon: 'success' })
  }

  return { dialog, openCreateDialog, openRenameDialog, saveAlbum, removeAlbum }
}
