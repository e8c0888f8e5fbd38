import { computed, ref } from 'vue'
import { usePagedList } from '../../../composables/usePagedList'
import type { DeviceRecord } from '../../../data/devices/device'
import { countTasks, deleteScene, enableScene, listScenes, type SceneRecord } from '../../../data/devices/scene'
import { succeeded, type ApiResponse } from '../../../services/reply'
import { storedCopy } from '../../../services/stored-copy'
import { showToast, useAsk } from '../../../shell/overlays'
import { fail, tell } from './feedback'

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

  /** True when the scene is as the user wants it. */
  async function toggleScene({ id }: SceneTile, isOn: boolean): Promise<boolean> {
    const reply = await enableScene(id, isOn).catch((failure: unknown) => failure as ApiResponse)
    if (!succeeded(reply)) {
      fail(reply)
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
    tell('删除成功')
  }

  return {
    host,
    sceneList: list.items,
    /** Nobody knows yet how many there are. */
    isComing: computed(() => !list.isKnown.value && !list.trouble.value),
    isEditingScene,
    loadSmartScenes: async () => void (await list.refresh()),
    toggleScene,
    deleteSmartScene,
  }
}
export type SmartScenes = ReturnType<typeof useSmartScenes>
