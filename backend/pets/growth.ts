import type { GrowthRecord, SentGrowthRecord, SentMetricValue } from '../../app/data/pets/growth'
import { PET } from '../../app/services/endpoints/pets'
import { fileOf, recordAlbumsOf } from './albums'
import { type Area, type Input, NOT_POSSIBLE, ok, pageOf, refuse, route, GONE } from '../core/area'
import { posterOf } from '../core/film-posters'
import { composeCharts } from './growth-charts'
import { growthTypeOf, growthTypesFor, inTodaysForm } from './growth-types'
import { createSpaceAccess, PETS, type Pet } from '../spaces/space-access'
import { sampleRecords } from './sample-moments'
import { defineTable } from '../core/store'

export interface KeptRecord extends Omit<SentGrowthRecord, 'id' | 'petId' | 'photoUrlsBefore' | 'videoUrlsBefore'> {
  id: number
  petId: number
  createTime: number
  /** Still pictures of the films, where they are not made from them. */
  posterUrls?: string[]
  /** Written by an early version of the app: told as that one wrote it. */
  isEarly?: boolean
}

export const RECORDS = defineTable<KeptRecord>('growth-records', sampleRecords)

const MOMENT = /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/
const MOST_PHOTOS = 9

function recordOf({ createTime, isEarly, ...record }: KeptRecord): GrowthRecord {
  const { photoUrls, videoUrls, posterUrls = videoUrls.map(posterOf) } = record
  const told = { ...record, posterUrls, createTime, eventTypeIcon: growthTypeOf(record.eventTypeCode)?.icon ?? '' }
  if (!isEarly) return told
  return { ...told, photoUrls: JSON.stringify(photoUrls), videoUrls: JSON.stringify(videoUrls) }
}

/**
 * The list of files that a phone sends, with what others have added to the record and without what they have removed
 * since the phone read it. A phone that does not tell what it read replaces the list.
 */
function filesOf(input: Input, name: 'photoUrls' | 'videoUrls', now: string[] = []): string[] {
  const sent = input.texts(name)
  if (!input.has(`${name}Before`)) return sent
  const isIn = (urls: string[]) => {
    const files = new Set(urls.map(fileOf))
    return (url: string) => files.has(fileOf(url))
  }
  const [isSent, wasKnown, isThere] = [isIn(sent), isIn(input.texts(`${name}Before`)), isIn(now)]
  return [
    ...sent.filter((url) => isThere(url) || !wasKnown(url)),
    ...now.filter((url) => !isSent(url) && !wasKnown(url)),
  ]
}

/** What happened in a pet's life, and how it grew: for its owner alone. */
export const growth: Area = ({ api, store, bus }) => {
  const all = store.open(RECORDS)
  const access = createSpaceAccess(store)
  const albums = recordAlbumsOf(store)

  for (const { id, petId, metricDataList } of all.filter((one) => ['weight', 'food'].includes(one.eventTypeCode))) {
    const values = inTodaysForm(metricDataList, store.open(PETS).get(petId)?.catatoryId)
    if (values.some((value, place) => value !== metricDataList[place])) all.update(id, { metricDataList: values })
  }

  function ownRecord(userId: number, id: string) {
    const found = all.get(id) ?? refuse(GONE, '记录不存在或已被删除')
    access.requireOwnPet(userId, found.petId)
    return found
  }

  function contentOf(input: Input, pet: Pet, before?: KeptRecord) {
    const { code, name } =
      growthTypeOf(input.text('eventTypeCode'), pet.catatoryId) ?? refuse(NOT_POSSIBLE, '请选择行为类型')
    const occurredAt = input.text('occurredAt')
    const sent = input.records('metricDataList') as unknown as SentMetricValue[]
    const metricDataList = inTodaysForm(sent, pet.catatoryId)
    const photoUrls = filesOf(input, 'photoUrls', before?.photoUrls)
    if (!MOMENT.test(occurredAt)) refuse(NOT_POSSIBLE, '请选择时间')
    if (!metricDataList.length) refuse(NOT_POSSIBLE, '请至少填写一项')
    if (photoUrls.length > MOST_PHOTOS) refuse(NOT_POSSIBLE, `最多只能上传${MOST_PHOTOS}张图片`)
    const videoUrls = filesOf(input, 'videoUrls', before?.videoUrls)
    if (videoUrls.length > MOST_PHOTOS) refuse(NOT_POSSIBLE, `最多只能上传${MOST_PHOTOS}个视频`)
    return { eventTypeCode: code, eventTypeName: name, occurredAt, photoUrls, videoUrls, metricDataList }
  }

  /** A pet's records from one moment to another, both included; the latest first. */
  const between = (petId: number, start: string, end: string) =>
    all
      .where('petId', petId)
      .filter(({ occurredAt }) => (!start || occurredAt >= start) && (!end || occurredAt <= end))
      .sort((a, b) => Number(a.occurredAt < b.occurredAt) - Number(a.occurredAt > b.occurredAt) || b.id - a.id)

  api.post(PET.GROWTH_TYPE, ({ input }) => {
    const types = growthTypesFor(input.number('petCategoryId'))
    return ok(
      pageOf(
        types.map(({ categories: _, ...type }) => type),
        input,
      ),
    )
  })

  api.post(PET.GROWTH_CREATE, ({ user, input }) => {
    const pet = access.requireOwnPet(user.id, input.text('petId'))
    const { id, photoUrls } = all.add({ ...contentOf(input, pet), petId: pet.id, createTime: Date.now() })
    albums.follow(pet.id, id, [], photoUrls)
    return ok(id)
  })

  api.put(PET.GROWTH_UPDATE, ({ user, input }) => {
    const before = ownRecord(user.id, input.text('id'))
    const content = contentOf(input, access.requireOwnPet(user.id, before.petId), before)
    const keepsFilms = content.videoUrls.join() === before.videoUrls.join()
    all.update(before.id, { ...content, isEarly: false, ...(!keepsFilms && { posterUrls: undefined }) })
    albums.follow(before.petId, before.id, before.photoUrls, content.photoUrls)
    return ok(true)
  })

  api.get(route(PET.GROWTH_DETAIL), ({ user, input }) => ok(recordOf(ownRecord(user.id, input.text('id')))))

  api.delete(route(PET.GROWTH_DELETE), ({ user, input }) => {
    const { id, petId, photoUrls } = ownRecord(user.id, input.text('id'))
    albums.follow(petId, id, photoUrls, [])
    all.remove(id)
    return ok(true)
  })

  api.post(PET.GROWTH_PAGE, ({ user, input }) => {
    const { id } = access.requireOwnPet(user.id, input.text('petId'))
    const { list, total } = pageOf(between(id, input.text('startTime'), input.text('endTime')), input)
    return ok({ list: list.map(recordOf), total })
  })

  api.post(PET.GROWTH_GET_CHART, ({ user, input }, reply) => {
    const { id } = access.requireOwnPet(user.id, input.text('petId'))
    const charts = composeCharts(all.where('petId', id), input.text('type'), input.text('date'))
    if (charts.length) return ok(charts)
    reply.code(400)
    return { code: 400, message: '图表信息不存在' }
  })

  bus.on('pet-removed', (petId) => {
    for (const one of all.where('petId', petId)) all.remove(one.id)
  })
}
