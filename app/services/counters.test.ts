import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { storage } from '../shell/storage'
import { stubBackend } from '../testing/backend'
import { globalDataStore, type Counters } from './counters'
import { clearAuthStorage, saveLoginData } from './session'

const HOME = 'GET /app-api/pet/pet/getHomeInfo'
const SPACES = 'GET /app-api/pet/space/page'
const listener = vi.fn((counters: Counters) => ({ ...counters }))
globalDataStore.addListener(listener)

beforeEach(() => {
  saveLoginData({ userId: 1, accessToken: 'a' })
  globalDataStore.updateData({ deviceCount: 2, petCount: 5, plantCount: 1, spaceTotalCount: 3, fansCount: 12 })
  listener.mockClear()
})
afterEach(() => vi.unstubAllGlobals())

test.each<[string, unknown, unknown, object[]]>([
  [
    'one changed counter',
    { devices: 2, pets: 5, plants: 1 },
    { code: 0, data: { total: 4 } },
    [{ spaceTotalCount: 4 }],
  ],
  ['no change', { devices: 2, pets: 5, plants: 1 }, { code: 0, data: { total: 3 } }, []],
  [
    'a missing counter, which becomes 0',
    { devices: 2, pets: 5 },
    { code: 500 },
    [{ plantCount: 0, spaceTotalCount: 3 }],
  ],
  [
    'a network error in one of two requests',
    { devices: 2, pets: 6, plants: 1 },
    new TypeError('dead'),
    [{ petCount: 6, spaceTotalCount: 3 }],
  ],
])('refreshAll handles %s', async (_, home, spaces, expected) => {
  stubBackend({ [HOME]: { code: 0, data: home }, [SPACES]: spaces })
  await globalDataStore.refreshAll()
  expect(listener.mock.results.map(({ value }) => value)).toEqual(
    expected.map((change) => expect.objectContaining({ fansCount: 12, ...change })),
  )
  if (expected.length) expect(storage.get('global_fansCount')).toBe(12)
})

test('resets the counters at sign-out, and ignores a reply that arrives later', async () => {
  stubBackend({
    [HOME]: () => {
      clearAuthStorage()
      return { code: 0, data: { devices: 9 } }
    },
  })
  await globalDataStore.fetchHomeData()
  expect(globalDataStore.getData()).toMatchObject({ deviceCount: 0, petCount: 0, fansCount: 0 })
  expect(storage.get('global_petCount')).toBe(0)
})

test('ignores the reply to an older request', async () => {
  const replyFunctions: ((devices: number) => void)[] = []
  stubBackend({
    [HOME]: () => new Promise((resolve) => replyFunctions.push((devices) => resolve({ code: 0, data: { devices } }))),
  })
  const requests = [globalDataStore.fetchHomeData(), globalDataStore.fetchHomeData()]
  await vi.waitFor(() => expect(replyFunctions).toHaveLength(2))
  replyFunctions[1](9)
  await requests[1]
  replyFunctions[0](8)
  await requests[0]
  expect(globalDataStore.getData().deviceCount).toBe(9)
})
