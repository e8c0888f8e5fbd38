import { ref, shallowRef } from 'vue'
import type { ApiResponse } from '../services/reply'
import { showToast } from '../shell/overlays'
import { attempt } from './attempt'

interface Renamed {
  id: string | number
  name: string
}

/** Changes names in their cards, one at a time. `RenameRow` is the field. */
export function useRename<Item extends Renamed>({
  label,
  save,
  renamed,
}: {
  /** What the name is called: "空间名称". */
  label: string
  save: (item: Item, name: string) => Promise<ApiResponse>
  /** The backend has agreed. */
  renamed: (item: Item, name: string) => void
}) {
  const renamedId = shallowRef<Item['id'] | null>(null)
  const newName = ref('')

  function startRename({ id, name }: Item) {
    renamedId.value = id
    newName.value = name
  }
  const endRename = () => void (renamedId.value = null)

  async function confirmEditSpaceName(item: Item) {
    const name = newName.value.trim()
    if (!name) return showToast({ title: `${label}不能为空` })
    if (name !== item.name) {
      const agreed = await attempt(() => save(item, name), { loading: '保存中...', failed: '修改失败' })
      if (!agreed) return
      renamed(item, name)
      showToast({ title: '修改成功', icon: 'success' })
    }
    endRename()
  }

  return { renamedId, newName, startRename, endRename, confirmEditSpaceName }
}
