import { afterEach, expect, test, vi } from 'vitest'
import type { ApiResponse } from '../../services/reply'
import { buildDraftKey } from '../../services/session'
import { TransportFailure } from '../../shell/http'
import { storage } from '../../shell/storage'
import { stubBackend } from '../../testing/backend'
import { createAlbum } from '../pets/album'
import { saveGrowthRecord } from '../pets/growth'
import { createFeedback } from '../users/feedback'
import { createOnce } from './create-once'

afterEach(() => vi.unstubAllGlobals())

/** The backend creates, and the answer may get lost on its way. */
function garden() {
  const made: { id: number; name: string }[] = []
  const plant = (name: string, isHeard: boolean, isArriving = true) =>
    createOnce({
      kind: 'test',
      record: { name },
      async create() {
        if (!isArriving) throw new TransportFailure('request:fail')
        const id = made.push({ id: made.length + 1, name })
        if (!isHeard) throw new TransportFailure('request:fail timeout')
        return { code: 0, data: id }
      },
      list: async () => ({ code: 0, data: made }),
      isSame: (one) => one.name === name,
    })
  return { made, plant }
}

test('only a record whose answer was lost is looked for; the same one may well be created twice', async () => {
  const { made, plant } = garden()
  await expect(plant('薄荷', false)).rejects.toThrow()
  expect(await plant('薄荷', true)).toMatchObject({ data: 1 })
  expect(made).toHaveLength(1)
  expect(await plant('薄荷', true)).toMatchObject({ data: 2 })
  // One that never arrived is not taken for those.
  await expect(plant('薄荷', false, false)).rejects.toThrow()
  expect(await plant('薄荷', true)).toMatchObject({ data: 3 })
})

test('an answer that was lost before an update makes no second record after it', async () => {
  const { made, plant } = garden()
  made.push({ id: 1, name: '罗勒' })
  storage.set('unanswered_test', [JSON.stringify({ name: '罗勒' })])
  storage.remove(buildDraftKey('unanswered_test'))
  expect(await plant('罗勒', true)).toMatchObject({ data: 1 })
  expect(made).toHaveLength(1)
})

const meal = {
  petId: 3,
  eventTypeCode: 'feed',
  eventTypeName: '喂食',
  occurredAt: '2027-01-01 08:00:00',
  photoUrls: [],
  videoUrls: [],
  metricDataList: [
    { metricCode: 'g', metricName: '重量', stringValue: 20, dataType: 'int', typeCode: 'feed', typeName: '' },
  ],
}
const opinion = { sceneType: '1', problemDesc: '灯不亮', satisfaction: '5', imageUrls: '', videoUrls: '', version: '' }

test.each<
  [what: string, create: () => Promise<ApiResponse>, path: string, method: string, made: object, other: object]
>([
  [
    'growth record',
    () => saveGrowthRecord(meal),
    '/app-api/pet/growth',
    'POST',
    { ...meal, id: 9, metricDataList: [{ stringValue: '20' }] },
    { ...meal, id: 8, metricDataList: [{ stringValue: '10' }] },
  ],
  [
    'album',
    () => createAlbum(3, '海边'),
    '/app-api/pet/album',
    'GET',
    { id: 9, title: '海边' },
    { id: 8, title: '山里' },
  ],
  [
    'feedback',
    () => createFeedback(opinion),
    '/app-api/member/app/opinion-feedback',
    'GET',
    { id: 9, problemDesc: '灯不亮' },
    { id: 8, problemDesc: '很好' },
  ],
])('a lost answer makes no second %s', async (_, create, path, method, made, other) => {
  const calls = stubBackend({
    [`POST ${path}/create`]: new Error(),
    [`${method} ${path}/page`]: { code: 0, data: { list: [other, made], total: 2 } },
    'GET /app-api/pet/photos/album-photos': { code: 0, data: { list: [], total: 0 } },
  })
  await expect(create()).rejects.toThrow()
  expect(await create()).toEqual({ code: 0, data: 9 })
  expect(calls.filter((call) => call.path.endsWith('/create'))).toHaveLength(1)
})
