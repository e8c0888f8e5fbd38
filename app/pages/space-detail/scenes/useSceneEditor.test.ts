import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { SceneRecord } from '../../../data/devices/scene'
import { overlays, questions } from '../../../shell/overlays'
import { stubBackend, type RecordedCall } from '../../../testing/backend'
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
  const whenDone = vi.fn()
  const editor = effectScope().run(() =>
    useSceneEditor({
      scene,
      host: { spaceId: () => '4', templateId: () => 12, devices: () => [] },
      whenStored: async () => {},
      whenDone,
    }),
  )!
  const sent = (path: string) => calls.filter((call) => call.path === SCENE + path)
  return { editor, whenDone, sent, save: () => editor.submit(new Event('click')) }
}

test('a task that was refused waits in the editor; the next try makes neither the scene nor the others twice', async () => {
  const refused = new Set(['二'])
  let id = 100
  const { editor, whenDone, sent, save } = open(
    { id: 9, name: '预设', enabled: 0, isSystem: true, remark: '说明' },
    {
      'GET /app-api/pet/space/get-scene-task': { code: 0, data: [task(1, '一'), task(2, '二'), task(3, '三')] },
      [`POST ${SCENE}/create`]: { code: 0, data: 50 },
      [`POST ${SCENE}/action/create`]: ({ body }: RecordedCall) =>
        refused.has((body as { actionName: string }).actionName)
          ? { code: 1004003005, msg: '设备很忙' }
          : { code: 0, data: id++ },
      [`POST ${SCENE}/bindactions`]: { code: 0 },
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

test('renaming a scene touches none of its tasks and keeps what the editor does not show', async () => {
  const { editor, sent, save } = open(
    { id: 7, name: '早安', icon: 'ri:sun-line', remark: '别动', enabled: 1, systemSceneId: 3 },
    {
      [`GET ${SCENE}/getactions`]: { code: 0, data: [task(1, '一')] },
      [`PUT ${SCENE}/update`]: { code: 0 },
    },
  )
  await vi.waitFor(() => expect(editor.values.tasks).toHaveLength(1))
  editor.values.name = '晚安'
  await save()
  expect(sent('/update')[0].body).toMatchObject({ id: 7, name: '晚安', remark: '别动', enabled: 1, systemSceneId: 3 })
  expect([sent('/action/update'), sent('/action/create')]).toEqual([[], []])
  expect(overlays.toast?.title).toBe('更新成功')
})

test('whoever leaves a scene is asked only about changes that would be lost', async () => {
  const { editor, save } = open(
    { id: 7, name: '早安', icon: 'ri:sun-line', enabled: 0 },
    {
      [`GET ${SCENE}/getactions`]: { code: 0, data: [task(1, '一')] },
      [`PUT ${SCENE}/update`]: { code: 0 },
    },
  )
  await vi.waitFor(() => expect(editor.values.tasks).toHaveLength(1))
  expect(await editor.leave()).toBe(true)

  editor.values.name = '晚安'
  const left = editor.leave()
  questions.at(-1)!.answer(false)
  expect(await left).toBe(false)

  await save()
  expect(await editor.leave()).toBe(true)
})
