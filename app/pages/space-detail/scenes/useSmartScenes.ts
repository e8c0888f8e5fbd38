import { ref } from 'vue'
import { usePagedList } from '../../../composables/usePagedList'
import { countTasks, deleteScene, enableScene, listScenes, type SceneRecord } from '../../../data/scene'
import { succeeded, type ApiResponse } from '../../../services/reply'
import { storedCopy } from '../../../services/stored-copy'
import { createTurns } from '../../../services/turns'
import { showToast, useAsk } from '../../../shell/feedback'
import { fail, tell } from './feedback'
import type { SceneHost } from './host'

/** A scene as its tile shows it. */
export interface SceneTile extends SceneRecord {
  taskCount: number
}

/** The scenes of a space: what its devices do by themselves, and what to start from. */
export function useSmartScenes(host: SceneHost) {
  const ask = useAsk()
  const inTurn = createTurns<ApiResponse>()
  const isEditingScene = ref(false)
  const list = usePagedList<SceneRecord, SceneTile>(() => listScenes(host.spaceId()), {
    pageSize: 100,
    choice: host.spaceId,
    copy: storedCopy(() => `scenes_${host.spaceId()}`),
    read: (scenes) => Promise.all(scenes.map(withTaskCount)),
  })

  async function withTaskCount(scene: SceneRecord): Promise<SceneTile> {
    const before = list.items.value.find(({ id }) => id === scene.id)?.taskCount
    return { ...scene, taskCount: (await countTasks(scene)) ?? before ?? 0 }
  }

  /** The switch moves at once, and back when the backend refuses. */
  async function toggleScene({ id, isSystem, enabled }: SceneTile): Promise<void> {
    if (isSystem) {
      const title = '此为系统预设模板请编辑后保存为自己的场景'
      return showToast({ title, type: 'info', simple: true, duration: 3000 })
    }
    const isOn = enabled !== 1
    list.change(id, { enabled: isOn ? 1 : 0 })
    const reply = await inTurn(String(id), () => enableScene(id, isOn)).catch((failure: unknown) => failure as never)
    if (succeeded(reply)) return showToast({ type: 'switch', switchState: isOn, duration: 1500 })
    list.change(id, { enabled })
    fail(reply, '操作失败')
  }

  async function deleteSmartScene({ id }: SceneTile): Promise<void> {
    const isDeleted = await ask({
      title: '确认删除',
      content: '确定要删除这个智能场景吗？',
      confirmText: '删除',
      theme: 'error',
      deed: () => deleteScene(id),
      failed: '删除失败',
    })
    if (!isDeleted) return
    list.remove(id)
    tell('删除成功')
  }

  return {
    host,
    sceneList: list.items,
    isEditingScene,
    loadSmartScenes: async () => void (await list.refresh()),
    toggleScene,
    deleteSmartScene,
  }
}
export type SmartScenes = ReturnType<typeof useSmartScenes>
