import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { SpaceRecord } from '../../app/data/spaces/space'
import { startSharedBackend } from '../testing'
import { MAIN_TANK } from './sample-spaces'

const TANK = 4
const CAT_CORNER = 2
const FISH = 5
const DOG = 7

const backend = await startSharedBackend()
let xiaolin: string
let friend: string
let stranger: string
beforeEach(async () => {
  ;({ owner: xiaolin, guest: friend, stranger } = await backend.signInSampleUsers())
})

const space = (token: string, path: string, body?: unknown, method?: string) =>
  backend.call(`/app-api/pet/space/${path}`, { token, body, method })
const bind = (spaceId: number, objectId: number, method = 'POST', path = 'createBind') =>
  space(xiaolin, path, { spaceId, objectId: String(objectId), objectType: 1 }, method)
const petIds = async (path: string) =>
  (await space(xiaolin, path)).data.map((one: { id?: number; objectId?: number }) => one.objectId ?? one.id)
const getSpaceId = async (id: number) =>
  (await backend.call(`/app-api/pet/pet/get?id=${id}`, { token: xiaolin })).data.spaceId

test('shows the first cartoon of a new pet as the picture of an empty space', async () => {
  const { data: spaceId } = await space(xiaolin, 'create', { name: '小窝', catatoryId: 5, spaceTemplateId: 51 }, 'POST')
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const pet = { name: '橘子', catatoryId: 5, varietyId: 501, spaceId, isCartoon: 1 }
  const { data: id } = await backend.call('/app-api/pet/pet/create', { method: 'POST', token: xiaolin, body: pet })
  vi.advanceTimersByTime(6000)
  vi.useRealTimers()
  const { cartoonImg } = (await backend.call(`/app-api/pet/pet/get?id=${id}`, { token: xiaolin })).data
  expect(cartoonImg).toBeTruthy()
  expect((await space(xiaolin, `get?id=${spaceId}`)).data.spaceCartoonImag).toBe(cartoonImg)
})

test('keeps a pet in one space at most', async () => {
  expect([await getSpaceId(DOG), await petIds('get-pet-forbind')]).toEqual([null, [DOG]])

  expect((await bind(TANK, DOG)).code).toBe(0)
  expect((await bind(TANK, DOG)).code).toBe(0)
  expect([await getSpaceId(DOG), await petIds('get-pet-forbind')]).toEqual([TANK, []])
  expect(await petIds(`getbind?spaceId=${TANK}&objectType=1`)).toEqual([FISH, 6, DOG])

  expect((await bind(CAT_CORNER, DOG)).code).toBe(400)
  expect((await bind(CAT_CORNER, DOG, 'PUT', 'updateBind')).code).toBe(0)
  expect(await getSpaceId(DOG)).toBe(CAT_CORNER)
  expect(await petIds(`getbind?spaceId=${TANK}&objectType=1`)).toEqual([FISH, 6])

  await bind(CAT_CORNER, DOG, 'DELETE', 'deleteBind')
  expect(await getSpaceId(DOG)).toBeNull()
})

test.each([
  ['a gecko, entered in grams', 4, '40', 0.04],
  ['a cat, entered in kilograms', 3, '5.2', 5.2],
])('saves the weight of %s in kilograms', async (_, id, weight, kilograms) => {
  await backend.call('/app-api/pet/pet/update', { token: xiaolin, method: 'PUT', body: { id, fields: { weight } } })
  expect((await backend.call(`/app-api/pet/pet/get?id=${id}`, { token: xiaolin })).data.weight).toBe(kilograms)
})

test('removes fields from a pet that were cleared in the form, and fills empty form fields from the pet', async () => {
  const get = async (id: number) => (await backend.call(`/app-api/pet/pet/get?id=${id}`, { token: xiaolin })).data
  const { birthday, weight } = await get(3)
  const changes = { id: 3, birthday, weight, fields: { sex: '公' } }
  await backend.call('/app-api/pet/pet/update', { token: xiaolin, method: 'PUT', body: changes })
  expect([(await get(3)).birthday, (await get(3)).weight]).toEqual([undefined, undefined])
  expect((await get(6)).fields).toEqual({ birthday: '2025-01-12' })
})

test('has space templates and growth records for every category; fish and shrimps can share spaces', async () => {
  const pet = async (path: string, body?: unknown) =>
    (await backend.call(`/app-api/pet/${path}`, { token: xiaolin, body })).data
  for (const { id } of (await pet('catatory/page?pageSize=100')).list) {
    expect(await pet(`catatory/spacetemplates?petCategoryId=${id}`)).not.toEqual([])
    expect((await pet('app-growthtypes/page', { petCategoryId: id })).list).not.toEqual([])
  }
  const { data: spaceId } = await space(xiaolin, 'create', { name: '虾缸', catatoryId: 2 })
  for (const [kind, isThere] of Object.entries({ 1: true, 2: true, 3: false })) {
    const { data } = await space(xiaolin, `get-all?catatoryId=${kind}`)
    expect(data.some((one: SpaceRecord) => one.id === spaceId)).toBe(isThere)
  }
})

test('releases pets and devices when their space is deleted', async () => {
  expect((await space(xiaolin, `delete?id=${TANK}`, {}, 'DELETE')).code).toBe(0)
  expect(await petIds('get-pet-forbind')).toEqual([DOG, 6, FISH])
  expect((await space(xiaolin, 'getdeviceforbind')).data).toHaveLength(5)
  expect((await space(friend, 'page')).data.list.map((one: SpaceRecord) => one.name)).toEqual(['花卷的笼子'])
})

describe('a shared space', () => {
  const listed = async (token: string) =>
    (await space(token, 'page')).data.list.find((one: SpaceRecord) => one.id === TANK)

  test('is a favourite for each user separately, and recipients can leave it', async () => {
    expect(await listed(friend)).toMatchObject({ isInvited: true, isFavorite: 0, creator: 1, deviceCount: 3 })
    await space(friend, `${TANK}/favorite?isFavorite=1`, {})
    await space(xiaolin, `${TANK}/favorite?isFavorite=0`, {})
    expect([(await listed(friend)).isFavorite, (await listed(xiaolin)).isFavorite]).toEqual([1, 0])

    expect((await space(friend, `share/delforreceiver/${TANK}`, {})).code).toBe(0)
    expect([await listed(friend), (await listed(xiaolin)).isInvited]).toEqual([undefined, false])
  })

  test.each([
    ['a recipient can read it', `get?id=${TANK}`, 'GET', undefined, true],
    ['a recipient can list its pets', `getbind?spaceId=${TANK}`, 'GET', undefined, true],
    ["a recipient can't rename it", 'update', 'PUT', { id: TANK, name: '我的缸' }, false],
    ["a recipient can't delete it", `delete?id=${TANK}`, 'DELETE', {}, false],
    [
      "a recipient can't remove a fish",
      'deleteBind',
      'DELETE',
      { spaceId: TANK, objectId: FISH, objectType: 1 },
      false,
    ],
  ])('%s; the owner can, and other users get an error', async (_, path, method, body, allowed) => {
    expect((await space(friend, path, body, method)).code === 0).toBe(allowed)
    expect((await space(stranger, path, body, method)).code).toBe(404)
    expect((await space(xiaolin, path, body, method)).code).toBe(0)
  })
})

test('returns the cover and the readings of a space', async () => {
  const get = async (id: number) => (await space(xiaolin, `get?id=${id}`)).data
  const { defaultSpaceImg } = await get(TANK)
  await space(xiaolin, 'update', { id: TANK, spaceImag: 'https://pictures/mine.jpg' }, 'PUT')
  expect(await get(TANK)).toMatchObject({ name: '客厅鱼缸', spaceImag: 'https://pictures/mine.jpg', defaultSpaceImg })
  await space(xiaolin, 'update', { id: TANK, spaceImag: defaultSpaceImg }, 'PUT')
  expect((await get(TANK)).spaceImag).toBe(defaultSpaceImg)

  expect(await get(1)).toMatchObject({
    isAllOffline: true,
    topicProp: { length: 3, 0: { value: expect.any(Number), state: 'offline' } },
  })
  expect(await get(TANK)).toMatchObject({ isAllOffline: false, topicProp: { length: 4 } })
  // The reading still comes from the same device while it is offline, although the others have other temperatures.
  await backend.callTestRoute('device', { id: MAIN_TANK, properties: { temp: 34 }, online: false })
  expect((await get(TANK)).topicProp[0]).toMatchObject({ property: 'temp', state: 'offline', deviceId: MAIN_TANK })
  const { data: id } = await space(xiaolin, 'create', { name: ' 新草缸 ', catatoryId: 1, spaceTemplateId: 12 })
  expect(await get(id)).toMatchObject({ name: '新草缸', isAllOffline: false, topicProp: [] })
})

test.each([
  ['space', 'create', 'POST', { name: '新空间', catatoryId: 999 }],
  ['space', 'create', 'POST', { name: '新空间', spaceTemplateId: 999 }],
  ['space', 'update', 'PUT', { id: TANK, catatoryId: 0 }],
  ['pet', 'create', 'POST', { name: '新宠物', catatoryId: 999 }],
  ['pet', 'update', 'PUT', { id: DOG, catatoryId: 0 }],
])('refuses a %s with an unknown category: %s', async (what, path, method, body) => {
  expect((await backend.call(`/app-api/pet/${what}/${path}`, { token: xiaolin, method, body })).code).not.toBe(0)
  expect((await backend.call(`/app-api/pet/${what}/page`, { token: xiaolin })).code).toBe(0)
})
