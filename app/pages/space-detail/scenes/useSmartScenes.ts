import { computed, ref } from 'vue'
import { sendAndGetError } from '../../../composables/send-or-show-error'
import { usePagedList } from '../../../composables/usePagedList'
import { withoutOfflineToasts, useAutoRefresh, useIntervalWhileShown } from '../../../composables/useAutoRefresh'
import type { DeviceRecord } from '../../../data/devices/device'
import { countTasks, deleteScene, enableScene, listScenes, type SceneRecord } from '../../../data/devices/scene'
import { createResponseCache } from '../../../services/response-cache'
import { showToast, useAskUser } from '../../../shell/overlays'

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

/** Another phone may switch a scene. */
const UNTIL_NEXT_LOOK = 5000

/** The scenes of a space: what its devices do by themselves, and what to start from. */
export function useSmartScenes(host: SceneHost) {
  const askUser = useAskUser()
  const isEditingScene = ref(false)
  const askForScenes = async () => (host.spaceId() ? listScenes(host.spaceId()) : { code: 0, data: [] })
  const list = usePagedList<SceneRecord, SceneTile>(askForScenes, {
    pageSize: 100,
    dependsOn: host.spaceId,
    cache: createResponseCache(() => `scenes_${host.spaceId()}`),
    toItems: (scenes) => Promise.all(scenes.map(withTaskCount)),
  })
  useAutoRefresh(() => list)
  useIntervalWhileShown(
    UNTIL_NEXT_LOOK,
    () => void (list.items.value.length && !list.isLoading.value && list.refresh()),
  )

  /** By scene and last change. */
  const counted = new Map<string, number>()
  async function withTaskCount(scene: SceneRecord): Promise<SceneTile> {
    const key = `${scene.id} ${scene.updateTime}`
    const before = list.items.value.find(({ id }) => id === scene.id)?.taskCount
    const taskCount = counted.get(key) ?? (await countTasks(scene))
    if (taskCount !== undefined) counted.set(key, taskCount)
    return { ...scene, taskCount: taskCount ?? before ?? 0 }
  }

  function showSwitched(id: SceneRecord['id'], isOn: boolean): void {
    list.change(id, { enabled: isOn ? 1 : 0 })
    showToast({ type: 'switch', switchState: isOn, duration: 1500 })
  }

  /** True when the scene is as the user wants it. */
  async function toggleScene({ id }: SceneTile, isOn: boolean): Promise<boolean> {
    const trouble = await sendAndGetError(() => enableScene(id, isOn), { failed: '操作失败' })
    if (trouble) {
      // Only the answer may have been lost.
      await withoutOfflineToasts(list.refresh)
      if (list.items.value.find((one) => one.id === id)?.enabled !== (isOn ? 1 : 0)) {
        showToast({ title: trouble })
        return false
      }
    }
    showSwitched(id, isOn)
    return true
  }

  /** A new scene does nothing until it is switched on. */
  async function offerToSwitchOn({ id, name }: Pick<SceneRecord, 'id' | 'name'>): Promise<void> {
    const isOn = await askUser({
      title: '场景已保存，还没有开启',
      content: `“${name}”开启后才会运行。`,
      confirmText: '开启',
      cancelText: '稍后',
      operation: () => enableScene(id, true),
      failed: '操作失败',
    })
    if (isOn) showSwitched(id, true)
  }

  async function deleteSmartScene({ id }: SceneTile): Promise<void> {
    const isDeleted = await askUser({
      title: '确认删除',
      content: '确定要删除这个智能场景吗？',
      confirmText: '删除',
      theme: 'error',
      operation: () => deleteScene(id),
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
    isComing: computed(() => !list.isKnown.value && !list.errorMessage.value),
    isEditingScene,
    refresh: list.refresh,
    toggleScene,
    offerToSwitchOn,
    deleteSmartScene,
  }
}
export type SmartScenes = ReturnType<typeof useSmartScenes>
