import { shallowRef } from 'vue'
import { listScenes, type SceneRecord } from '../../data/scene'
import { succeeded } from '../../services/reply'
import { log } from '../../shell/log'

/** What the devices of a space do by themselves. */
export function useSmartScenes(spaceId: () => string) {
  const sceneList = shallowRef<readonly SceneRecord[]>([])

  /** Never fails: scenes that could not be read stay as they were. */
  async function loadSmartScenes(): Promise<void> {
    try {
      const reply = await listScenes(spaceId())
      if (succeeded(reply)) sceneList.value = Array.isArray(reply.data) ? reply.data : []
    } catch (failure) {
      log('warn', 'space-detail', '加载智能场景失败:', failure)
    }
  }

  return { sceneList, loadSmartScenes }
}
