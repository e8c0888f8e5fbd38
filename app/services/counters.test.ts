import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { storage } from '../shell/storage'
import { stubBackend } from '../testing/backend'
import { globalDataStore, type Counters } from './counters'
import { clearAuthStorage, saveLoginData } from './session'

const HOME = 'GET /app-api/pet/pet/getHomeInfo'
const SPACES = 'GET /app-api/pet/space/page'
const told = vi.fn((counters: Counters) => ({ ...counters }))
globalDataStore.addListener(told)

beforeEach(() => {
  saveLoginData({ userId: 1, accessToken: 'a' })
  globalDataStore.updateData({ deviceCount: 2, petCount: 5, plantCount: 1, spaceTotalCount: 3, fansCount: 12 })
  told.mockClear()
})
afterEach(() => vi.unstubAllGlobals())

test.each<[string, unknown, unknown, object[]]>([
  ['one new number', { devices: 2, pets: 5, plants: 1 }, { code: 0, data: { total: 4 } }, [{ spaceTotalCount: 4 }]],
  ['nothing new', { devices: 2, pets: 5, plants: 1 }, { code: 0, data: { total: 3 } }, []],
  ['a missing number is 0', { devices: 2, pets: 5 }, { code: 500 }, [{ plantCount: 0, spaceTotalCount: 3 }]],
  ['half a network', { devices: 2, pets: 6, plants: 1 }, new TypeError('dead'), [{ petCount: 6, spaceTotalCount: 3 }]],
])('a refresh brings %s', async (_, home, spaces, expected) => {
  stubBackend({ [HOME]: { code: 0, data: home }, [SPACES]: spaces })
  await globalDataStore.refreshAll()
  expect(told.mock.results.map(({ value }) => value)).toEqual(
    expected.map((change) => expect.objectContaining({ fansCount: 12, ...change })),
  )
  if (expected.length) expect(storage.get('global_fansCount')).toBe(12)
})

test('a user’s numbers end with the session, and a late answer does not bring them back', async () => {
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

test('the answer to an older question does not turn a number back', async () => {
  const answers: ((devices: number) => void)[] = []
  stubBackend({
    [HOME]: () => new Promise((resolve) => answers.push((devices) => resolve({ code: 0, data: { devices } }))),
  })
  const asked = [globalDataStore.fetchHomeData(), globalDataStore.fetchHomeData()]
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  answers[1](9)
  await asked[1]
  answers[0](8)
  await asked[0]
  expect(globalDataStore.getData().deviceCount).toBe(9)
})
