import { computed, ref } from 'vue'
import { sendAndGetError } from '../../../composables/send-or-show-error'
import { usePagedList } from '../../../composables/usePagedList'
import { withoutOfflineToasts, useAutoRefresh, useIntervalWhileShown } from '../../../composables/useAutoRefresh'
import type { DeviceRecord } from '../../../data/devices/device'
import { countTasks, deleteScene, setSceneEnabled, listScenes, type SceneRecord } from '../../../data/devices/scene'
import { createResponseCache } from '../../../services/response-cache'
import { showToast, useAskUser } from '../../../shell/overlays'

/** Data of the space page that scenes need. */
export interface SceneHost {
  getSpaceId: () => string
  /** Returns the id of the template from which the space was created. */
  getTemplateId: () => number | string
  getDevices: () => readonly DeviceRecord[]
}

/** A scene with the additional data for its tile on the card. */
export interface SceneTile extends SceneRecord {
  taskCount: number
}

/** The scenes are loaded again at this interval, because another phone may change them. */
const REFRESH_INTERVAL_MS = 5000

/** Loads and changes the scenes of a space. The list also contains presets, from which users can create their own. */
export function useSmartScenes(host: SceneHost) {
  const askUser = useAskUser()
  const isEditingScene = ref(false)
  const requestScenes = async () => (host.getSpaceId() ? listScenes(host.getSpaceId()) : { code: 0, data: [] })
  const list = usePagedList<SceneRecord, SceneTile>(requestScenes, {
    pageSize: 100,
    getFilters: host.getSpaceId,
    cache: createResponseCache(() => `scenes_${host.getSpaceId()}`),
    toItems: addTaskCounts,
  })
  useAutoRefresh(() => list)
  useIntervalWhileShown(
    REFRESH_INTERVAL_MS,
    () => void (list.items.value.length && !list.isLoading.value && list.refresh()),
  )

  /** Number of tasks by scene id and time of the last change, so that unchanged scenes aren't counted again. */
  const taskCounts = new Map<string, number>()
  async function addTaskCount(scene: SceneRecord): Promise<SceneTile> {
    const key = `${scene.id} ${scene.updateTime}`
    const previousCount = list.items.value.find(({ id }) => id === scene.id)?.taskCount
    const taskCount = taskCounts.get(key) ?? (await countTasks(scene))
    if (taskCount !== undefined) taskCounts.set(key, taskCount)
    return { ...scene, taskCount: taskCount ?? previousCount ?? 0 }
  }
  function addTaskCounts(scenes: SceneRecord[]): Promise<SceneTile[]> {
    return Promise.all(scenes.map(addTaskCount))
  }

  function showSceneAsSwitched(id: SceneRecord['id'], isOn: boolean): void {
    list.change(id, { enabled: isOn ? 1 : 0 })
    showToast({ type: 'switch', switchState: isOn, duration: 1500 })
  }

  /** Switches a scene on or off. Resolves to true if the scene has the wanted state. */
  async function toggleScene({ id }: SceneTile, isOn: boolean): Promise<boolean> {
    const errorMessage = await sendAndGetError(() => setSceneEnabled(id, isOn), { failed: '操作失败' })
    if (errorMessage) {
      // If only the reply was lost, the scene has been switched. Load the scenes to find out.
      await withoutOfflineToasts(list.refresh)
      if (list.items.value.find((scene) => scene.id === id)?.enabled !== (isOn ? 1 : 0)) {
        showToast({ title: errorMessage })
        return false
      }
    }
    showSceneAsSwitched(id, isOn)
    return true
  }

  /** Asks whether to switch on a new scene, because its tasks don't run before that. */
  async function askToSwitchOn({ id, name }: Pick<SceneRecord, 'id' | 'name'>): Promise<void> {
    const isOn = await askUser({
      title: '场景已保存，还没有开启',
      content: `“${name}”开启后才会运行。`,
      confirmText: '开启',
      cancelText: '稍后',
      onConfirm: () => setSceneEnabled(id, true),
      failed: '操作失败',
    })
    if (isOn) showSceneAsSwitched(id, true)
  }

  async function deleteSmartScene({ id }: SceneTile): Promise<void> {
    const isDeleted = await askUser({
      title: '确认删除',
      content: '确定要删除这个智能场景吗？',
      confirmText: '删除',
      theme: 'error',
      onConfirm: () => deleteScene(id),
      failed: '删除失败',
    })
    if (!isDeleted) return
    list.remove(id)
    showToast({ title: '删除成功', icon: 'success' })
  }

  return {
    host,
    sceneList: list.items,
    /** True until the scenes have been loaded for the first time or an error has occurred. */
    isLoading: computed(() => !list.isKnown.value && !list.errorMessage.value),
    isEditingScene,
    refresh: list.refresh,
    toggleScene,
    askToSwitchOn,
    deleteSmartScene,
  }
}
export type SmartScenes = ReturnType<typeof useSmartScenes>
