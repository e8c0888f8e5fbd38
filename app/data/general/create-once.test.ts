import { afterEach, expect, test, vi } from 'vitest'
import type { ApiResponse } from '../../services/reply'
import { buildDraftKey } from '../../services/session'
import { TransportFailure } from '../../shell/http'
import { storage } from '../../shell/storage'
import { stubBackend } from '../../testing/backend'
import { createAlbum } from '../pets/album'
import { saveGrowthRecord } from '../pets/growth'
import { createFeedback } from '../users/feedback'
import { createRecordOnce } from './create-once'

afterEach(() => vi.unstubAllGlobals())

/** Simulates a backend with a list of plants. Requests and replies can be lost. */
function createPlantList() {
  const plants: { id: number; name: string }[] = []
  const createPlant = (name: string, hasReply: boolean, isReceived = true) =>
    createRecordOnce({
      kind: 'test',
      record: { name },
      async sendCreateRequest() {
        if (!isReceived) throw new TransportFailure('request:fail')
        const id = plants.push({ id: plants.length + 1, name })
        if (!hasReply) throw new TransportFailure('request:fail timeout')
        return { code: 0, data: id }
      },
      loadExistingRecords: async () => ({ code: 0, data: plants }),
      isDuplicate: (plant) => plant.name === name,
    })
  return { plants, createPlant }
}

test('returns the existing record after a lost reply, and otherwise creates another record with the same data', async () => {
  const { plants, createPlant } = createPlantList()
  await expect(createPlant('薄荷', false)).rejects.toThrow()
  expect(await createPlant('薄荷', true)).toMatchObject({ data: 1 })
  expect(plants).toHaveLength(1)
  expect(await createPlant('薄荷', true)).toMatchObject({ data: 2 })
  // This request never reached the backend. The existing records must not be mistaken for its result.
  await expect(createPlant('薄荷', false, false)).rejects.toThrow()
  expect(await createPlant('薄荷', true)).toMatchObject({ data: 3 })
})

test('returns the existing record if its reply was lost before the app was updated', async () => {
  const { plants, createPlant } = createPlantList()
  plants.push({ id: 1, name: '罗勒' })
  storage.set('unanswered_test', [JSON.stringify({ name: '罗勒' })])
  storage.remove(buildDraftKey('unanswered_test'))
  expect(await createPlant('罗勒', true)).toMatchObject({ data: 1 })
  expect(plants).toHaveLength(1)
})

const feedingRecord = {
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
const feedback = { sceneType: '1', problemDesc: '灯不亮', satisfaction: '5', imageUrls: '', videoUrls: '', version: '' }

test.each<
  [
    what: string,
    create: () => Promise<ApiResponse>,
    path: string,
    method: string,
    createdRecord: object,
    otherRecord: object,
  ]
>([
  [
    'growth record',
    () => saveGrowthRecord(feedingRecord),
    '/app-api/pet/growth',
    'POST',
    { ...feedingRecord, id: 9, metricDataList: [{ stringValue: '20' }] },
    { ...feedingRecord, id: 8, metricDataList: [{ stringValue: '10' }] },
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
    () => createFeedback(feedback),
    '/app-api/member/app/opinion-feedback',
    'GET',
    { id: 9, problemDesc: '灯不亮' },
    { id: 8, problemDesc: '很好' },
  ],
])('creates no second %s after a lost reply', async (_, create, path, method, createdRecord, otherRecord) => {
  const calls = stubBackend({
    [`POST ${path}/create`]: new Error(),
    [`${method} ${path}/page`]: { code: 0, data: { list: [otherRecord, createdRecord], total: 2 } },
    'GET /app-api/pet/photos/album-photos': { code: 0, data: { list: [], total: 0 } },
  })
  await expect(create()).rejects.toThrow()
  expect(await create()).toEqual({ code: 0, data: 9 })
  expect(calls.filter((call) => call.path.endsWith('/create'))).toHaveLength(1)
})
