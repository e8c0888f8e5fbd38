import type { SentMetricValue } from '../../app/data/pets/growth'
import type { Album, Photo } from './albums'
import type { StoredGrowthRecord } from './growth'
import { getGrowthTypes } from './growth-types'

/*
 * Albums and growth records for the pets of 小林, a sample user. The cat 年糕 has records for more than a year, the
 * others only a few.
 */

const NIANGAO = 3
const MOCHA = 4
const PAOPAO = 5
const KELE = 7

/** Category of each pet, by its id. */
const CATEGORY_BY_PET: Record<number, number> = { [NIANGAO]: 5, [MOCHA]: 4, [PAOPAO]: 1, [KELE]: 6 }

const HOUR = 3_600_000
const DAY = 24 * HOUR

const buildMomentUrl = (name: string) => `/static/sample/moment/${name}.jpg`
const buildPhotoUrl = (name: string) => `/static/sample/photo/${name}.jpg`

const toTwoDigits = (value: number) => String(value).padStart(2, '0')
function formatTime(time: number) {
  const date = new Date(time)
  const dayText = [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(toTwoDigits).join('-')
  return `${dayText} ${toTwoDigits(date.getHours())}:${toTwoDigits(date.getMinutes())}:00`
}

/**
 * Returns the time at an hour of a past day. An hour that is still in the future today is replaced by a time a few
 * minutes ago.
 */
function getPastTime(daysAgo: number, hour: number) {
  const midnight = new Date(Date.now() - daysAgo * DAY).setHours(0, 0, 0, 0)
  return Math.min(midnight + hour * HOUR, Date.now() - (24 - hour) * 60_000)
}

function createRecord(
  id: number,
  petId: number,
  time: number,
  code: string,
  values: Record<string, string | number | true>,
  otherFields: Partial<StoredGrowthRecord> = {},
): StoredGrowthRecord {
  const type = getGrowthTypes(CATEGORY_BY_PET[petId]).find((type) => type.code === code)!
  const metricDataList = type.metrics
    .filter(({ metricCode }) => metricCode in values)
    .map(({ metricCode, metricName, unit, dataType }): SentMetricValue => ({
      metricCode,
      metricName,
      stringValue: values[metricCode]!,
      unit,
      dataType,
      typeCode: code,
      typeName: type.name,
    }))
  return {
    id,
    petId,
    eventTypeCode: code,
    eventTypeName: type.name,
    occurredAt: formatTime(time),
    photoUrls: [],
    videoUrls: [],
    metricDataList,
    createTime: time,
    ...otherFields,
  }
}

/** Weight of the cat in kilograms, once a month from kitten to adult. */
const WEIGHTS = [3.1, 3.4, 3.6, 3.9, 4.1, 4.2, 4.4, 4.5, 4.7, 4.8, 4.8, 4.9, 5, 5.1, 5.1, 5.2, 5.3, 5.2]

type SampleMoment = [
  id: number,
  daysAgo: number,
  hour: number,
  code: string,
  values: Record<string, string>,
  photo: string,
]
const MOMENTS: SampleMoment[] = [
  [201, 2, 15.5, 'moment', { words: '在院子里追了一下午蝴蝶' }, 'spring'],
  [202, 5, 20, 'play', { minutes: '18', toy: '逗猫棒' }, 'tower'],
  [203, 9, 10, 'bath', { care: '洗澡,剪指甲' }, 'bath'],
  [204, 13, 21, 'moment', { words: '又在看鱼，一看就是半小时' }, 'tank'],
  [205, 24, 7.5, 'food', { food: '主粮', amount: '40', finished: '全部吃完' }, 'dinner'],
  [206, 38, 22.5, 'moment', { words: '等我回家' }, 'night'],
  [207, 61, 14, 'rest', { hours: '6.5', place: '沙发正中间' }, 'sofa'],
  [208, 96, 11, 'moment', { words: '阳台晒太阳，向日葵比它还高' }, 'balcony'],
  [209, 150, 9, 'moment', { words: '第一次见到雪' }, 'snow'],
  [210, 221, 19, 'moment', { words: '四岁啦' }, 'birthday'],
]

export const createSampleRecords = (): StoredGrowthRecord[] => [
  ...WEIGHTS.map((weight, index) =>
    createRecord(101 + index, NIANGAO, getPastTime((WEIGHTS.length - 1 - index) * 30 + 1, 9), 'weight', { weight }),
  ),
  ...MOMENTS.map(([id, daysAgo, hour, code, values, name]) =>
    createRecord(id, NIANGAO, getPastTime(daysAgo, hour), code, values, {
      photoUrls: [buildMomentUrl(name)],
      isEarly: daysAgo > 60,
    }),
  ),
  ...[1, 2, 3, 4, 6, 7, 10, 12].map((daysAgo, index) =>
    createRecord(301 + index, NIANGAO, getPastTime(daysAgo, 18 + (index % 3)), 'play', {
      minutes: String(12 + ((index * 7) % 23)),
      toy: '毛线球',
    }),
  ),
  ...[1, 3, 6, 8, 11].map((daysAgo, index) =>
    createRecord(321 + index, NIANGAO, getPastTime(daysAgo, 16), 'outdoor', {
      minutes: String(20 + ((index * 11) % 30)),
    }),
  ),
  createRecord(341, NIANGAO, getPastTime(33, 10.5), 'doctor', {
    reason: '年度体检',
    advice: '一切正常，少吃零食',
    cost: '460',
  }),
  createRecord(342, NIANGAO, getPastTime(40, 10), 'vaccine', { kind: '体内驱虫,体外驱虫' }),

  createRecord(401, NIANGAO, getPastTime(0, 8), 'food', { food: '冻干', amount: '45', finished: '全部吃完' }),
  createRecord(402, NIANGAO, getPastTime(0, 12.5), 'weight', { weight: 5.2 }),
  createRecord(403, NIANGAO, getPastTime(0, 16), 'outdoor', { minutes: '35', left: '16:00' }),
  createRecord(
    404,
    NIANGAO,
    getPastTime(0, 19.7),
    'play',
    { minutes: '25', toy: '毛线球' },
    {
      photoUrls: [buildMomentUrl('yarn'), buildMomentUrl('tower')],
      videoUrls: ['/sample-clips/cat.mp4'],
      posterUrls: [buildMomentUrl('box')],
    },
  ),

  createRecord(
    501,
    MOCHA,
    getPastTime(3, 21),
    'shed',
    { whole: true, days: '2' },
    { photoUrls: [buildPhotoUrl('lizard-basking')] },
  ),
  createRecord(502, MOCHA, getPastTime(20, 10), 'weight', { weight: 40 }),
  createRecord(
    503,
    PAOPAO,
    getPastTime(6, 9),
    'size',
    { length: '9.5' },
    { photoUrls: [buildPhotoUrl('fish-in-the-morning')] },
  ),
  createRecord(
    504,
    KELE,
    getPastTime(4, 17),
    'outdoor',
    { minutes: '55', distance: '3.2' },
    { photoUrls: [buildPhotoUrl('dog-in-the-park')] },
  ),
]

const YARD = 11
const PRIVATE = 13
const createAlbum = (id: number, petId: number, title: string, isAuto = false): Album => ({
  id,
  petId,
  title,
  description: '',
  isAuto,
  coverPhotoId: null,
})

export const createSampleAlbums = (): Album[] => [
  createAlbum(YARD, NIANGAO, '春天的院子'),
  createAlbum(12, NIANGAO, '成长轨迹', true),
  createAlbum(PRIVATE, NIANGAO, '在家的日子'),
  createAlbum(14, MOCHA, '成长轨迹', true),
  createAlbum(15, PAOPAO, '成长轨迹', true),
  createAlbum(16, KELE, '成长轨迹', true),
  createAlbum(17, KELE, '狗朋友'),
]

const createPhoto = (id: number, petId: number, albumId: number, photoUrl: string, daysAgo: number): Photo => ({
  id,
  petId,
  albumId,
  photoUrl,
  createTime: getPastTime(daysAgo, 12),
})

export const createSamplePhotos = (): Photo[] => [
  ...['balcony', 'closeup', 'cherry', 'spring'].map((name, index) =>
    createPhoto(1 + index, NIANGAO, YARD, buildMomentUrl(name), 5 - index),
  ),
  ...['sofa', 'box', 'night', 'dinner', 'tank', 'bath'].map((name, index) =>
    createPhoto(11 + index, NIANGAO, PRIVATE, buildMomentUrl(name), 90 - index * 9),
  ),
  createPhoto(31, KELE, 17, buildPhotoUrl('dogs-meeting'), 12),
  ...createSampleRecords().flatMap(({ id, petId, photoUrls, createTime }) =>
    photoUrls.map((photoUrl, index) => ({
      id: id * 10 + index,
      petId,
      albumId: createSampleAlbums().find((album) => album.petId === petId && album.isAuto)!.id,
      photoUrl,
      createTime,
      recordId: id,
    })),
  ),
]
