import { reactive } from 'vue'
import { sendAndGetError } from '../../composables/send-or-show-error'
import { createAlbum, deleteAlbum, updateAlbum, type PetAlbum } from '../../data/pets/album'
import { oneAtATime } from '../../services/one-at-a-time'
import { showToast, useAskUser } from '../../shell/overlays'
import type { Albums } from './useAlbums'

const CREATION = { title: '创建相册', subtitle: '为你的宠物记录美好瞬间', confirmText: '创建', initialValue: '' }

/** Makes, renames and deletes albums. */
export function useAlbumActions(petId: string, { albums }: Albums) {
  const askUser = useAskUser()
  const { run: save, isRunning: loading } = oneAtATime(async (title: string): Promise<void> => {
    const album = renamed
    const trouble = await (album
      ? sendAndGetError(() => updateAlbum(album, { title }), { failed: '更新失败' })
      : sendAndGetError(() => createAlbum(petId, title), { failed: '创建失败' }))
    if (trouble === null && album) albums.change(album.id, { title })
    // Another phone may have changed or deleted the album. After a lost reply, the change may have been saved.
    const refreshed = albums.refresh()
    if (trouble === null && !album) await refreshed
    // The name stays where it was typed until it is kept.
    if (trouble !== null) return showToast({ title: trouble })
    dialog.visible = false
    showToast({ title: album ? '更新成功' : '创建成功', icon: 'success' })
  })
  /** For `EditModal`. */
  const dialog = reactive({ ...CREATION, visible: false, loading })
  let renamed: PetAlbum | undefined

  function create() {
    renamed = undefined
    Object.assign(dialog, CREATION, { visible: true })
  }
  function rename(album: PetAlbum) {
    renamed = album
    const { title: initialValue } = album
    Object.assign(dialog, {
      title: '编辑相册',
      subtitle: '修改相册名称',
      confirmText: '保存',
      initialValue,
      visible: true,
    })
  }

  async function remove({ id }: PetAlbum) {
    const isGone = await askUser({
      title: '删除相册',
      content: '确定要删除这个相册吗？相册内的照片也会被删除。',
      icon: 'ri:folder-reduce-line',
      confirmText: '删除',
      theme: 'error',
      operation: () => deleteAlbum(id),
      failed: '删除失败',
    })
    if (!isGone) return
    albums.remove(id)
    showToast({ title: '删除成功', icon: 'success' })
  }

  return { dialog, create, rename, save, remove }
}
