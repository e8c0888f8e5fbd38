import { isDeepStrictEqual } from 'node:util'
import type { SceneAction as ActionRecord, SceneRecord } from '../../app/data/devices/scene'
import type { SceneRule } from '../../app/data/devices/scene-rule'
import { BINDING } from '../../app/data/general/codes'
import { SCENE, SCENE_ACTION } from '../../app/services/endpoints/devices'
import { PET_SPACE } from '../../app/services/endpoints/spaces'
import { type Area, type Input, NOT_POSSIBLE, ok, pageOf, refuse, GONE, TOO_LONG } from '../core/area'
import type { Store } from '../core/store'
import { DEVICES, createSpaceAccess, type Space } from '../spaces/space-access'
import { notify } from '../users/notices'
import { type Scene, SCENE_ACTIONS, type SceneAction, SCENES } from './scene-records'
import { conditionOf, deviceIdOf, isReadable, ordersOf } from './scene-rules'
import { runScenes } from './scene-runner'
import { SYSTEM_SCENES } from './scene-samples'

/** One for each new scene in turn. */
const COLOURS = ['#f97316', '#3b82f6', '#ef4444', '#8b5cf6', '#f59e0b', '#06b6d4', '#10b981', '#ec4899']

/** Of one user's scenes, and of the tasks in all of them: each is looked at every second. */
const MOST = { scenes: 100, tasks: 200 }
/** Those of the app take two thousand characters. */
const LONGEST_RULE = 20_000

/** A task that looks at its condition as if for the first time. */
const AFRESH: Partial<SceneAction> = { isMet: undefined, isNear: undefined, owed: undefined }

/** Its space has been deleted: what a scene did for the animals does not end without a word. */
export function endScenesIn(store: Store, { id }: Space) {
  const scenes = store.open(SCENES)
  for (const scene of scenes.where('spaceId', id).filter((one) => one.enabled && one.actionIds.length)) {
    scenes.update(scene.id, { enabled: 0 })
    const tasks = scene.actionIds.flatMap((one) => store.open(SCENE_ACTIONS).get(one)?.actionName ?? [])
    const ended = tasks.slice(0, 3).join('、') + (tasks.length > 3 ? '等' : '')
    const advice = `空间已删除，${ended}请先手动进行，再到新空间重新添加`
    notify(store, scene.owner, `智能场景“${scene.name}”已停止`, advice)
  }
}

/** Smart scenes: what they are made of. `scene-runner.ts` has them happen. */
export const scenes: Area = (backend) => {
  const { api, store } = backend
  const all = store.open(SCENES)
  const actions = store.open(SCENE_ACTIONS)
  const devices = store.open(DEVICES)
  const access = createSpaceAccess(store)
  runScenes(backend)

  function recordOf({ owner, actionIds: _, ...scene }: Scene): SceneRecord & { creator: number } {
    return { ...scene, isSystem: false, creator: owner }
  }
  function actionRecordOf({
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

  function ownScene(userId: number, id: string) {
    const scene = all.get(id)
    return scene?.owner === userId ? scene : refuse(GONE, '场景不存在或已被删除')
  }
  function ownAction(userId: number, id: string) {
    const action = actions.get(id)
    return action?.owner === userId ? action : refuse(GONE, '任务不存在或已被删除')
  }

  /** One may be missing after damage to the disk. */
  const tasksIn = (ids: number[]) => ids.flatMap((id) => actions.get(id) ?? [])

  /** What a call says of a scene; what it leaves out stays. */
  function changesIn(userId: number, input: Input): Partial<Scene> {
    const changes: Partial<Scene> = { updateTime: Date.now() }
    for (const field of ['name', 'icon', 'remark'] as const) if (input.has(field)) changes[field] = input.text(field)
    if (changes.name === '') refuse(NOT_POSSIBLE, '场景名称不能为空')
    if (input.has('enabled')) changes.enabled = input.text('enabled') === '1' ? 1 : 0
    if (input.has('systemSceneId')) changes.systemSceneId = input.number('systemSceneId')
    if (input.has('spaceId')) changes.spaceId = access.requireOwnSpace(userId, input.text('spaceId')).id
    return changes
  }

  function taskIn(userId: number, input: Input) {
    const actionName = input.text('actionName') || refuse(NOT_POSSIBLE, '任务名称不能为空')
    const sceneRule = input.all.sceneRule as SceneRule
    if (!sceneRule?.trigger) refuse(NOT_POSSIBLE, '任务缺少触发条件')
    if (JSON.stringify(sceneRule).length > LONGEST_RULE) refuse(NOT_POSSIBLE, TOO_LONG)
    // It would fail again each second.
    if (!isReadable(sceneRule)) refuse(NOT_POSSIBLE, '任务内容不正确，请重新添加')
    const involved = [sceneRule.trigger.device, ...ordersOf(sceneRule)].filter((device) => !!device)
    for (const device of involved) access.requireOwnDevice(userId, deviceIdOf(device))
    return { actionName, description: input.text('description'), sceneRule, updateTime: Date.now() }
  }

  /** A scene that is switched on looks at its conditions afresh; one that was on already does nothing again. */
  function lookAfresh({ enabled, actionIds }: Scene) {
    if (!enabled) for (const { id } of tasksIn(actionIds)) actions.update(id, AFRESH)
  }

  api.get(SCENE.LIST, ({ user, input }) => {
    const own = all.where('owner', user.id).filter((one) => input.takes('spaceId', one.spaceId))
    const space = input.has('spaceId') && access.requireSpace(user.id, input.text('spaceId'))
    if (!space || space.owner !== user.id) return ok(own.map(recordOf))
    const inside = access.getVisibleBindings(user.id, space).filter((one) => one.objectType === BINDING.DEVICE)
    const products = inside.map((one) => devices.get(one.objectId)!.productId)
    const toStartFrom = SYSTEM_SCENES.filter((one) => products.includes(one.productId))
    return ok([...own.map(recordOf), ...toStartFrom.map(({ productId: _, tasks: __, ...scene }) => scene)])
  })

  api.get(SCENE.GET, ({ user, input }) => ok(recordOf(ownScene(user.id, input.text('id')))))

  api.post(SCENE.CREATE, ({ user, input }) => {
    const { name, ...changes } = changesIn(user.id, input)
    if (!name) refuse(NOT_POSSIBLE, '场景名称不能为空')
    if (all.where('owner', user.id).length >= MOST.scenes) refuse(NOT_POSSIBLE, `最多添加${MOST.scenes}个场景`)
    const systemScene = SYSTEM_SCENES.find((one) => one.id === changes.systemSceneId)
    const now = Date.now()
    const scene = all.add({
      owner: user.id,
      spaceId: null,
      systemSceneId: null,
      enabled: 0,
      color: systemScene?.color ?? COLOURS[all.all().length % COLOURS.length],
      actionIds: [],
      createTime: now,
      updateTime: now,
      ...changes,
      name,
    })
    return ok(scene.id)
  })

  api.put(SCENE.UPDATE, ({ user, input }) => {
    const scene = ownScene(user.id, input.text('id'))
    const changes = changesIn(user.id, input)
    if (changes.enabled) lookAfresh(scene)
    all.update(scene.id, changes)
    return ok(true)
  })

  api.delete(SCENE.DELETE, ({ user, input }) => ok(all.remove(ownScene(user.id, input.text('id')).id)))

  api.post(SCENE.ENABLE, ({ user, input }) => {
    const scene = ownScene(user.id, input.text('sceneId'))
    const enabled = input.text('enable') === 'true' ? 1 : 0
    if (enabled) lookAfresh(scene)
    all.update(scene.id, { enabled })
    return ok(true)
  })

  api.get(SCENE.GET_ACTIONS, ({ user, input }) => {
    const { actionIds } = ownScene(user.id, input.text('sceneId'))
    return ok(tasksIn(actionIds).map(actionRecordOf))
  })

  api.post(SCENE.BIND_ACTION, ({ user, input }) => {
    const { id, actionIds } = ownScene(user.id, input.text('sceneId'))
    const action = ownAction(user.id, input.text('actionId'))
    const others = actionIds.filter((one) => one !== action.id)
    const inOthers = all.where('owner', user.id).flatMap((one) => (one.id === id ? [] : one.actionIds))
    if (others.length + inOthers.length >= MOST.tasks) refuse(NOT_POSSIBLE, `所有场景最多共有${MOST.tasks}个任务`)
    all.update(id, { actionIds: [...others, action.id], updateTime: Date.now() })
    return ok(true)
  })

  api.post(SCENE.REMOVE_ACTION, ({ user, input }) => {
    const { id, actionIds } = ownScene(user.id, input.text('sceneId'))
    const action = ownAction(user.id, input.text('actionId'))
    const others = actionIds.filter((one) => one !== action.id)
    if (actionIds.length && !others.length) refuse(NOT_POSSIBLE, '至少保留一个任务')
    all.update(id, { actionIds: others, updateTime: Date.now() })
    return ok(true)
  })

  api.get(PET_SPACE.GET_SCENE_TEMPLATE_TASK, ({ input }) =>
    ok(SYSTEM_SCENES.find((one) => input.takes('sceneTemplateId', one.id))?.tasks ?? []),
  )

  // ---- Tasks by themselves ---------------------------------------------------------------------------------------

  api.get(SCENE_ACTION.PAGE, ({ user, input }) => {
    const ids = input.has('smartSceneId') ? ownScene(user.id, input.text('smartSceneId')).actionIds : null
    const found = actions
      .where('owner', user.id)
      .filter(({ id, actionName }) => (!ids || ids.includes(id)) && actionName.includes(input.text('actionName')))
    const { list, total } = pageOf(found, input)
    return ok({ list: list.map(actionRecordOf), total })
  })

  api.get(SCENE_ACTION.GET, ({ user, input }) => {
    const action = ownAction(user.id, input.text('id'))
    return ok({ ...actionRecordOf(action), sceneRule: action.sceneRule })
  })

  api.post(SCENE_ACTION.CREATE, ({ user, input }) =>
    ok(actions.add({ ...taskIn(user.id, input), owner: user.id, createTime: Date.now() }).id),
  )

  api.put(SCENE_ACTION.UPDATE, ({ user, input }) => {
    const { id, sceneRule } = ownAction(user.id, input.text('id'))
    const task = taskIn(user.id, input)
    // Only another condition is looked at afresh: what was done for this one is not done again.
    const isSameCondition = isDeepStrictEqual(conditionOf(task.sceneRule), conditionOf(sceneRule))
    actions.update(id, isSameCondition ? task : { ...task, ...AFRESH })
    return ok(true)
  })

  api.delete(SCENE_ACTION.DELETE, ({ user, input }) => {
    const { id } = ownAction(user.id, input.text('id'))
    for (const scene of all.where('owner', user.id).filter((one) => one.actionIds.includes(id))) {
      all.update(scene.id, { actionIds: scene.actionIds.filter((one) => one !== id) })
    }
    return ok(actions.remove(id))
  })
}
