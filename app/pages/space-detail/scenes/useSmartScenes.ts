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
  getSpaceId: () => string
  /** The template of the space. */
  getTemplateId: () => number | string
  getDevices: () => readonly DeviceRecord[]
}

/** A scene as its tile shows it. */
export interface SceneTile extends SceneRecord {
  taskCount: number
}

/** Another phone may switch a scene. */
const REFRESH_INTERVAL_MS = 5000

/** The scenes of a space: what its devices do by themselves, and what to start from. */
export function useSmartScenes(host: SceneHost) {
  const askUser = useAskUser()
  const isEditingScene = ref(false)
  const requestScenes = async () => (host.getSpaceId() ? listScenes(host.getSpaceId()) : { code: 0, data: [] })
  const list = usePagedList<SceneRecord, SceneTile>(requestScenes, {
    pageSize: 100,
    dependsOn: host.getSpaceId,
    cache: createResponseCache(() => `scenes_${host.getSpaceId()}`),
    toItems: (scenes) => Promise.all(scenes.map(addTaskCount)),
  })
  useAutoRefresh(() => list)
  useIntervalWhileShown(
    REFRESH_INTERVAL_MS,
    () => void (list.items.value.length && !list.isLoading.value && list.refresh()),
  )

  /** By scene and last change. */
  const taskCounts = new Map<string, number>()
  async function addTaskCount(scene: SceneRecord): Promise<SceneTile> {
    const key = `${scene.id} ${scene.updateTime}`
    const previousCount = list.items.value.find(({ id }) => id === scene.id)?.taskCount
    const taskCount = taskCounts.get(key) ?? (await countTasks(scene))
    if (taskCount !== undefined) taskCounts.set(key, taskCount)
    return { ...scene, taskCount: taskCount ?? previousCount ?? 0 }
  }

  function showSwitchedState(id: SceneRecord['id'], isOn: boolean): void {
    list.change(id, { enabled: isOn ? 1 : 0 })
    showToast({ type: 'switch', switchState: isOn, duration: 1500 })
  }

  /** True when the scene is as the user wants it. */
  async function toggleScene({ id }: SceneTile, isOn: boolean): Promise<boolean> {
    const errorMessage = await sendAndGetError(() => enableScene(id, isOn), { failed: '操作失败' })
    if (errorMessage) {
      // Only the answer may have been lost.
      await withoutOfflineToasts(list.refresh)
      if (list.items.value.find((one) => one.id === id)?.enabled !== (isOn ? 1 : 0)) {
        showToast({ title: errorMessage })
        return false
      }
    }
    showSwitchedState(id, isOn)
    return true
  }

  /** A new scene does nothing until it is switched on. */
  async function askToSwitchOn({ id, name }: Pick<SceneRecord, 'id' | 'name'>): Promise<void> {
    const isOn = await askUser({
      title: '场景已保存，还没有开启',
      content: `“${name}”开启后才会运行。`,
      confirmText: '开启',
      cancelText: '稍后',
      operation: () => enableScene(id, true),
      failed: '操作失败',
    })
    if (isOn) showSwitchedState(id, true)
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
    isLoading: computed(() => !list.isKnown.value && !list.errorMessage.value),
    isEditingScene,
    refresh: list.refresh,
    toggleScene,
    askToSwitchOn,
    deleteSmartScene,
  }
}
export type SmartScenes = ReturnType<typeof useSmartScenes>
