import { getErrorOrOfflineMessage } from '../../../composables/send-or-show-error'
import { bindActionToScene, createSceneAction, updateSceneAction, type SceneRecord } from '../../../data/devices/scene'
import { convertConfigToTask, convertTaskToSceneRule } from '../../../data/devices/scene-rule'
import type { SceneTaskRecord } from '../../../data/devices/scene-task'
import { findCachedThingModel } from '../../../data/devices/thing-model'
import { hasSucceeded, type ApiResponse } from '../../../services/reply'

/**
 * Resolves to the data of a reply. If the request fails, rejects with the backend's message for the user, or with
 * `fallbackMessage` if there is none. The cause of the error is the reply.
 */
export async function getReplyDataOrThrow<Data>(
  request: Promise<ApiResponse<Data>>,
  fallbackMessage: string,
): Promise<Data> {
  const reply = await request.catch((failure: unknown) => failure as ApiResponse<Data>)
  if (hasSucceeded(reply)) return reply.data as Data
  throw new Error(getErrorOrOfflineMessage(reply, fallbackMessage), { cause: reply })
}

/** The scene to which a task belongs. */
interface TaskScene {
  id: SceneRecord['id'] | null
  name: string
  tasks: readonly SceneTaskRecord[]
}

/**
 * Saves a task and adds it to its scene. These are two requests. If only the first one succeeds, `isUnbound` stays
 * true, so that the next attempt sends only what is missing.
 */
export async function saveTask(task: SceneTaskRecord, scene: TaskScene): Promise<SceneTaskRecord> {
  const { name, description } = task
  const sceneRule = convertTaskToSceneRule(task, scene, findCachedThingModel)
  const action = { actionName: name, description: sceneRule.description ?? '', sceneRule }
  if (task.id === null) {
    const savedTaskIds = scene.tasks.flatMap(({ id }) => id ?? [])
    task.id = await getReplyDataOrThrow(createSceneAction(action, savedTaskIds), '创建任务失败')
    task.isUnbound = true
  } else await getReplyDataOrThrow(updateSceneAction({ ...action, id: task.id }), '更新任务失败')
  if (task.isUnbound) await getReplyDataOrThrow(bindActionToScene(scene.id!, task.id), '绑定失败')
  return convertConfigToTask(sceneRule, { id: task.id, name, description }, findCachedThingModel)
}
