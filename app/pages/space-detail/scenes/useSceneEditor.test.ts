import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { SceneRecord } from '../../../data/devices/scene'
import { createEmptyTask, type SceneTaskRecord } from '../../../data/devices/scene-task'
import { overlays, openQuestions } from '../../../shell/overlays'
import { stubBackend, type RecordedRequest } from '../../../testing/backend'
import { useSceneEditor } from './useSceneEditor'

afterEach(() => vi.unstubAllGlobals())

const SCENE = '/app-api/iot/scene'
const createTask = (id: number, name: string) => ({
  id,
  name,
  config: {
    trigger: { type: 'timer', timer: { cron: '0 0 8 * * ?' } },
    branches: [{ then: [{ parallel: true, actions: [{ device: { selectorValues: [{ value: '1', name: '灯' }] } }] }] }],
  },
})

function openEditor(scene: SceneRecord | null, replies: Record<string, unknown>) {
  const requests = stubBackend({ 'POST /app-api/system/user-track/send': { code: 0 }, ...replies })
  const closeEditor = vi.fn()
  const askToSwitchSceneOn = vi.fn()
  const space = { getSpaceId: () => '4', getSpaceTemplateId: () => 12, getSpaceDevices: () => [] }
  const scenes = { space, refresh: async () => true, askToSwitchSceneOn }
  const editor = effectScope().run(() => useSceneEditor({ scene, scenes, closeEditor, openTaskEditor: () => {} }))!
  const getRequests = (path: string) => requests.filter((request) => request.path === SCENE + path)
  return { editor, closeEditor, askToSwitchSceneOn, getRequests, save: () => editor.submit(new Event('click')) }
}

test('keeps refused tasks in the editor, and creates only these at the next attempt', async () => {
  const refused = new Set(['二'])
  let id = 100
  const { editor, closeEditor, getRequests, save } = openEditor(
    { id: 9, name: '预设', enabled: 0, isSystem: true, remark: '说明' },
    {
      'GET /app-api/pet/space/get-scene-task': {
        code: 0,
        data: [createTask(1, '一'), createTask(2, '二'), createTask(3, '三')],
      },
      [`POST ${SCENE}/create`]: { code: 0, data: 50 },
      [`POST ${SCENE}/action/create`]: ({ body }: RecordedRequest) =>
        refused.has((body as { actionName: string }).actionName)
          ? { code: 1004003005, msg: '设备很忙' }
          : { code: 0, data: id++ },
      [`POST ${SCENE}/bindactions`]: { code: 0 },
      [`GET ${SCENE}/get`]: { code: 0, data: { id: 50, name: '预设', enabled: 0, remark: '说明', systemSceneId: 9 } },
      [`PUT ${SCENE}/update`]: { code: 0 },
    },
  )
  await vi.waitFor(() => expect(editor.values.tasks).toHaveLength(3))
  await save()
  expect(overlays.toast?.title).toBe('创建完成：成功 2 个，失败 1 个。设备很忙')
  expect(getRequests('/create')[0].body).toEqual({
    name: '预设',
    remark: '说明',
    icon: 'ri:magic-line',
    enabled: 0,
    systemSceneId: 9,
    spaceId: '4',
  })
  expect(closeEditor).not.toHaveBeenCalled()

  refused.clear()
  await save()
  expect(closeEditor).toHaveBeenCalledOnce()
  expect(getRequests('/create')).toHaveLength(1)
  expect(getRequests('/bindactions').map(({ query }) => query)).toEqual([
    { sceneId: '50', actionId: '100' },
    { sceneId: '50', actionId: '101' },
    { sceneId: '50', actionId: '102' },
  ])
})

test('restores unsaved tasks when the same scene is opened again', async () => {
  let id = 100
  const preset: SceneRecord = { id: 8, name: '预设', enabled: 0, isSystem: true }
  const replies = {
    'GET /app-api/pet/space/get-scene-task': { code: 0, data: [createTask(1, '一'), createTask(2, '二')] },
    [`POST ${SCENE}/create`]: { code: 0, data: 50 },
    [`POST ${SCENE}/action/create`]: () => ({ code: 0, data: id++ }),
    [`POST ${SCENE}/bindactions`]: ({ query }: RecordedRequest) => ({ code: query.actionId === '101' ? 500 : 0 }),
  }
  const before = openEditor(preset, replies)
  await vi.waitFor(() => expect(before.editor.values.tasks).toHaveLength(2))
  await before.save()

  const { editor, getRequests, save, askToSwitchSceneOn } = openEditor(preset, {
    ...replies,
    [`GET ${SCENE}/get`]: { code: 0, data: { id: 50, name: '预设', enabled: 0 } },
    [`PUT ${SCENE}/update`]: { code: 0 },
    [`PUT ${SCENE}/action/update`]: { code: 0 },
    [`POST ${SCENE}/bindactions`]: { code: 0 },
  })
  expect(editor.values.tasks.map(({ name }) => name)).toEqual(['一', '二'])
  await save()
  expect([getRequests('/create'), getRequests('/action/create')]).toEqual([[], []])
  expect(getRequests('/bindactions').map(({ query }) => query)).toEqual([{ sceneId: '50', actionId: '101' }])
  expect(askToSwitchSceneOn).toHaveBeenCalledWith({ id: 50, name: '预设' })
})

const MORNING: SceneRecord = {
  id: 7,
  name: '早安',
  icon: 'ri:sun-line',
  remark: '别动',
  enabled: 1,
  systemSceneId: 3,
}

/**
 * Opens the editor for a scene with one task. To simulate changes by another phone, a test edits the returned
 * `latestScene` and `tasks`, which are the data of the backend.
 */
async function openMorningScene(replies: Record<string, unknown> = {}) {
  const latestScene = { ...MORNING }
  const tasks = [createTask(1, '一')]
  const opened = openEditor(MORNING, {
    [`GET ${SCENE}/get`]: () => ({ code: 0, data: latestScene }),
    [`GET ${SCENE}/getactions`]: () => ({ code: 0, data: tasks }),
    [`PUT ${SCENE}/update`]: { code: 0 },
    ...replies,
  })
  await vi.waitFor(() => expect(opened.editor.values.tasks).toHaveLength(1))
  return { ...opened, latestScene, tasks }
}

test('saves a new name without changing the tasks or fields that the editor does not show', async () => {
  const { editor, getRequests, save } = await openMorningScene()
  editor.values.name = '晚安'
  await save()
  expect(getRequests('/update')[0].body).toMatchObject({
    id: 7,
    name: '晚安',
    remark: '别动',
    enabled: 1,
    systemSceneId: 3,
  })
  expect([getRequests('/action/update'), getRequests('/action/create')]).toEqual([[], []])
  expect(overlays.toast?.title).toBe('更新成功')
})

test('keeps changes to the scene that another phone has made in the meantime', async () => {
  const { editor, latestScene, getRequests, save } = await openMorningScene()
  Object.assign(latestScene, { name: '假日', enabled: 0 })
  editor.values.icon = 'ri:moon-line'
  await save()
  expect(getRequests('/update')[0].body).toMatchObject({ name: '假日', icon: 'ri:moon-line', enabled: 0 })
})

test('keeps changes to a task that another phone has made in the meantime', async () => {
  const { editor, tasks, getRequests } = await openMorningScene({ [`PUT ${SCENE}/action/update`]: { code: 0 } })
  const [given] = editor.values.tasks
  const later = createTask(1, '二')
  later.config.trigger.timer.cron = '0 30 9 * * ?'
  tasks.splice(0, 1, later)
  const action = { ...given.action, deviceName: '大灯', actionType: 'function', functionId: 'sunrise' } as const
  expect(await editor.addOrReplaceTask({ ...given, action }, given)).toBe(true)
  const { trigger } = later.config
  expect(getRequests('/action/update')[0].body).toMatchObject({ actionName: '二', sceneRule: { trigger } })
  expect(editor.values.tasks[0]).toMatchObject({ name: '二', triggerTime: '09:30', action: { functionId: 'sunrise' } })
})

test('reports that another phone has deleted the task, and creates it again at the next attempt', async () => {
  const { editor, tasks, getRequests } = await openMorningScene({
    [`POST ${SCENE}/action/create`]: { code: 0, data: 100 },
    [`POST ${SCENE}/bindactions`]: { code: 0 },
  })
  const [given] = editor.values.tasks
  tasks.splice(0, 1, createTask(2, '二'))
  const changed = { ...given, name: '新名字' }
  expect(await editor.addOrReplaceTask(changed, given)).toBe(false)
  expect(overlays.toast?.title).toContain('已被删除')
  expect(editor.values.tasks.map(({ name }) => name)).toEqual(['二'])

  expect(await editor.addOrReplaceTask(changed, given)).toBe(true)
  expect(getRequests('/bindactions').map(({ query }) => query)).toEqual([{ sceneId: '7', actionId: '100' }])
  expect(editor.values.tasks.map(({ name }) => name)).toEqual(['二', '新名字'])
})

type Editor = ReturnType<typeof useSceneEditor>
test.each<[operation: string, (editor: Editor) => Promise<unknown>]>([
  ['changing a task', (editor) => editor.addOrReplaceTask({ ...editor.values.tasks[0] }, editor.values.tasks[0])],
  ['adding a task', (editor) => editor.addOrReplaceTask(createEmptyTask(), null)],
  ['deleting a task', (editor) => editor.deleteTask(editor.values.tasks[0])],
  ['saving the scene', (editor) => editor.submit(new Event('click'))],
])('closes the editor if another phone has deleted the scene: %s', async (_, runOperation) => {
  const reply = { code: 0, msg: '', data: MORNING }
  const { editor, closeEditor } = await openMorningScene({ [`GET ${SCENE}/get`]: () => reply })
  Object.assign(reply, { code: 404, msg: '场景不存在或已被删除' })
  await runOperation(editor)
  expect(overlays.toast?.title).toBe('场景不存在或已被删除')
  expect(closeEditor).toHaveBeenCalledOnce()
})

test('does not create a task twice if replies were lost', async () => {
  const made: object[] = []
  let isBound = false
  const { editor, getRequests } = await openMorningScene({
    [`POST ${SCENE}/action/create`]({ body }: RecordedRequest) {
      const { actionName, sceneRule } = body as { actionName: string; sceneRule: object }
      made.push({ id: 100 + made.length, actionName, config: JSON.stringify(sceneRule) })
      return new Error()
    },
    [`GET ${SCENE}/action/page`]: () => ({ code: 0, data: { list: made, total: made.length } }),
    [`PUT ${SCENE}/action/update`]: { code: 0 },
    [`POST ${SCENE}/bindactions`]: () => (isBound ? { code: 0 } : new Error()),
  })
  const feeding: SceneTaskRecord = { ...createEmptyTask(), name: '加餐' }
  expect(await editor.addOrReplaceTask(feeding, null)).toBe(false)
  expect(await editor.addOrReplaceTask(feeding, null)).toBe(false)
  isBound = true
  expect(await editor.addOrReplaceTask(feeding, null)).toBe(true)
  expect(made).toHaveLength(1)
  expect(getRequests('/bindactions').map(({ query }) => query.actionId)).toEqual(['100', '100'])
  expect(editor.values.tasks.map(({ id }) => id)).toEqual([1, 100])
})

test('does not create a scene twice if the reply was lost, nor confuse it with an older one of the same name', async () => {
  const older = { id: 40, name: '早安', enabled: 1 }
  const scenes = [older]
  const { editor, getRequests, save } = openEditor(null, {
    [`POST ${SCENE}/create`]: () => (scenes.push({ ...older, id: 41 }), new Error()),
    [`GET ${SCENE}/list`]: () => ({ code: 0, data: scenes }),
    [`GET ${SCENE}/getactions`]: ({ query }: RecordedRequest) => ({
      code: 0,
      data: query.sceneId === '40' ? [createTask(1, '一')] : [],
    }),
    [`POST ${SCENE}/action/create`]: { code: 0, data: 100 },
    [`POST ${SCENE}/bindactions`]: { code: 0 },
  })
  editor.values.name = '早安'
  const light = { device: '1', deviceName: '灯', productId: '' }
  editor.values.tasks = [{ ...createEmptyTask(), name: '开灯', action: { ...createEmptyTask().action, ...light } }]
  await save()
  await save()
  expect(getRequests('/create')).toHaveLength(1)
  expect(getRequests('/bindactions').map(({ query }) => query)).toEqual([{ sceneId: '41', actionId: '100' }])
})

test('does not delete the last task, even if another phone has just deleted the others', async () => {
  let tasks = [createTask(1, '一'), createTask(2, '二')]
  const { editor, getRequests } = openEditor(MORNING, {
    [`GET ${SCENE}/get`]: { code: 0, data: MORNING },
    [`GET ${SCENE}/getactions`]: () => ({ code: 0, data: tasks }),
  })
  await vi.waitFor(() => expect(editor.values.tasks).toHaveLength(2))
  tasks = [createTask(2, '二')]
  await editor.deleteTask(editor.values.tasks[1])
  expect(overlays.toast?.title).toBe('至少保留一个任务')
  expect(editor.values.tasks.map(({ id }) => id)).toEqual([2])
  expect(getRequests('/removeactions')).toEqual([])
})

test('asks before closing only if changes would be lost', async () => {
  const { editor, save } = await openMorningScene()
  expect(await editor.keepDraftOrAskToDiscard()).toBe(true)

  editor.values.name = '晚安'
  const left = editor.keepDraftOrAskToDiscard()
  openQuestions.at(-1)!.closeQuestion(false)
  expect(await left).toBe(false)

  await save()
  expect(await editor.keepDraftOrAskToDiscard()).toBe(true)
})

test('keeps the draft of a new scene when the editor is closed, and asks before discarding it', async () => {
  const { editor } = openEditor(null, {})
  await editor.addOrReplaceTask({ ...createEmptyTask(), name: '开灯' }, null)
  expect(await editor.keepDraftOrAskToDiscard()).toBe(true)

  const given = editor.askToDiscardChanges()
  openQuestions.at(-1)!.closeQuestion(false)
  expect(await given).toBe(false)
  editor.discardDraft()
})
