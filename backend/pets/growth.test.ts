import { beforeEach, expect, test } from 'vitest'
import type { SentGrowthRecord, SentMetricValue } from '../../app/data/pets/growth'
import { sampleBackend } from '../testing'

const CAT = 3
const FISH = 5
const backend = await sampleBackend()
let token: string
beforeEach(async () => {
  token = (await backend.signIn('13800000001')).accessToken
})

const call = (path: string, body?: unknown, method?: string) =>
  backend.call(`/app-api/pet/${path}`, { token, body, method })
const record = (more = {}) => ({
  petId: CAT,
  eventTypeCode: 'play',
  occurredAt: '2020-02-03 08:30:00',
  photoUrls: [] as string[],
  videoUrls: [],
  metricDataList: [
    { metricCode: 'minutes', metricName: '活动时长', unit: '分钟', dataType: 'NUMBER', stringValue: '12' },
  ],
  ...more,
})

test('the pet’s own album follows its records, but leaves the user what was moved out of it', async () => {
  const photosIn = async (albumId: number) => {
    const { data } = await call(`photos/album-photos?albumId=${albumId}&pageSize=100`)
    return data.list
      .map((photo: { photoUrl: string }) => photo.photoUrl)
      .filter((url: string) => url.startsWith('/new'))
  }
  const { list } = (await call(`album/page?petId=${CAT}`)).data
  const [auto, own] = [true, false].map((kind) => list.find((one: { isAuto: boolean }) => one.isAuto === kind).id)

  const { data: id } = await call('growth/create', record({ photoUrls: ['/new/1', '/new/2', '/new/3'] }))
  expect(await photosIn(auto)).toEqual(['/new/3', '/new/2', '/new/1'])
  await call('growth/update', record({ id, photoUrls: ['/new/1', '/new/3'] }), 'PUT')
  expect(await photosIn(auto)).toEqual(['/new/3', '/new/1'])

  const newest = (await call(`photos/album-photos?albumId=${auto}`)).data.list[0]
  await call('album-photos/update', { photoId: [newest.id], albumId: own }, 'PUT')
  await call(`growth/delete/${id}`, undefined, 'DELETE')
  expect([await photosIn(auto), await photosIn(own)]).toEqual([[], ['/new/3']])
  expect((await call('album/update', { id: auto, title: '我的' }, 'PUT')).code).not.toBe(0)
})

test('a change that arrives late leaves what another phone has done to the photos', async () => {
  const { data: id } = await call('growth/create', record({ photoUrls: ['/new/1', '/new/2'] }))
  const photoUrlsBefore = ['http://phone.example/new/1', 'http://phone.example/new/2']
  await call('growth/update', record({ id, photoUrls: ['/new/1', '/new/3'], photoUrlsBefore }), 'PUT')
  await call('growth/update', record({ id, photoUrls: [...photoUrlsBefore, '/new/4'], photoUrlsBefore }), 'PUT')
  expect((await call(`growth/detail/${id}`)).data.photoUrls).toEqual([photoUrlsBefore[0], '/new/4', '/new/3'])
})

test('charts put what was recorded in its place and tell how often; a period without any says so', async () => {
  const chart = async (type: string, date: string, part = 'data') => {
    const { code, data } = await call('growth/get-chart', { petId: String(CAT), type, date })
    return code === 0 ? data[0].series[0][part] : code
  }
  await call('growth/create', record())
  await call('growth/create', record({ occurredAt: '2020-02-03 09:00:00' }))
  expect(await chart('day', '2020-02-03')).toEqual([null, null, 24, null, null, null, null])
  expect(await chart('day', '2020-02-03', 'counts')).toEqual([0, 0, 2, 0, 0, 0, 0])
  expect(await chart('week', '2020-02-09')).toEqual([24, null, null, null, null, null, null])
  expect((await chart('month', '2020-02-01')).length).toBe(29)
  expect((await chart('year', '2020-01-01')).indexOf(24)).toBe(1)
  expect(await chart('week', '2020-02-10')).toBe(400)
})

test('every record tells its moment in the words in which it was written: the phone may stand in another time zone', async () => {
  const { list } = (await call('growth/page', { petId: CAT, pageSize: 100 })).data
  const moments = (list as SentGrowthRecord[]).map(({ occurredAt }) => occurredAt)
  expect(moments).toEqual(moments.map(() => expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/)))
})

test('light animals are weighed in grams, also by a phone that still sends kilograms', async () => {
  const GECKO = 4
  const weightIn = async (petCategoryId: number) => {
    const { data } = await call('app-growthtypes/page', { petCategoryId, pageSize: 100 })
    return data.list
      .filter(({ code }: { code: string }) => code === 'weight')
      .map(({ metrics }: { metrics: SentMetricValue[] }) => metrics[0]!.unit)
  }
  expect([await weightIn(5), await weightIn(8), await weightIn(0)]).toEqual([['kg'], ['g'], ['kg']])

  const weight = { metricCode: 'weight', metricName: '体重', dataType: 'NUMBER', unit: 'kg', stringValue: '0.045' }
  await call('growth/create', record({ petId: GECKO, eventTypeCode: 'weight', metricDataList: [weight] }))
  const { list } = (await call('growth/page', { petId: GECKO, pageSize: 100 })).data
  const weighed = (list as SentGrowthRecord[]).filter(({ eventTypeCode }) => eventTypeCode === 'weight')
  const written = weighed.map(({ metricDataList: [value] }) => `${value!.stringValue} ${value!.unit}`)
  expect(written).toEqual(['40 g', '45 g'])
})

test('how a meal went is told by a phone that only asks whether it was eaten up, too', async () => {
  const finished = { metricCode: 'finished', metricName: '全部吃完', dataType: 'BOOLEAN', stringValue: true }
  const { data: id } = await call('growth/create', record({ eventTypeCode: 'food', metricDataList: [finished] }))
  const { data } = await call(`growth/detail/${id}`)
  expect(data.metricDataList).toMatchObject([{ metricName: '吃得怎样', stringValue: '全部吃完' }])
})

test.each([[[null]], ['x'], [[{ metricCode: 'weight', stringValue: {} }]]])(
  'measurements like %o never get into a record, where the next start would stumble over them',
  async (metricDataList) => {
    expect((await call('growth/create', record({ eventTypeCode: 'weight', metricDataList }))).code).toBe(400)
  },
)

test('others neither see nor change a pet’s records and albums', async () => {
  const stranger = (await backend.signIn('13800000002')).accessToken
  for (const [path, body] of [
    [`album/page?petId=${CAT}`],
    ['growth/page', { petId: CAT }],
    ['growth/create', record()],
    ['photos/create', { albumId: 11, photoUrl: '/a.jpg' }],
  ] as [string, unknown?][]) {
    expect([path, (await backend.call(`/app-api/pet/${path}`, { token: stranger, body })).code]).toEqual([path, 404])
  }
  // A guest of its space knows the fish, not its life.
  const { guest } = await backend.signInSamples()
  const see = async (path: string, body?: unknown) =>
    (await backend.call(`/app-api/pet/${path}`, { token: guest, body })).code === 0
  const seen = [see(`pet/get?id=${FISH}`), see(`album/page?petId=${FISH}`), see('growth/page', { petId: FISH })]
  expect(await Promise.all(seen)).toEqual([true, false, false])
})
