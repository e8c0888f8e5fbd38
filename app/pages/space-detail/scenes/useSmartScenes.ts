import { computed, ref } from 'vue'
import { sendAndGetError } from '../../../composables/send-or-show-error'
import { usePagedList } from '../../../composables/usePagedList'
import { withoutOfflineToasts, useAutoRefresh, useIntervalWhileShown } from '../../../composables/useAutoRefresh'
import type { DeviceRecord } from '../../../data/devices/device'
import { countTasks, deleteScene, setSceneEnabled, listScenes, type SceneRecord } from '../../../data/devices/scene'
import { createResponseCache } from '../../../services/response-cache'
import { showToast, useAskUser } from '../../../shell/overlays'

/** The space to which the scenes belong. */
export interface SceneSpace {
  getSpaceId: () => string
  /** Returns the id of the template from which the space was created. */
  getSpaceTemplateId: () => number | string
  getSpaceDevices: () => readonly DeviceRecord[]
}

/** A scene with the additional data for its tile on the card. */
export interface SceneTile extends SceneRecord {
  taskCount: number
}

/** The scenes are loaded again at this interval, because another phone may change them. */
const REFRESH_INTERVAL_MS = 5000

/** Loads and changes the scenes of a space. The list also contains presets, from which users can create their own. */
export function useSmartScenes(space: SceneSpace) {
  const askUser = useAskUser()
  const isEditingScene = ref(false)
  const requestScenes = async () => (space.getSpaceId() ? listScenes(space.getSpaceId()) : { code: 0, data: [] })
  const list = usePagedList<SceneRecord, SceneTile>(requestScenes, {
    pageSize: 100,
    getFilters: space.getSpaceId,
    cache: createResponseCache(() => `scenes_${space.getSpaceId()}`),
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

  function updateSwitchAndShowToast(id: SceneRecord['id'], isOn: boolean): void {
    list.change(id, { enabled: isOn ? 1 : 0 })
    showToast({ type: 'switch', switchState: isOn, duration: 1500 })
  }

  /** Switches a scene on or off. Resolves to true if the scene has the wanted state. */
  async function toggleScene({ id }: SceneTile, shouldBeOn: boolean): Promise<boolean> {
    const errorMessage = await sendAndGetError(() => setSceneEnabled(id, shouldBeOn), { failed: '操作失败' })
    if (errorMessage) {
      // If only the reply was lost, the scene has been switched. Load the scenes to find out.
      await withoutOfflineToasts(list.refresh)
      if (list.items.value.find((scene) => scene.id === id)?.enabled !== (shouldBeOn ? 1 : 0)) {
        showToast({ title: errorMessage })
        return false
      }
    }
    updateSwitchAndShowToast(id, shouldBeOn)
    return true
  }

  /** Asks whether to switch on a new scene, because its tasks don't run before that. */
  async function askToSwitchSceneOn({ id, name }: Pick<SceneRecord, 'id' | 'name'>): Promise<void> {
    const switchSceneOn = () => setSceneEnabled(id, true)
    const isOn = await askUser({
      title: '场景已保存，还没有开启',
      content: `“${name}”开启后才会运行。`,
      confirmText: '开启',
      cancelText: '稍后',
      onConfirm: switchSceneOn,
      failed: '操作失败',
    })
    if (isOn) updateSwitchAndShowToast(id, true)
  }

  async function deleteSmartScene({ id }: SceneTile): Promise<void> {
    const requestSceneDeletion = () => deleteScene(id)
    const isDeleted = await askUser({
      title: '确认删除',
      content: '确定要删除这个智能场景吗？',
      confirmText: '删除',
      theme: 'error',
      onConfirm: requestSceneDeletion,
      failed: '删除失败',
    })
    if (!isDeleted) return
    list.remove(id)
    showToast({ title: '删除成功', icon: 'success' })
  }

  return {
    space,
    sceneList: list.items,
    /** True until the scenes have been loaded for the first time or an error has occurred. */
    isLoading: computed(() => !list.isKnown.value && !list.errorMessage.value),
    isEditingScene,
    refresh: list.refresh,
    toggleScene,
    askToSwitchSceneOn,
    deleteSmartScene,
  }
}
export type SmartScenes = ReturnType<typeof useSmartScenes>
