import { listTasks, type SceneRecord } from '../../../data/devices/scene'
import { convertConfigToTask } from '../../../data/devices/scene-rule'
import type { SceneTaskRecord } from '../../../data/devices/scene-task'
import { findCachedThingModel, loadThingModel } from '../../../data/devices/thing-model'
import { hasSucceeded, type ApiResponse } from '../../../services/reply'

/** Loads the tasks of a scene, and the thing models of their devices, which are needed to describe the tasks. */
export async function loadTasks(scene: Pick<SceneRecord, 'id' | 'isSystem'>): Promise<ApiResponse<SceneTaskRecord[]>> {
  const reply = await listTasks(scene)
  if (!hasSucceeded(reply)) return { ...reply, data: undefined }

  const convertReplyToTasks = () =>
    (reply.data ?? []).map(({ id, actionName, name, description, config }) => {
      // A task of a preset has no id here, because the user's changes are saved as a new task.
      const heading = { id: scene.isSystem ? null : id, name: actionName || name || '未命名任务', description }
      return convertConfigToTask(config, heading, findCachedThingModel)
    })
  const productIds = new Set(
    convertReplyToTasks().flatMap(({ condition, action }) => [condition.productId, action.productId]),
  )
  await Promise.allSettled([...productIds].filter(Boolean).map(loadThingModel))
  return { ...reply, data: convertReplyToTasks() }
}
