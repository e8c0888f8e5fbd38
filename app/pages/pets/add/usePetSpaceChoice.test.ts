import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { stubBackend, type RecordedRequest } from '../../../testing/backend'
import { createPetDraft } from './pet-draft'
import { usePetSpaceChoice } from './usePetSpaceChoice'

afterEach(() => vi.unstubAllGlobals())

const EARLIER_SPACE = 40
const CAT = 501
const DOG = 601

test.each([
  ['uses it again for the same pet', CAT, [], EARLIER_SPACE],
  ['uses it again if the pet is already in it, because only the reply was lost', CAT, ['奶油'], EARLIER_SPACE],
  ['creates another one if another pet is in it', CAT, ['年糕'], 41],
  ['creates another one for a pet of another breed', DOG, [], 41],
])('after a failed attempt that has created a space, %s', async (_, breedId, inside, expected) => {
  const calls = stubBackend({
    'GET /app-api/pet/catatory/spacetemplates': { code: 0, data: [{ id: 7, name: '猫屋' }] },
    'GET /app-api/pet/space/getbind': { code: 0, data: inside.map((objectName) => ({ objectName })) },
    'PUT /app-api/pet/space/update': { code: 0 },
    'POST /app-api/pet/space/create': { code: 0, data: 41 },
  })
  const draft = reactive(createPetDraft())
  Object.assign(draft, { category: { id: 5 }, breed: { id: breedId }, name: '奶油' })
  Object.assign(draft.home, { mode: 'create', spaceName: '小窝', made: { id: EARLIER_SPACE, breedId: CAT } })
  const home = effectScope().run(() => usePetSpaceChoice(draft, {}, () => ({})))!
  await home.templates.refresh()
  expect(await home.getOrCreateSpace()).toBe(expected)
  const changed = calls.filter(({ method }) => method === 'PUT').map(({ body }) => (body as { id: number }).id)
  expect(changed).toEqual(expected === EARLIER_SPACE ? [EARLIER_SPACE] : [])
  expect(draft.home.made).toEqual({ id: expected, breedId })
})

test('renames a new space together with the pet, unless the user has entered another name for the space', async () => {
  const draft = reactive(createPetDraft())
  draft.name = '小白'
  effectScope().run(() => usePetSpaceChoice(draft, {}, () => ({})))
  const renamed = async (spaceName: string, name: string) => {
    draft.home.spaceName = spaceName
    draft.name = name
    await nextTick()
    return draft.home.spaceName
  }
  expect([await renamed('小白的小窝', '小黑'), await renamed('阳台', '小花')]).toEqual(['小黑的小窝', '阳台'])
})

test('selects the initial space again after the user has tried a category without spaces', async () => {
  const HOME = 12
  const CATS = 5
  stubBackend({
    'GET /app-api/pet/catatory/spacetemplates': { code: 0, data: [] },
    'GET /app-api/pet/space/get-all': ({ query }: RecordedRequest) => ({
      code: 0,
      data: query.catatoryId === String(CATS) ? [{ id: HOME, name: '橘子的家' }] : [],
    }),
  })
  const draft = reactive(createPetDraft())
  Object.assign(draft, { category: { id: 6 } })
  const home = effectScope().run(() => usePetSpaceChoice(draft, { spaceId: HOME }, () => ({})))!
  await home.spaces.refresh()
  expect(home.mode.value).toBe('create')
  Object.assign(draft, { category: { id: CATS } })
  await home.spaces.refresh()
  expect(home.mode.value).toBe('select')
  expect(home.space.value?.id).toBe(HOME)
})
