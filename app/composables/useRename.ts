import { ref, shallowRef } from 'vue'
import type { ApiResponse } from '../services/reply'
import { showToast } from '../shell/overlays'
import { sendOrShowError } from './send-or-show-error'

interface NamedItem {
  id: string | number
  name: string
}

/** Lets the user rename the items of a list, one at a time. The component `RenameRow` shows the text field. */
export function useRename<Item extends NamedItem>({
  label,
  saveName,
  onRenamed,
}: {
  /** What the name is called in error messages, such as "空间名称". */
  label: string
  saveName: (item: Item, name: string) => Promise<ApiResponse>
  /** Called after the backend has saved the new name. */
  onRenamed: (item: Item, name: string) => void
}) {
  const renamedId = shallowRef<Item['id'] | null>(null)
  const newName = ref('')

  function startRename({ id, name }: Item) {
    renamedId.value = id
    newName.value = name
  }
  const endRename = () => void (renamedId.value = null)

  /** Saves the name that the user has entered for an item, unless it is empty or unchanged. */
  async function saveNewName(item: Item) {
    const name = newName.value.trim()
    if (!name) return showToast({ title: `${label}不能为空` })
    if (name !== item.name) {
      const isSaved = await sendOrShowError(() => saveName(item, name), { loading: '保存中...', failed: '修改失败' })
      if (!isSaved) return
      onRenamed(item, name)
      showToast({ title: '修改成功', icon: 'success' })
    }
    endRename()
  }

  return { renamedId, newName, startRename, endRename, confirmEditSpaceName: saveNewName }
}
