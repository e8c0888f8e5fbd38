import { computed, ref } from 'vue'
import { attempt } from '../../../composables/attempt'
import { usePagedList } from '../../../composables/usePagedList'
import { askUnbidden, useUpkeep } from '../../../composables/useUpkeep'
import type { DeviceRecord } from '../../../data/devices/device'
import { countTasks, deleteScene, enableScene, listScenes, type SceneRecord } from '../../../data/devices/scene'
import { storedCopy } from '../../../services/stored-copy'
import { showToast, useAsk } from '../../../shell/overlays'

/** What scenes need of the page of their space. */
export interface SceneHost {
  spaceId: () => string
  /** The template of the space. */
  templateId: () => number | string
  devices: () => readonly DeviceRecord[]
}

/** A scene as its tile shows it. */
export interface SceneTile extends SceneRecord {
  taskCount: number
}

/** The scenes of a space: what its devices do by themselves, and what to start from. */
export function useSmartScenes(host: SceneHost) {
  const ask = useAsk()
  const isEditingScene = ref(false)
  const askForScenes = async () => (host.spaceId() ? listScenes(host.spaceId()) : { code: 0, data: [] })
  const list = usePagedList<SceneRecord, SceneTile>(askForScenes, {
    pageSize: 100,
    choice: host.spaceId,
    copy: storedCopy(() => `scenes_${host.spaceId()}`),
    read: (scenes) => Promise.all(scenes.map(withTaskCount)),
  })
  useUpkeep(() => list)

  async function withTaskCount(scene: SceneRecord): Promise<SceneTile> {
    const before = list.items.value.find(({ id }) => id === scene.id)?.taskCount
    return { ...scene, taskCount: (await countTasks(scene)) ?? before ?? 0 }
  }

  /** True when the scene is as the user wants it. */
  async function toggleScene({ id }: SceneTile, isOn: boolean): Promise<boolean> {
    if (!(await attempt(() => enableScene(id, isOn), { failed: '操作失败' }))) {
      // Only the answer may have been lost.
      void askUnbidden(list.refresh)
      return false
    }
    list.change(id, { enabled: isOn ? 1 : 0 })
    showToast({ type: 'switch', switchState: isOn, duration: 1500 })
    return true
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
    showToast({ title: '删除成功', icon: 'success' })
  }

  return {
    host,
    sceneList: list.items,
    /** Nobody knows yet how many there are. */
    isComing: computed(() => !list.isKnown.value && !list.trouble.value),
    isEditingScene,
    refresh: list.refresh,
    toggleScene,
    deleteSmartScene,
  }
}
export type SmartScenes = ReturnType<typeof useSmartScenes>
