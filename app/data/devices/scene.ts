import { SCENE, SCENE_ACTION } from '../../services/endpoints/devices'
import { PET_SPACE } from '../../services/endpoints/spaces'
import { fillPath } from '../../services/fill-path'
import { treatGoneAsDeleted, type PageQuery, type PageResult } from '../../services/reply'
import { withoutErrorToasts, request } from '../../services/request'
import { log } from '../../shell/log'
import { createOnce } from '../general/create-once'
import type { SceneRule } from './scene-rule'

type Id = number | string

/** Something that the devices of a space do by themselves. */
export interface SceneRecord {
  id: Id
  name: string
  /** ri:… */
  icon?: string
  color?: string
  enabled: 0 | 1
  remark?: string
  /** One to start from, the same for everybody. */
  isSystem?: boolean
  /** The one that it was made from. */
  systemSceneId?: Id | null
  spaceId?: Id | null
  /** Of the scene or its list of tasks. */
  updateTime?: number
}

/** One task of a scene. */
export interface SceneAction {
  id: Id
  actionName?: string
  /** In place of `actionName` for a task of a system scene. */
  name?: string
  description?: string
  /** Its rule, as JSON text or as a record. */
  config?: string | SceneRule | null
}

/** What the user says of a scene. */
interface SceneChanges extends Pick<SceneRecord, 'name' | 'icon' | 'remark' | 'enabled' | 'systemSceneId'> {
  spaceId?: Id
}

interface ActionChanges {
  actionName: string
  description: string
  sceneRule: SceneRule
}

/** The scenes of a space, or of all; a plain list. */
export const listScenes = (spaceId = '', pageSize = 100) =>
  request<SceneRecord[]>({ url: SCENE.LIST, data: { pageNo: 1, pageSize, spaceId: spaceId || undefined } })

export const getScene = (id: Id) => request<SceneRecord>({ url: SCENE.GET, data: { id } })

/** Answers the new scene's id. */
export const createScene = (scene: SceneChanges) =>
  createOnce({
    kind: 'scene',
    record: scene,
    create: () => request<Id>({ url: SCENE.CREATE, method: 'POST', data: scene }),
    list: () => listScenes(String(scene.spaceId ?? '')),
    isSame: ({ isSystem, name }) => !isSystem && name === scene.name,
    isUnused: async (one) => (await countTasks(one)) === 0,
  })

export const updateScene = (scene: SceneChanges & { id: Id }) =>
  request({ url: SCENE.UPDATE, method: 'PUT', data: scene })

export const deleteScene = (id: Id) =>
  treatGoneAsDeleted(request({ url: fillPath(SCENE.DELETE, { id }), method: 'DELETE' }))

export const enableScene = (sceneId: Id, enable: boolean) =>
  request({ url: fillPath(SCENE.ENABLE, { sceneId, enable }), method: 'POST' })

// ---- Tasks -------------------------------------------------------------------------------------------------------

/** The tasks of a scene; a plain list. */
export const listTasks = ({ id, isSystem }: Pick<SceneRecord, 'id' | 'isSystem'>) =>
  isSystem
    ? request<SceneAction[]>({ url: PET_SPACE.GET_SCENE_TEMPLATE_TASK, data: { sceneTemplateId: id } })
    : request<SceneAction[]>({ url: SCENE.GET_ACTIONS, data: { sceneId: id } })

/** Undefined when it cannot be told. */
export async function countTasks(scene: SceneRecord): Promise<number | undefined> {
  try {
    return (await withoutErrorToasts(() => listTasks(scene))).data?.length
  } catch (failure) {
    log('warn', 'data/scene', '获取场景任务失败:', scene.id, failure)
    return undefined
  }
}

/** A task belongs to no scene until it is bound to one; `bound` are those that are. Answers its id. */
export const createSceneAction = (action: ActionChanges, bound: readonly Id[] = []) =>
  createOnce({
    kind: 'scene_task',
    record: action,
    create: () => request<Id>({ url: SCENE_ACTION.CREATE, method: 'POST', data: action }),
    list: () => findSceneActions({ pageNo: 1, pageSize: 100, actionName: action.actionName }),
    isSame: ({ id, config }) =>
      !bound.map(String).includes(String(id)) &&
      (typeof config === 'string' ? config : JSON.stringify(config)) === JSON.stringify(action.sceneRule),
  })

export const updateSceneAction = (action: ActionChanges & { id: Id }) =>
  request({ url: SCENE_ACTION.UPDATE, method: 'PUT', data: action })

export const bindSceneAction = (sceneId: Id, actionId: Id) =>
  request({ url: fillPath(SCENE.BIND_ACTION, { sceneId, actionId }), method: 'POST' })

export const removeSceneAction = (sceneId: Id, actionId: Id) =>
  request({ url: fillPath(SCENE.REMOVE_ACTION, { sceneId, actionId }), method: 'POST' })

/** All tasks, or those of a scene, bound or not. */
const findSceneActions = (query: PageQuery & { smartSceneId?: Id; actionName?: string }) =>
  request<PageResult<SceneAction>>({ url: SCENE_ACTION.PAGE, data: query })

export const deleteSceneAction = (id: Id) => request({ url: fillPath(SCENE_ACTION.DELETE, { id }), method: 'DELETE' })
