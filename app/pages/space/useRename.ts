import { ref } from 'vue'
import { attempt } from '../../composables/attempt'
import { updateSpace, type SpaceRecord } from '../../data/space'
import { showToast } from '../../shell/feedback'
import type { SpaceList } from './useSpaceList'

/** Changes a space's name in its card, one card at a time. */
export function useRename({ change }: SpaceList) {
  const renamedId = ref<number | null>(null)
  const newName = ref('')

  function startRename({ id, name }: SpaceRecord) {
    renamedId.value = id
    newName.value = name
  }
  const endRename = () => void (renamedId.value = null)

  async function confirmEditSpaceName({ id, name: before }: SpaceRecord) {
    const name = newName.value.trim()
    if (!name) return showToast({ title: '空间名称不能为空' })
    if (name !== before) {
      const agreed = await attempt(() => updateSpace({ id, name }), {
        loading: '保存中...',
        failed: '修改失败',
        // The client has said why.
        refused: '',
      })
      if (!agreed) return
      change(id, { name })
      showToast({ title: '修改成功' })
    }
    endRename()
  }

  return { renamedId, newName, startRename, endRename, confirmEditSpaceName }
}
