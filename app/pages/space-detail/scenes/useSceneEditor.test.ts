import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { SceneRecord } from '../../../data/devices/scene'
import { createEmptyTask, type SceneTaskRecord } from '../../../data/devices/scene-task'
import { overlays, openQuestions } from '../../../shell/overlays'
import { stubBackend, type RecordedRequest } from '../../../testing/backend'
import { useSceneEditor } from './useSceneEditor'

afterEach(() => vi.unstubAllGlobals())

const SCENE = '/app-api/iot/scene'
const task = (id: number, name: string) => ({
  id,
  name,
  config: {
    trigger: { type: 'timer', timer: { cron: '0 0 8 * * ?' } },
    branches: [{ then: [{ parallel: true, actions: [{ device: { selectorValues: [{ value: '1', name: '灯' }] } }] }] }],
  },
})

function open(scene: SceneRecord | null, answers: Record<string, unknown>) {
  const calls = stubBackend({ 'POST /app-api/system/user-track/send': { code: 0 }, ...answers })
  const onDone = vi.fn()
  const offerToSwitchOn = vi.fn()
  const host = { spaceId: () => '4', templateId: () => 12, devices: () => [] }
  const scenes = { host, refresh: async () => true, offerToSwitchOn }
  const editor = effectScope().run(() => useSceneEditor({ scene, scenes, onDone, openTask: () => {} }))!
  const sent = (path: string) => calls.filter((call) => call.path === SCENE + path)
  return { editor, whenDone: onDone, offerToSwitchOn, sent, save: () => editor.submit(new Event('click')) }
}

test('a task that was refused waits in the editor; the next try makes neither the scene nor the others twice', async () => {
  const refused = new Set(['二'])
  let id = 100
  const { editor, whenDone, sent, save } = open(
    { id: 9, name: '预设', enabled: 0, isSystem: true, remark: '说明' },
    {
      'GET /app-api/pet/space/get-scene-task': { code: 0, data: [task(1, '一'), task(2, '二'), task(3, '三')] },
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
  expect(sent('/create')[0].body).toEqual({
    name: '预设',
    remark: '说明',
    icon: 'ri:magic-line',
    enabled: 0,
    systemSceneId: 9,
    spaceId: '4',
  })
  expect(whenDone).not.toHaveBeenCalled()

  refused.clear()
  await save()
  expect(whenDone).toHaveBeenCalledOnce()
  expect(sent('/create')).toHaveLength(1)
  expect(sent('/bindactions').map(({ query }) => query)).toEqual([
    { sceneId: '50', actionId: '100' },
    { sceneId: '50', actionId: '101' },
    { sceneId: '50', actionId: '102' },
  ])
})

test('tasks that could not be stored are there at the next opening, for the same scene', async () => {
  let id = 100
  const preset: SceneRecord = { id: 8, name: '预设', enabled: 0, isSystem: true }
  const answers = {
    'GET /app-api/pet/space/get-scene-task': { code: 0, data: [task(1, '一'), task(2, '二')] },
    [`POST ${SCENE}/create`]: { code: 0, data: 50 },
    [`POST ${SCENE}/action/create`]: () => ({ code: 0, data: id++ }),
    [`POST ${SCENE}/bindactions`]: ({ query }: RecordedRequest) => ({ code: query.actionId === '101' ? 500 : 0 }),
  }
  const before = open(preset, answers)
  await vi.waitFor(() => expect(before.editor.values.tasks).toHaveLength(2))
  await before.save()

  const { editor, sent, save, offerToSwitchOn } = open(preset, {
    ...answers,
    [`GET ${SCENE}/get`]: { code: 0, data: { id: 50, name: '预设', enabled: 0 } },
    [`PUT ${SCENE}/update`]: { code: 0 },
    [`PUT ${SCENE}/action/update`]: { code: 0 },
    [`POST ${SCENE}/bindactions`]: { code: 0 },
  })
  expect(editor.values.tasks.map(({ name }) => name)).toEqual(['一', '二'])
  await save()
  expect([sent('/create'), sent('/action/create')]).toEqual([[], []])
  expect(sent('/bindactions').map(({ query }) => query)).toEqual([{ sceneId: '50', actionId: '101' }])
  expect(offerToSwitchOn).toHaveBeenCalledWith({ id: 50, name: '预设' })
})

const MORNING: SceneRecord = {
  id: 7,
  name: '早安',
  icon: 'ri:sun-line',
  remark: '别动',
  enabled: 1,
  systemSceneId: 3,
}

/** The editor of a scene with one task, and both as they are on the backend, where other phones change them. */
async function openMorning(answers: Record<string, unknown> = {}) {
  const now = { ...MORNING }
  const tasks = [task(1, '一')]
  const opened = open(MORNING, {
    [`GET ${SCENE}/get`]: () => ({ code: 0, data: now }),
    [`GET ${SCENE}/getactions`]: () => ({ code: 0, data: tasks }),
    [`PUT ${SCENE}/update`]: { code: 0 },
    ...answers,
  })
  await vi.waitFor(() => expect(opened.editor.values.tasks).toHaveLength(1))
  return { ...opened, now, tasks }
}

test('renaming a scene touches none of its tasks and keeps what the editor does not show', async () => {
  const { editor, sent, save } = await openMorning()
  editor.values.name = '晚安'
  await save()
  expect(sent('/update')[0].body).toMatchObject({ id: 7, name: '晚安', remark: '别动', enabled: 1, systemSceneId: 3 })
  expect([sent('/action/update'), sent('/action/create')]).toEqual([[], []])
  expect(overlays.toast?.title).toBe('更新成功')
})

test('what another phone has changed of a scene meanwhile stays', async () => {
  const { editor, now, sent, save } = await openMorning()
  Object.assign(now, { name: '假日', enabled: 0 })
  editor.values.icon = 'ri:moon-line'
  await save()
  expect(sent('/update')[0].body).toMatchObject({ name: '假日', icon: 'ri:moon-line', enabled: 0 })
})

test('what another phone has changed of a task meanwhile stays', async () => {
  const { editor, tasks, sent } = await openMorning({ [`PUT ${SCENE}/action/update`]: { code: 0 } })
  const [given] = editor.values.tasks
  const later = task(1, '二')
  later.config.trigger.timer.cron = '0 30 9 * * ?'
  tasks.splice(0, 1, later)
  const action = { ...given.action, deviceName: '大灯', actionType: 'function', functionId: 'sunrise' } as const
  expect(await editor.applyTask({ ...given, action }, given)).toBe(true)
  const { trigger } = later.config
  expect(sent('/action/update')[0].body).toMatchObject({ actionName: '二', sceneRule: { trigger } })
  expect(editor.values.tasks[0]).toMatchObject({ name: '二', triggerTime: '09:30', action: { functionId: 'sunrise' } })
})

test('a task that another phone has deleted is not said to be saved, and is there again after the next try', async () => {
  const { editor, tasks, sent } = await openMorning({
    [`POST ${SCENE}/action/create`]: { code: 0, data: 100 },
    [`POST ${SCENE}/bindactions`]: { code: 0 },
  })
  const [given] = editor.values.tasks
  tasks.splice(0, 1, task(2, '二'))
  const changed = { ...given, name: '新名字' }
  expect(await editor.applyTask(changed, given)).toBe(false)
  expect(overlays.toast?.title).toContain('已被删除')
  expect(editor.values.tasks.map(({ name }) => name)).toEqual(['二'])

  expect(await editor.applyTask(changed, given)).toBe(true)
  expect(sent('/bindactions').map(({ query }) => query)).toEqual([{ sceneId: '7', actionId: '100' }])
  expect(editor.values.tasks.map(({ name }) => name)).toEqual(['二', '新名字'])
})

type Editor = ReturnType<typeof useSceneEditor>
test.each<[deed: string, (editor: Editor) => Promise<unknown>]>([
  ['a changed task', (editor) => editor.applyTask({ ...editor.values.tasks[0] }, editor.values.tasks[0])],
  ['a new task', (editor) => editor.applyTask(createEmptyTask(), null)],
  ['the end of a task', (editor) => editor.deleteTask(editor.values.tasks[0])],
  ['the scene itself', (editor) => editor.submit(new Event('click'))],
])('a scene that another phone has deleted leaves nothing to edit: %s', async (_, deed) => {
  const answer = { code: 0, msg: '', data: MORNING }
  const { editor, whenDone } = await openMorning({ [`GET ${SCENE}/get`]: () => answer })
  Object.assign(answer, { code: 404, msg: '场景不存在或已被删除' })
  await deed(editor)
  expect(overlays.toast?.title).toBe('场景不存在或已被删除')
  expect(whenDone).toHaveBeenCalledOnce()
})

test('a task whose answers got lost is neither made nor bound twice', async () => {
  const made: object[] = []
  let isBound = false
  const { editor, sent } = await openMorning({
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
  expect(await editor.applyTask(feeding, null)).toBe(false)
  expect(await editor.applyTask(feeding, null)).toBe(false)
  isBound = true
  expect(await editor.applyTask(feeding, null)).toBe(true)
  expect(made).toHaveLength(1)
  expect(sent('/bindactions').map(({ query }) => query.actionId)).toEqual(['100', '100'])
  expect(editor.values.tasks.map(({ id }) => id)).toEqual([1, 100])
})

test('a scene whose answer got lost is not made twice, and not taken for an older one of its name', async () => {
  const older = { id: 40, name: '早安', enabled: 1 }
  const scenes = [older]
  const { editor, sent, save } = open(null, {
    [`POST ${SCENE}/create`]: () => (scenes.push({ ...older, id: 41 }), new Error()),
    [`GET ${SCENE}/list`]: () => ({ code: 0, data: scenes }),
    [`GET ${SCENE}/getactions`]: ({ query }: RecordedRequest) => ({
      code: 0,
      data: query.sceneId === '40' ? [task(1, '一')] : [],
    }),
    [`POST ${SCENE}/action/create`]: { code: 0, data: 100 },
    [`POST ${SCENE}/bindactions`]: { code: 0 },
  })
  editor.values.name = '早安'
  const light = { device: '1', deviceName: '灯', productId: '' }
  editor.values.tasks = [{ ...createEmptyTask(), name: '开灯', action: { ...createEmptyTask().action, ...light } }]
  await save()
  await save()
  expect(sent('/create')).toHaveLength(1)
  expect(sent('/bindactions').map(({ query }) => query)).toEqual([{ sceneId: '41', actionId: '100' }])
})

test('the last task stays, also when another phone has taken the others', async () => {
  let tasks = [task(1, '一'), task(2, '二')]
  const { editor, sent } = open(MORNING, {
    [`GET ${SCENE}/get`]: { code: 0, data: MORNING },
    [`GET ${SCENE}/getactions`]: () => ({ code: 0, data: tasks }),
  })
  await vi.waitFor(() => expect(editor.values.tasks).toHaveLength(2))
  tasks = [task(2, '二')]
  await editor.deleteTask(editor.values.tasks[1])
  expect(overlays.toast?.title).toBe('至少保留一个任务')
  expect(editor.values.tasks.map(({ id }) => id)).toEqual([2])
  expect(sent('/removeactions')).toEqual([])
})

test('whoever leaves a scene is asked only about changes that would be lost', async () => {
  const { editor, save } = await openMorning()
  expect(await editor.keepDraftOrDiscard()).toBe(true)

  editor.values.name = '晚安'
  const left = editor.keepDraftOrDiscard()
  openQuestions.at(-1)!.answer(false)
  expect(await left).toBe(false)

  await save()
  expect(await editor.keepDraftOrDiscard()).toBe(true)
})

test('a scene that is not saved yet outlives a way out, and is given up only after a question', async () => {
  const { editor } = open(null, {})
  await editor.applyTask({ ...createEmptyTask(), name: '开灯' }, null)
  expect(await editor.keepDraftOrDiscard()).toBe(true)

  const given = editor.discardChanges()
  openQuestions.at(-1)!.answer(false)
  expect(await given).toBe(false)
  editor.discardDraft()
})
