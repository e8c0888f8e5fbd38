import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { overlays } from '../../../shell/overlays'
import { stubBackend } from '../../../testing/backend'
import { useSmartScenes } from './useSmartScenes'

afterEach(() => vi.unstubAllGlobals())

test('a scene whose switch got no answer shows what it is by now', async () => {
  const scene = { id: 7, name: '早安', enabled: 0 }
  stubBackend({
    'GET /app-api/iot/scene/list': () => ({ code: 0, data: [{ ...scene }] }),
    'GET /app-api/iot/scene/getactions': { code: 0, data: [] },
    'POST /app-api/iot/scene/enablescene': () => ((scene.enabled = 1), new Error()),
  })
  const scope = effectScope()
  const host = { spaceId: () => '4', templateId: () => 12, devices: () => [] }
  const { sceneList, toggleScene } = scope.run(() => useSmartScenes(host))!
  await vi.waitFor(() => expect(sceneList.value).toHaveLength(1))

  expect(await toggleScene(sceneList.value[0], true)).toBe(false)
  expect(overlays.toast?.title).toBeTruthy()
  await vi.waitFor(() => expect(sceneList.value[0].enabled).toBe(1))
  scope.stop()
})
