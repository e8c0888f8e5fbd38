import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { overlays } from '../../../shell/overlays'
import { stubBackend } from '../../../testing/backend'
import { useSmartScenes } from './useSmartScenes'

afterEach(() => vi.unstubAllGlobals())

const space = { getSpaceId: () => '4', getSpaceTemplateId: () => 12, getSpaceDevices: () => [] }

test('updates a scene that another phone has switched, and counts its tasks again only after a change', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const scene = { id: 7, name: '早安', enabled: 0, updateTime: 1 }
  let tasks = [{ id: 1 }]
  const requests = stubBackend({
    'GET /app-api/iot/scene/list': () => ({ code: 0, data: [{ ...scene }] }),
    'GET /app-api/iot/scene/getactions': () => ({ code: 0, data: tasks }),
  })
  const scope = effectScope()
  const { sceneList } = scope.run(() => useSmartScenes(space))!
  const countTaskRequests = () => requests.filter(({ path }) => path.endsWith('getactions')).length
  await vi.waitFor(() => expect(sceneList.value).toHaveLength(1))

  scene.enabled = 1
  vi.advanceTimersByTime(5000)
  await vi.waitFor(() => expect(sceneList.value[0].enabled).toBe(1))
  expect(countTaskRequests()).toBe(1)

  scene.updateTime = 2
  tasks = [...tasks, { id: 2 }]
  vi.advanceTimersByTime(5000)
  await vi.waitFor(() => expect(sceneList.value[0].taskCount).toBe(2))
  scope.stop()
  vi.useRealTimers()
})

test.each([
  ['was switched', 1],
  ['was not switched', 0],
])('if the reply to a switch was lost, shows the actual state: the scene %s', async (_, enabled) => {
  const scene = { id: 7, name: '早安', enabled: 0 }
  stubBackend({
    'GET /app-api/iot/scene/list': () => ({ code: 0, data: [{ ...scene }] }),
    'GET /app-api/iot/scene/getactions': { code: 0, data: [] },
    'POST /app-api/iot/scene/enablescene': () => ((scene.enabled = enabled), new Error()),
  })
  const scope = effectScope()
  const { sceneList, toggleScene } = scope.run(() => useSmartScenes(space))!
  await vi.waitFor(() => expect(sceneList.value).toHaveLength(1))

  expect(await toggleScene(sceneList.value[0], true)).toBe(!!enabled)
  expect(overlays.toast).toMatchObject(enabled ? { switchState: true } : { title: '操作失败' })
  expect(sceneList.value[0].enabled).toBe(enabled)
  scope.stop()
})
