import { SCENE, SCENE_ACTION } from '../../services/endpoints/devices'
import { PET_SPACE } from '../../services/endpoints/spaces'
import { fillPath } from '../../services/fill-path'
import { treatGoneAsDeleted, type PageQuery, type PageResult } from '../../services/reply'
import { withoutErrorToasts, request } from '../../services/request'
import { log } from '../../shell/log'
import { createRecordOnce } from '../general/create-once'
import type { SceneRule } from './scene-rule'

type Id = number | string

/** A set of automatic tasks for the devices of a space. */
export interface SceneRecord {
  id: Id
  name: string
  /** Name of the icon, such as "ri:sun-line". */
  icon?: string
  color?: string
  enabled: 0 | 1
  remark?: string
  /** True for a template. All users have the same templates. */
  isSystem?: boolean
  /** Id of the template that the scene was created from. */
  systemSceneId?: Id | null
  spaceId?: Id | null
  /** When the scene or its list of tasks was last changed. */
  updateTime?: number
}

/** A task of a scene, as the backend returns it. */
export interface SceneAction {
  id: Id
  actionName?: string
  /** Set instead of `actionName` in the tasks of templates. */
  name?: string
  description?: string
  /** The rule of the task, as JSON text or as an object. */
  config?: string | SceneRule | null
}

/** The fields of a scene that the app sends to the backend. */
interface SceneFields extends Pick<SceneRecord, 'name' | 'icon' | 'remark' | 'enabled' | 'systemSceneId'> {
  spaceId?: Id
}

/** The fields of a task that the app sends to the backend. */
interface SceneActionFields {
  actionName: string
  description: string
  sceneRule: SceneRule
}

/** Lists the scenes of a space, or of all spaces if `spaceId` is empty. */
export const listScenes = (spaceId = '', pageSize = 100) =>
  request<SceneRecord[]>({ url: SCENE.LIST, data: { pageNo: 1, pageSize, spaceId: spaceId || undefined } })

export const getScene = (id: Id) => request<SceneRecord>({ url: SCENE.GET, data: { id } })

/** Creates a scene and returns its id. */
export const createScene = (scene: SceneFields) =>
  createRecordOnce({
    kind: 'scene',
    record: scene,
    sendCreateRequest: () => request<Id>({ url: SCENE.CREATE, method: 'POST', data: scene }),
    loadExistingRecords: () => listScenes(String(scene.spaceId ?? '')),
    isDuplicate: ({ isSystem, name }) => !isSystem && name === scene.name,
    isRecordEmpty: async (existingScene) => (await countTasks(existingScene)) === 0,
  })

export const updateScene = (scene: SceneFields & { id: Id }) =>
  request({ url: SCENE.UPDATE, method: 'PUT', data: scene })

export const deleteScene = (id: Id) =>
  treatGoneAsDeleted(request({ url: fillPath(SCENE.DELETE, { id }), method: 'DELETE' }))

export const setSceneEnabled = (sceneId: Id, isEnabled: boolean) =>
  request({ url: fillPath(SCENE.ENABLE, { sceneId, enable: isEnabled }), method: 'POST' })

// ---- Tasks -------------------------------------------------------------------------------------------------------

/** Lists the tasks of a scene or a template. */
export const listTasks = ({ id, isSystem }: Pick<SceneRecord, 'id' | 'isSystem'>) =>
  isSystem
    ? request<SceneAction[]>({ url: PET_SPACE.GET_SCENE_TEMPLATE_TASK, data: { sceneTemplateId: id } })
    : request<SceneAction[]>({ url: SCENE.GET_ACTIONS, data: { sceneId: id } })

/** Returns the number of tasks of a scene, or undefined if they can't be loaded. */
export async function countTasks(scene: SceneRecord): Promise<number | undefined> {
  try {
    return (await withoutErrorToasts(() => listTasks(scene))).data?.length
  } catch (error) {
    log('warn', 'data/scene', '获取场景任务失败:', scene.id, error)
    return undefined
  }
}

/**
 * Creates a task and returns its id. The task belongs to no scene until `bindActionToScene()` is called.
 * `existingActionIds` are the ids of all tasks that the scene already has. None of them can be the new task, even if it
 * has the same data.
 */
export const createSceneAction = (action: SceneActionFields, existingActionIds: readonly Id[] = []) =>
  createRecordOnce({
    kind: 'scene_task',
    record: action,
    sendCreateRequest: () => request<Id>({ url: SCENE_ACTION.CREATE, method: 'POST', data: action }),
    loadExistingRecords: () => listSceneActions({ pageNo: 1, pageSize: 100, actionName: action.actionName }),
    isDuplicate: ({ id, config }) =>
      !existingActionIds.map(String).includes(String(id)) &&
      (typeof config === 'string' ? config : JSON.stringify(config)) === JSON.stringify(action.sceneRule),
  })

export const updateSceneAction = (action: SceneActionFields & { id: Id }) =>
  request({ url: SCENE_ACTION.UPDATE, method: 'PUT', data: action })

export const bindActionToScene = (sceneId: Id, actionId: Id) =>
  request({ url: fillPath(SCENE.BIND_ACTION, { sceneId, actionId }), method: 'POST' })

/** Removes a task from a scene without deleting the task. */
export const removeActionFromScene = (sceneId: Id, actionId: Id) =>
  request({ url: fillPath(SCENE.REMOVE_ACTION, { sceneId, actionId }), method: 'POST' })

/** Lists the tasks of one scene, or all tasks of the user, including those that belong to no scene. */
const listSceneActions = (query: PageQuery & { smartSceneId?: Id; actionName?: string }) =>
  request<PageResult<SceneAction>>({ url: SCENE_ACTION.PAGE, data: query })

export const deleteSceneAction = (id: Id) => request({ url: fillPath(SCENE_ACTION.DELETE, { id }), method: 'DELETE' })
