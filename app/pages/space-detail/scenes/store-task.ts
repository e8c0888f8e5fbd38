import { getErrorOrOfflineMessage } from '../../../composables/send-or-show-error'
import { bindSceneAction, createSceneAction, updateSceneAction, type SceneRecord } from '../../../data/devices/scene'
import { convertConfigToTask, convertTaskToSceneRule } from '../../../data/devices/scene-rule'
import type { SceneTaskRecord } from '../../../data/devices/scene-task'
import { findCachedThingModel } from '../../../data/devices/thing-model'
import { hasSucceeded, type ApiResponse } from '../../../services/reply'

/** The data of a reply that agrees. Anything else fails with the reason, or with `failed` when there is none. */
export async function requireReplyData<Data>(
  request: Promise<ApiResponse<Data>>,
  fallbackMessage: string,
): Promise<Data> {
  const reply = await request.catch((failure: unknown) => failure as ApiResponse<Data>)
  if (hasSucceeded(reply)) return reply.data as Data
  throw new Error(getErrorOrOfflineMessage(reply, fallbackMessage), { cause: reply })
}

interface TaskScene {
  id: SceneRecord['id'] | null
  name: string
  tasks: readonly SceneTaskRecord[]
}

/** Stores a task in its scene. When that fails halfway, the task knows it, and the next try does the rest. */
export async function saveTask(task: SceneTaskRecord, scene: TaskScene): Promise<SceneTaskRecord> {
  const { name, description } = task
  const sceneRule = convertTaskToSceneRule(task, scene, findCachedThingModel)
  const action = { actionName: name, description: sceneRule.description ?? '', sceneRule }
  if (task.id === null) {
    const savedTaskIds = scene.tasks.flatMap(({ id }) => id ?? [])
    task.id = await requireReplyData(createSceneAction(action, savedTaskIds), '创建任务失败')
    task.isUnbound = true
  } else await requireReplyData(updateSceneAction({ ...action, id: task.id }), '更新任务失败')
  if (task.isUnbound) await requireReplyData(bindSceneAction(scene.id!, task.id), '绑定失败')
  return convertConfigToTask(sceneRule, { id: task.id, name, description }, findCachedThingModel)
}
