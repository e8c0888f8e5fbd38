import type { SentMetricValue } from '../../app/data/pets/growth'
import type { Album, Photo } from './albums'
import type { KeptRecord } from './growth'
import { growthTypesFor } from './growth-types'

/*
 * The albums and growth records of 小林's animals. 年糕 has years of them; of the others there are a few.
 */

const NIANGAO = 3
const MOCHA = 4
const PAOPAO = 5
const KELE = 7

/** Their categories. */
const KINDS: Record<number, number> = { [NIANGAO]: 5, [MOCHA]: 4, [PAOPAO]: 1, [KELE]: 6 }

const HOUR = 3_600_000
const DAY = 24 * HOUR

const moment = (name: string) => `/static/sample/moment/${name}.jpg`
const photo = (name: string) => `/static/sample/photo/${name}.jpg`

const two = (part: number) => String(part).padStart(2, '0')
function written(time: number) {
  const at = new Date(time)
  const day = [at.getFullYear(), at.getMonth() + 1, at.getDate()].map(two).join('-')
  return `${day} ${two(at.getHours())}:${two(at.getMinutes())}:00`
}

/** An hour of a day so many days ago. What would be still to come today has just happened. */
function on(daysAgo: number, hour: number) {
  const midnight = new Date(Date.now() - daysAgo * DAY).setHours(0, 0, 0, 0)
  return Math.min(midnight + hour * HOUR, Date.now() - (24 - hour) * 60_000)
}

function record(
  id: number,
  petId: number,
  time: number,
  code: string,
  values: Record<string, string | number | true>,
  more: Partial<KeptRecord> = {},
): KeptRecord {
  const type = growthTypesFor(KINDS[petId]).find((one) => one.code === code)!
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
    occurredAt: written(time),
    photoUrls: [],
    videoUrls: [],
    metricDataList,
    createTime: time,
    ...more,
  }
}

/** From kitten to cat: kilograms, one weighing a month, the newest last. */
const WEIGHTS = [3.1, 3.4, 3.6, 3.9, 4.1, 4.2, 4.4, 4.5, 4.7, 4.8, 4.8, 4.9, 5, 5.1, 5.1, 5.2, 5.3, 5.2]

type Moment = [id: number, daysAgo: number, hour: number, code: string, values: Record<string, string>, photo: string]
const MOMENTS: Moment[] = [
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

export const sampleRecords = (): KeptRecord[] => [
  ...WEIGHTS.map((weight, place) =>
    record(101 + place, NIANGAO, on((WEIGHTS.length - 1 - place) * 30 + 1, 9), 'weight', { weight }),
  ),
  ...MOMENTS.map(([id, daysAgo, hour, code, values, name]) =>
    record(id, NIANGAO, on(daysAgo, hour), code, values, { photoUrls: [moment(name)], isEarly: daysAgo > 60 }),
  ),
  ...[1, 2, 3, 4, 6, 7, 10, 12].map((daysAgo, place) =>
    record(301 + place, NIANGAO, on(daysAgo, 18 + (place % 3)), 'play', {
      minutes: String(12 + ((place * 7) % 23)),
      toy: '毛线球',
    }),
  ),
  ...[1, 3, 6, 8, 11].map((daysAgo, place) =>
    record(321 + place, NIANGAO, on(daysAgo, 16), 'outdoor', { minutes: String(20 + ((place * 11) % 30)) }),
  ),
  record(341, NIANGAO, on(33, 10.5), 'doctor', { reason: '年度体检', advice: '一切正常，少吃零食', cost: '460' }),
  record(342, NIANGAO, on(40, 10), 'vaccine', { kind: '体内驱虫,体外驱虫' }),

  record(401, NIANGAO, on(0, 8), 'food', { food: '冻干', amount: '45', finished: '全部吃完' }),
  record(402, NIANGAO, on(0, 12.5), 'weight', { weight: 5.2 }),
  record(403, NIANGAO, on(0, 16), 'outdoor', { minutes: '35', left: '16:00' }),
  record(
    404,
    NIANGAO,
    on(0, 19.7),
    'play',
    { minutes: '25', toy: '毛线球' },
    {
      photoUrls: [moment('yarn'), moment('tower')],
      videoUrls: ['/sample-clips/cat.mp4'],
      posterUrls: [moment('box')],
    },
  ),

  record(501, MOCHA, on(3, 21), 'shed', { whole: true, days: '2' }, { photoUrls: [photo('lizard-basking')] }),
  record(502, MOCHA, on(20, 10), 'weight', { weight: 40 }),
  record(503, PAOPAO, on(6, 9), 'size', { length: '9.5' }, { photoUrls: [photo('fish-in-the-morning')] }),
  record(
    504,
    KELE,
    on(4, 17),
    'outdoor',
    { minutes: '55', distance: '3.2' },
    { photoUrls: [photo('dog-in-the-park')] },
  ),
]

const YARD = 11
const PRIVATE = 13
const album = (id: number, petId: number, title: string, isAuto = false): Album => ({
  id,
  petId,
  title,
  description: '',
  isAuto,
  coverPhotoId: null,
})

export const sampleAlbums = (): Album[] => [
  album(YARD, NIANGAO, '春天的院子'),
  album(12, NIANGAO, '成长轨迹', true),
  album(PRIVATE, NIANGAO, '在家的日子'),
  album(14, MOCHA, '成长轨迹', true),
  album(15, PAOPAO, '成长轨迹', true),
  album(16, KELE, '成长轨迹', true),
  album(17, KELE, '狗朋友'),
]

const picture = (id: number, petId: number, albumId: number, photoUrl: string, daysAgo: number): Photo => ({
  id,
  petId,
  albumId,
  photoUrl,
  createTime: on(daysAgo, 12),
})

export const samplePhotos = (): Photo[] => [
  ...['balcony', 'closeup', 'cherry', 'spring'].map((name, place) =>
    picture(1 + place, NIANGAO, YARD, moment(name), 5 - place),
  ),
  ...['sofa', 'box', 'night', 'dinner', 'tank', 'bath'].map((name, place) =>
    picture(11 + place, NIANGAO, PRIVATE, moment(name), 90 - place * 9),
  ),
  picture(31, KELE, 17, photo('dogs-meeting'), 12),
  ...sampleRecords().flatMap(({ id, petId, photoUrls, createTime }) =>
    photoUrls.map((photoUrl, place) => ({
      id: id * 10 + place,
      petId,
      albumId: sampleAlbums().find((one) => one.petId === petId && one.isAuto)!.id,
      photoUrl,
      createTime,
      recordId: id,
    })),
  ),
]
