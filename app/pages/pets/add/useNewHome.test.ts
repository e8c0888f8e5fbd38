import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { stubBackend, type RecordedRequest } from '../../../testing/backend'
import { newPetDraft } from './pet-draft'
import { useNewHome } from './useNewHome'

afterEach(() => vi.unstubAllGlobals())

const MADE = 40
const CAT = 501
const DOG = 601

test.each([
  ['is taken for the same pet', CAT, [], MADE],
  ['is taken where the pet lives already, because the answer was lost', CAT, ['奶油'], MADE],
  ['is left alone when somebody else lives there', CAT, ['年糕'], 41],
  ['is left alone when another animal is added', DOG, [], 41],
])('the space of an earlier try %s', async (_, breedId, inside, expected) => {
  const calls = stubBackend({
    'GET /app-api/pet/catatory/spacetemplates': { code: 0, data: [{ id: 7, name: '猫屋' }] },
    'GET /app-api/pet/space/getbind': { code: 0, data: inside.map((objectName) => ({ objectName })) },
    'PUT /app-api/pet/space/update': { code: 0 },
    'POST /app-api/pet/space/create': { code: 0, data: 41 },
  })
  const draft = reactive(newPetDraft())
  Object.assign(draft, { category: { id: 5 }, breed: { id: breedId }, name: '奶油' })
  Object.assign(draft.home, { mode: 'create', spaceName: '小窝', made: { id: MADE, breedId: CAT } })
  const home = effectScope().run(() => useNewHome(draft, {}, () => ({})))!
  await home.templates.refresh()
  expect(await home.provide()).toBe(expected)
  const changed = calls.filter(({ method }) => method === 'PUT').map(({ body }) => (body as { id: number }).id)
  expect(changed).toEqual(expected === MADE ? [MADE] : [])
  expect(draft.home.made).toEqual({ id: expected, breedId })
})

test('a space that is called after the pet takes part in a change of its name, another name stays', async () => {
  const draft = reactive(newPetDraft())
  draft.name = '小白'
  effectScope().run(() => useNewHome(draft, {}, () => ({})))
  const renamed = async (spaceName: string, name: string) => {
    draft.home.spaceName = spaceName
    draft.name = name
    await nextTick()
    return draft.home.spaceName
  }
  expect([await renamed('小白的小窝', '小黑'), await renamed('阳台', '小花')]).toEqual(['小黑的小窝', '阳台'])
})

test('the space that the page was opened for is offered again after a look at a category without any', async () => {
  const HOME = 12
  const CATS = 5
  stubBackend({
    'GET /app-api/pet/catatory/spacetemplates': { code: 0, data: [] },
    'GET /app-api/pet/space/get-all': ({ query }: RecordedRequest) => ({
      code: 0,
      data: query.catatoryId === String(CATS) ? [{ id: HOME, name: '橘子的家' }] : [],
    }),
  })
  const draft = reactive(newPetDraft())
  Object.assign(draft, { category: { id: 6 } })
  const home = effectScope().run(() => useNewHome(draft, { spaceId: HOME }, () => ({})))!
  await home.spaces.refresh()
  expect(home.mode.value).toBe('create')
  Object.assign(draft, { category: { id: CATS } })
  await home.spaces.refresh()
  expect(home.mode.value).toBe('select')
  expect(home.space.value?.id).toBe(HOME)
})
