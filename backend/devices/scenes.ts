import { isDeepStrictEqual } from 'node:util'
import type { SceneAction as ActionRecord, SceneRecord } from '../../app/data/devices/scene'
import type { SceneRule } from '../../app/data/devices/scene-rule'
import { BINDING } from '../../app/data/general/codes'
import { SCENE, SCENE_ACTION } from '../../app/services/endpoints/devices'
import { PET_SPACE } from '../../app/services/endpoints/spaces'
import {
  type RouteModule,
  type Input,
  NOT_POSSIBLE,
  ok,
  paginate,
  refuse,
  GONE,
  TOO_LONG_MESSAGE,
} from '../core/routes'
import type { Store } from '../core/store'
import { DEVICES, createSpaceAccess, type Space } from '../spaces/space-access'
import { addNotice } from '../users/notices'
import { type Scene, SCENE_ACTIONS, type SceneAction, SCENES } from './scene-records'
import { getCondition, getSelectedDeviceId, isValidRule, getCommands } from './scene-rules'
import { startSceneRunner } from './scene-runner'
import { SYSTEM_SCENES } from './scene-samples'

/** New scenes get one colour after the other. */
const SCENE_COLOURS = ['#f97316', '#3b82f6', '#ef4444', '#8b5cf6', '#f59e0b', '#06b6d4', '#10b981', '#ec4899']

/** Maximum number of scenes for a user, and of tasks in all of them together. All tasks are checked every second. */
const MAX_COUNTS = { scenes: 100, tasks: 200 }
/** Number of characters. Rules that the app creates have about 2,000. */
const MAX_RULE_LENGTH = 20_000

/** Changes that make a task check its condition as if for the first time. */
const INITIAL_STATE: Partial<SceneAction> = { isMet: undefined, isNear: undefined, owed: undefined }

/** Disables the scenes of a deleted space. Their owners get a notice, so that they can feed the animals by hand. */
export function stopScenesInSpace(store: Store, { id }: Space) {
  const scenes = store.open(SCENES)
  for (const scene of scenes.where('spaceId', id).filter((scene) => scene.enabled && scene.actionIds.length)) {
    scenes.update(scene.id, { enabled: 0 })
    const tasks = scene.actionIds.flatMap((actionId) => store.open(SCENE_ACTIONS).get(actionId)?.actionName ?? [])
    const taskNames = tasks.slice(0, 3).join('、') + (tasks.length > 3 ? '等' : '')
    const advice = `空间已删除，${taskNames}请先手动进行，再到新空间重新添加`
    addNotice(store, scene.owner, `智能场景“${scene.name}”已停止`, advice)
  }
}

/** Routes for scenes and their tasks. `scene-runner.ts` runs them. */
export const scenes: RouteModule = (backend) => {
  const { api, store } = backend
  const table = store.open(SCENES)
  const actions = store.open(SCENE_ACTIONS)
  const devices = store.open(DEVICES)
  const access = createSpaceAccess(store)
  startSceneRunner(backend)

  function toSceneRecord({ owner, actionIds: _, ...scene }: Scene): SceneRecord & { creator: number } {
    return { ...scene, isSystem: false, creator: owner }
  }
  function toActionRecord({
    owner,
    sceneRule,
    isMet: _,
    isNear: __,
    doneFor: ___,
    owed: ____,
    ...action
  }: SceneAction): ActionRecord & { creator: number } {
    return { ...action, config: JSON.stringify(sceneRule), creator: owner }
  }

  function requireOwnScene(userId: number, id: string) {
    const scene = table.get(id)
    return scene?.owner === userId ? scene : refuse(GONE, '场景不存在或已被删除')
  }
  function requireOwnAction(userId: number, id: string) {
    const action = actions.get(id)
    return action?.owner === userId ? action : refuse(GONE, '任务不存在或已被删除')
  }

  /** Returns the tasks with these ids. One may be missing after the disk was damaged. */
  const getActions = (ids: number[]) => ids.flatMap((id) => actions.get(id) ?? [])

  /** Reads the changes of a scene from a request. Fields that are missing there don't change. */
  function readSceneChanges(userId: number, input: Input): Partial<Scene> {
    const changes: Partial<Scene> = { updateTime: Date.now() }
    for (const field of ['name', 'icon', 'remark'] as const) if (input.has(field)) changes[field] = input.text(field)
    if (changes.name === '') refuse(NOT_POSSIBLE, '场景名称不能为空')
    if (input.has('enabled')) changes.enabled = input.text('enabled') === '1' ? 1 : 0
    if (input.has('systemSceneId')) changes.systemSceneId = input.number('systemSceneId')
    if (input.has('spaceId')) changes.spaceId = access.requireOwnSpace(userId, input.text('spaceId')).id
    return changes
  }

  function readAction(userId: number, input: Input) {
    const actionName = input.text('actionName') || refuse(NOT_POSSIBLE, '任务名称不能为空')
    const sceneRule = input.fields.sceneRule as SceneRule
    if (!sceneRule?.trigger) refuse(NOT_POSSIBLE, '任务缺少触发条件')
    if (JSON.stringify(sceneRule).length > MAX_RULE_LENGTH) refuse(NOT_POSSIBLE, TOO_LONG_MESSAGE)
    // The rule would cause an error every second.
    if (!isValidRule(sceneRule)) refuse(NOT_POSSIBLE, '任务内容不正确，请重新添加')
    const involvedDevices = [sceneRule.trigger.device, ...getCommands(sceneRule)].filter((device) => !!device)
    for (const device of involvedDevices) access.requireOwnDevice(userId, getSelectedDeviceId(device))
    return { actionName, description: input.text('description'), sceneRule, updateTime: Date.now() }
  }

  /**
   * Makes the tasks of a scene check their conditions as if for the first time. Call this before the scene is enabled.
   * The tasks of an enabled scene don't change, because they would repeat what they have already done.
   */
  function resetTasksIfDisabled({ enabled, actionIds }: Scene) {
    if (!enabled) for (const { id } of getActions(actionIds)) actions.update(id, INITIAL_STATE)
  }

  api.get(SCENE.LIST, ({ user, input }) => {
    const ownScenes = table.where('owner', user.id).filter((scene) => input.matchesFilter('spaceId', scene.spaceId))
    const space = input.has('spaceId') && access.requireSpace(user.id, input.text('spaceId'))
    if (!space || space.owner !== user.id) return ok(ownScenes.map(toSceneRecord))
    const boundDevices = access
      .getVisibleBindings(user.id, space)
      .filter((binding) => binding.objectType === BINDING.DEVICE)
    const products = boundDevices.map((binding) => devices.get(binding.objectId)!.productId)
    const systemScenes = SYSTEM_SCENES.filter((systemScene) => products.includes(systemScene.productId))
    return ok([...ownScenes.map(toSceneRecord), ...systemScenes.map(({ productId: _, tasks: __, ...scene }) => scene)])
  })

  api.get(SCENE.GET, ({ user, input }) => ok(toSceneRecord(requireOwnScene(user.id, input.text('id')))))

  api.post(SCENE.CREATE, ({ user, input }) => {
    const { name, ...changes } = readSceneChanges(user.id, input)
    if (!name) refuse(NOT_POSSIBLE, '场景名称不能为空')
    if (table.where('owner', user.id).length >= MAX_COUNTS.scenes)
      refuse(NOT_POSSIBLE, `最多添加${MAX_COUNTS.scenes}个场景`)
    const systemScene = SYSTEM_SCENES.find((candidate) => candidate.id === changes.systemSceneId)
    const now = Date.now()
    const scene = table.add({
      owner: user.id,
      spaceId: null,
      systemSceneId: null,
      enabled: 0,
      color: systemScene?.color ?? SCENE_COLOURS[table.getAllRecords().length % SCENE_COLOURS.length],
      actionIds: [],
      createTime: now,
      updateTime: now,
      ...changes,
      name,
    })
    return ok(scene.id)
  })

  api.put(SCENE.UPDATE, ({ user, input }) => {
    const scene = requireOwnScene(user.id, input.text('id'))
    const changes = readSceneChanges(user.id, input)
    if (changes.enabled) resetTasksIfDisabled(scene)
    table.update(scene.id, changes)
    return ok(true)
  })

  api.delete(SCENE.DELETE, ({ user, input }) => ok(table.remove(requireOwnScene(user.id, input.text('id')).id)))

  api.post(SCENE.ENABLE, ({ user, input }) => {
    const scene = requireOwnScene(user.id, input.text('sceneId'))
    const enabled = input.text('enable') === 'true' ? 1 : 0
    if (enabled) resetTasksIfDisabled(scene)
    table.update(scene.id, { enabled })
    return ok(true)
  })

  api.get(SCENE.GET_ACTIONS, ({ user, input }) => {
    const { actionIds } = requireOwnScene(user.id, input.text('sceneId'))
    return ok(getActions(actionIds).map(toActionRecord))
  })

  api.post(SCENE.BIND_ACTION, ({ user, input }) => {
    const { id, actionIds } = requireOwnScene(user.id, input.text('sceneId'))
    const action = requireOwnAction(user.id, input.text('actionId'))
    const otherActionIds = actionIds.filter((actionId) => actionId !== action.id)
    const actionIdsInOtherScenes = table
      .where('owner', user.id)
      .flatMap((scene) => (scene.id === id ? [] : scene.actionIds))
    if (otherActionIds.length + actionIdsInOtherScenes.length >= MAX_COUNTS.tasks)
      refuse(NOT_POSSIBLE, `所有场景最多共有${MAX_COUNTS.tasks}个任务`)
    table.update(id, { actionIds: [...otherActionIds, action.id], updateTime: Date.now() })
    return ok(true)
  })

  api.post(SCENE.REMOVE_ACTION, ({ user, input }) => {
    const { id, actionIds } = requireOwnScene(user.id, input.text('sceneId'))
    const action = requireOwnAction(user.id, input.text('actionId'))
    const otherActionIds = actionIds.filter((actionId) => actionId !== action.id)
    if (actionIds.length && !otherActionIds.length) refuse(NOT_POSSIBLE, '至少保留一个任务')
    table.update(id, { actionIds: otherActionIds, updateTime: Date.now() })
    return ok(true)
  })

  api.get(PET_SPACE.GET_SCENE_TEMPLATE_TASK, ({ input }) =>
    ok(SYSTEM_SCENES.find((scene) => input.matchesFilter('sceneTemplateId', scene.id))?.tasks ?? []),
  )

  // ---- Tasks without their scene ---------------------------------------------------------------------------------

  api.get(SCENE_ACTION.PAGE, ({ user, input }) => {
    const ids = input.has('smartSceneId') ? requireOwnScene(user.id, input.text('smartSceneId')).actionIds : null
    const found = actions
      .where('owner', user.id)
      .filter(({ id, actionName }) => (!ids || ids.includes(id)) && actionName.includes(input.text('actionName')))
    const { list, total } = paginate(found, input)
    return ok({ list: list.map(toActionRecord), total })
  })

  api.get(SCENE_ACTION.GET, ({ user, input }) => {
    const action = requireOwnAction(user.id, input.text('id'))
    return ok({ ...toActionRecord(action), sceneRule: action.sceneRule })
  })

  api.post(SCENE_ACTION.CREATE, ({ user, input }) =>
    ok(actions.add({ ...readAction(user.id, input), owner: user.id, createTime: Date.now() }).id),
  )

  api.put(SCENE_ACTION.UPDATE, ({ user, input }) => {
    const { id, sceneRule } = requireOwnAction(user.id, input.text('id'))
    const task = readAction(user.id, input)
    // Resets the state only if the condition has changed. Otherwise the task would repeat what it has already done.
    const isSameCondition = isDeepStrictEqual(getCondition(task.sceneRule), getCondition(sceneRule))
    actions.update(id, isSameCondition ? task : { ...task, ...INITIAL_STATE })
    return ok(true)
  })

  api.delete(SCENE_ACTION.DELETE, ({ user, input }) => {
    const { id } = requireOwnAction(user.id, input.text('id'))
    for (const scene of table.where('owner', user.id).filter((scene) => scene.actionIds.includes(id))) {
      table.update(scene.id, { actionIds: scene.actionIds.filter((actionId) => actionId !== id) })
    }
    return ok(actions.remove(id))
  })
}
