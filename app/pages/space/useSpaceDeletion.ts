import type { Ref } from 'vue'
import { deleteSpace as deleteRecord, isSharedByOtherUser, type SpaceRecord } from '../../data/spaces/space'
import { showToast, useAskUser } from '../../shell/overlays'
import { trackEventWithReplyStatus } from './track-reply-status'
import type { SpaceList } from './useSpaceList'

/**
 * Deletes a space after the user has confirmed. If the list is empty afterwards, its filter by template is removed, so
 * that other spaces are shown.
 */
export function useSpaceDeletion(
  { removeSpace }: SpaceList,
  {
    visibleSpaces,
    chosenTemplate,
  }: { visibleSpaces: Readonly<Ref<SpaceRecord[]>>; chosenTemplate: Ref<number | null> },
) {
  const askUser = useAskUser()

  async function deleteSpace(space: SpaceRecord) {
    if (isSharedByOtherUser(space)) return showToast({ title: '该空间属邀请空间无法删除' })
    const requestSpaceDeletion = () => trackEventWithReplyStatus('删除空间', space, deleteRecord(space.id))
    const isDeleted = await askUser({
      title: '确认删除',
      content: `确定要删除空间"${space.name}"吗？`,
      icon: 'ri:delete-bin-line',
      theme: 'error',
      onConfirm: requestSpaceDeletion,
      failed: '删除失败',
    })
    if (!isDeleted) return
    const isLastShown = visibleSpaces.value.length === 1
    showToast({ title: '删除成功' })
    removeSpace(space.id)
    if (isLastShown) chosenTemplate.value = null
  }
  return { deleteSpace }
}
