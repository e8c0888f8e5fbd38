import { beforeEach, expect, test } from 'vitest'
import type { SentGrowthRecord, SentMetricValue } from '../../app/data/pets/growth'
import { startSharedBackend } from '../testing'

const CAT = 3
const FISH = 5
const backend = await startSharedBackend()
let token: string
beforeEach(async () => {
  token = (await backend.signIn('13800000001')).accessToken
})

const call = (path: string, body?: unknown, method?: string) =>
  backend.call(`/app-api/pet/${path}`, { token, body, method })
const createRecord = (changes = {}) => ({
  petId: CAT,
  eventTypeCode: 'play',
  occurredAt: '2020-02-03 08:30:00',
  photoUrls: [] as string[],
  videoUrls: [],
  metricDataList: [
    { metricCode: 'minutes', metricName: '活动时长', unit: '分钟', dataType: 'NUMBER', stringValue: '12' },
  ],
  ...changes,
})

test('adds photos of growth records to the pet’s album and removes them again, except those that the user has moved', async () => {
  const photosIn = async (albumId: number) => {
    const { data } = await call(`photos/album-photos?albumId=${albumId}&pageSize=100`)
    return data.list
      .map((photo: { photoUrl: string }) => photo.photoUrl)
      .filter((url: string) => url.startsWith('/new'))
  }
  const { list } = (await call(`album/page?petId=${CAT}`)).data
  const [automaticAlbumId, ownAlbumId] = [true, false].map(
    (kind) => list.find((album: { isAuto: boolean }) => album.isAuto === kind).id,
  )

  const { data: id } = await call('growth/create', createRecord({ photoUrls: ['/new/1', '/new/2', '/new/3'] }))
  expect(await photosIn(automaticAlbumId)).toEqual(['/new/3', '/new/2', '/new/1'])
  await call('growth/update', createRecord({ id, photoUrls: ['/new/1', '/new/3'] }), 'PUT')
  expect(await photosIn(automaticAlbumId)).toEqual(['/new/3', '/new/1'])

  const newestPhoto = (await call(`photos/album-photos?albumId=${automaticAlbumId}`)).data.list[0]
  await call('album-photos/update', { photoId: [newestPhoto.id], albumId: ownAlbumId }, 'PUT')
  await call(`growth/delete/${id}`, undefined, 'DELETE')
  expect([await photosIn(automaticAlbumId), await photosIn(ownAlbumId)]).toEqual([[], ['/new/3']])
  expect((await call('album/update', { id: automaticAlbumId, title: '我的' }, 'PUT')).code).not.toBe(0)
})

test('merges photos that two phones have changed', async () => {
  const { data: id } = await call('growth/create', createRecord({ photoUrls: ['/new/1', '/new/2'] }))
  const photoUrlsBefore = ['http://phone.example/new/1', 'http://phone.example/new/2']
  await call('growth/update', createRecord({ id, photoUrls: ['/new/1', '/new/3'], photoUrlsBefore }), 'PUT')
  await call('growth/update', createRecord({ id, photoUrls: [...photoUrlsBefore, '/new/4'], photoUrlsBefore }), 'PUT')
  expect((await call(`growth/detail/${id}`)).data.photoUrls).toEqual([photoUrlsBefore[0], '/new/4', '/new/3'])
})

test('returns sums and counts for each point of a chart, and an error for a period without records', async () => {
  const getChart = async (type: string, date: string, field = 'data') => {
    const { code, data } = await call('growth/get-chart', { petId: String(CAT), type, date })
    return code === 0 ? data[0].series[0][field] : code
  }
  await call('growth/create', createRecord())
  await call('growth/create', createRecord({ occurredAt: '2020-02-03 09:00:00' }))
  expect(await getChart('day', '2020-02-03')).toEqual([null, null, 24, null, null, null, null])
  expect(await getChart('day', '2020-02-03', 'counts')).toEqual([0, 0, 2, 0, 0, 0, 0])
  expect(await getChart('week', '2020-02-09')).toEqual([24, null, null, null, null, null, null])
  expect((await getChart('month', '2020-02-01')).length).toBe(29)
  expect((await getChart('year', '2020-01-01')).indexOf(24)).toBe(1)
  expect(await getChart('week', '2020-02-10')).toBe(400)
})

test('returns times without a time zone, as the user has entered them', async () => {
  const { list } = (await call('growth/page', { petId: CAT, pageSize: 100 })).data
  const times = (list as SentGrowthRecord[]).map(({ occurredAt }) => occurredAt)
  expect(times).toEqual(times.map(() => expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/)))
})

test('returns the weight of light animals in grams, also if an older app sends kilograms', async () => {
  const GECKO = 4
  const getWeightUnits = async (petCategoryId: number) => {
    const { data } = await call('app-growthtypes/page', { petCategoryId, pageSize: 100 })
    return data.list
      .filter(({ code }: { code: string }) => code === 'weight')
      .map(({ metrics }: { metrics: SentMetricValue[] }) => metrics[0]!.unit)
  }
  expect([await getWeightUnits(5), await getWeightUnits(8), await getWeightUnits(0)]).toEqual([['kg'], ['g'], ['kg']])

  const weight = { metricCode: 'weight', metricName: '体重', dataType: 'NUMBER', unit: 'kg', stringValue: '0.045' }
  await call('growth/create', createRecord({ petId: GECKO, eventTypeCode: 'weight', metricDataList: [weight] }))
  const { list } = (await call('growth/page', { petId: GECKO, pageSize: 100 })).data
  const weighed = (list as SentGrowthRecord[]).filter(({ eventTypeCode }) => eventTypeCode === 'weight')
  const weights = weighed.map(({ metricDataList: [value] }) => `${value!.stringValue} ${value!.unit}`)
  expect(weights).toEqual(['40 g', '45 g'])
})

test('converts the answer about a finished meal from an older app', async () => {
  const finished = { metricCode: 'finished', metricName: '全部吃完', dataType: 'BOOLEAN', stringValue: true }
  const { data: id } = await call('growth/create', createRecord({ eventTypeCode: 'food', metricDataList: [finished] }))
  const { data } = await call(`growth/detail/${id}`)
  expect(data.metricDataList).toMatchObject([{ metricName: '吃得怎样', stringValue: '全部吃完' }])
})

test.each([[[null]], ['x'], [[{ metricCode: 'weight', stringValue: {} }]]])(
  'refuses invalid measurements such as %o',
  async (metricDataList) => {
    expect((await call('growth/create', createRecord({ eventTypeCode: 'weight', metricDataList }))).code).toBe(400)
  },
)

test('lets only the owner read and change the records and albums of a pet', async () => {
  const stranger = (await backend.signIn('13800000002')).accessToken
  for (const [path, body] of [
    [`album/page?petId=${CAT}`],
    ['growth/page', { petId: CAT }],
    ['growth/create', createRecord()],
    ['photos/create', { albumId: 11, photoUrl: '/a.jpg' }],
  ] as [string, unknown?][]) {
    expect([path, (await backend.call(`/app-api/pet/${path}`, { token: stranger, body })).code]).toEqual([path, 404])
  }
  // A guest of the space can see the fish, but not its records.
  const { guest } = await backend.signInSampleUsers()
  const canRead = async (path: string, body?: unknown) =>
    (await backend.call(`/app-api/pet/${path}`, { token: guest, body })).code === 0
  const results = [
    canRead(`pet/get?id=${FISH}`),
    canRead(`album/page?petId=${FISH}`),
    canRead('growth/page', { petId: FISH }),
  ]
  expect(await Promise.all(results)).toEqual([true, false, false])
})
