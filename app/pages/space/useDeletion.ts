import type { Ref } from 'vue'
import { attempt } from '../../composables/attempt'
import type { Ask } from '../../composables/useConfirm'
import { deleteSpace as deleteRecord, isInvited, type SpaceRecord } from '../../data/space'
import { showToast } from '../../shell/feedback'
import { counted } from './counted'
import type { SpaceList } from './useSpaceList'

/** Takes a space away for good, after asking. */
export function useDeletion(
  { remove, refreshQuietly }: SpaceList,
  { shown, chosenTemplate }: { shown: Readonly<Ref<SpaceRecord[]>>; chosenTemplate: Ref<number | null> },
  ask: Ask,
) {
  function deleteSpace(space: SpaceRecord) {
    if (isInvited(space)) return showToast({ title: '该空间属邀请空间无法删除' })
    const content = `确定要删除空间"${space.name}"吗？`
    ask({ title: '确认删除', content, icon: 'ri:delete-bin-line', theme: 'error' }, async () => {
      const isLastShown = shown.value.length === 1
      const agreed = await attempt(() => counted('删除空间', space, deleteRecord(space.id)), { failed: '删除失败' })
      if (!agreed) return false
      showToast({ title: '删除成功' })
      remove(space.id)
      if (isLastShown) chosenTemplate.value = null
      void refreshQuietly()
      return true
    })
  }
  return { deleteSpace }
}
