import type { GrowthRecord, SentGrowthRecord, SentMetricValue } from '../../app/data/pets/growth'
import { PET } from '../../app/services/endpoints/pets'
import { getUrlPath, createGrowthAlbums } from './albums'
import { type RouteModule, type Input, NOT_POSSIBLE, ok, paginate, refuse, toRoutePath, GONE } from '../core/routes'
import { buildPosterPath } from '../core/video-posters'
import { createCharts } from './growth-charts'
import { findGrowthType, getGrowthTypes, convertOldMetricValues } from './growth-types'
import { createSpaceAccess, PETS, type Pet } from '../spaces/space-access'
import { createSampleRecords } from './sample-records'
import { defineTable } from '../core/store'

export interface StoredGrowthRecord extends Omit<
  SentGrowthRecord,
  'id' | 'petId' | 'photoUrlsBefore' | 'videoUrlsBefore'
> {
  id: number
  petId: number
  createTime: number
  /**
   * URLs of still pictures for the videos. Without them, the app uses the pictures that the backend creates from the
   * videos.
   */
  posterUrls?: string[]
  /**
   * True if an early version of the app has created the record. Replies then contain its photos and videos as JSON
   * text, as in that version.
   */
  isEarly?: boolean
}

export const GROWTH_RECORDS = defineTable<StoredGrowthRecord>('growth-records', createSampleRecords)

const DATE_TIME_PATTERN = /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/
const MAX_FILES = 9

function toGrowthRecord({ createTime, isEarly, ...record }: StoredGrowthRecord): GrowthRecord {
  const { photoUrls, videoUrls, posterUrls = videoUrls.map(buildPosterPath) } = record
  const growthRecord = {
    ...record,
    posterUrls,
    createTime,
    eventTypeIcon: findGrowthType(record.eventTypeCode)?.icon ?? '',
  }
  if (!isEarly) return growthRecord
  return { ...growthRecord, photoUrls: JSON.stringify(photoUrls), videoUrls: JSON.stringify(videoUrls) }
}

/**
 * Merges the photos or videos that a phone sends with the stored ones. The phone also sends the list that it had before
 * the user changed it. So only the changes of this user are applied, and those from other phones are kept. Without that
 * list, the sent files replace the stored ones.
 */
function mergeFileUrls(input: Input, name: 'photoUrls' | 'videoUrls', storedUrls: string[] = []): string[] {
  const sentUrls = input.textList(name)
  if (!input.has(`${name}Before`)) return sentUrls
  const createFileCheck = (urls: string[]) => {
    const paths = new Set(urls.map(getUrlPath))
    return (url: string) => paths.has(getUrlPath(url))
  }
  const [isSent, wasOnPhone, isStored] = [
    createFileCheck(sentUrls),
    createFileCheck(input.textList(`${name}Before`)),
    createFileCheck(storedUrls),
  ]
  return [
    ...sentUrls.filter((url) => isStored(url) || !wasOnPhone(url)),
    ...storedUrls.filter((url) => !isSent(url) && !wasOnPhone(url)),
  ]
}

/** Routes for growth records of a pet. Only its owner can use them. */
export const growth: RouteModule = ({ api, store, bus }) => {
  const table = store.open(GROWTH_RECORDS)
  const access = createSpaceAccess(store)
  const growthAlbums = createGrowthAlbums(store)

  for (const { id, petId, metricDataList } of table.filter((record) =>
    ['weight', 'food'].includes(record.eventTypeCode),
  )) {
    const values = convertOldMetricValues(metricDataList, store.open(PETS).get(petId)?.catatoryId)
    if (values.some((value, index) => value !== metricDataList[index])) table.update(id, { metricDataList: values })
  }

  function requireOwnRecord(userId: number, id: string) {
    const record = table.get(id) ?? refuse(GONE, '记录不存在或已被删除')
    access.requireOwnPet(userId, record.petId)
    return record
  }

  function readRecordContent(input: Input, pet: Pet, previousRecord?: StoredGrowthRecord) {
    const { code, name } =
      findGrowthType(input.text('eventTypeCode'), pet.catatoryId) ?? refuse(NOT_POSSIBLE, '请选择行为类型')
    const occurredAt = input.text('occurredAt')
    const sentValues = input.objectList('metricDataList') as unknown as SentMetricValue[]
    const metricDataList = convertOldMetricValues(sentValues, pet.catatoryId)
    const photoUrls = mergeFileUrls(input, 'photoUrls', previousRecord?.photoUrls)
    if (!DATE_TIME_PATTERN.test(occurredAt)) refuse(NOT_POSSIBLE, '请选择时间')
    if (!metricDataList.length) refuse(NOT_POSSIBLE, '请至少填写一项')
    if (photoUrls.length > MAX_FILES) refuse(NOT_POSSIBLE, `最多只能上传${MAX_FILES}张图片`)
    const videoUrls = mergeFileUrls(input, 'videoUrls', previousRecord?.videoUrls)
    if (videoUrls.length > MAX_FILES) refuse(NOT_POSSIBLE, `最多只能上传${MAX_FILES}个视频`)
    return { eventTypeCode: code, eventTypeName: name, occurredAt, photoUrls, videoUrls, metricDataList }
  }

  /** Returns the records from one time to another, including both, latest first. */
  const getRecordsBetween = (petId: number, start: string, end: string) =>
    table
      .where('petId', petId)
      .filter(({ occurredAt }) => (!start || occurredAt >= start) && (!end || occurredAt <= end))
      .sort((a, b) => Number(a.occurredAt < b.occurredAt) - Number(a.occurredAt > b.occurredAt) || b.id - a.id)

  api.post(PET.GROWTH_TYPE, ({ input }) => {
    const types = getGrowthTypes(input.number('petCategoryId'))
    return ok(
      paginate(
        types.map(({ categories: _, ...type }) => type),
        input,
      ),
    )
  })

  api.post(PET.GROWTH_CREATE, ({ user, input }) => {
    const pet = access.requireOwnPet(user.id, input.text('petId'))
    const { id, photoUrls } = table.add({ ...readRecordContent(input, pet), petId: pet.id, createTime: Date.now() })
    growthAlbums.updateRecordPhotos(pet.id, id, [], photoUrls)
    return ok(id)
  })

  api.put(PET.GROWTH_UPDATE, ({ user, input }) => {
    const previousRecord = requireOwnRecord(user.id, input.text('id'))
    const content = readRecordContent(input, access.requireOwnPet(user.id, previousRecord.petId), previousRecord)
    const hasSameVideos = content.videoUrls.join() === previousRecord.videoUrls.join()
    table.update(previousRecord.id, { ...content, isEarly: false, ...(!hasSameVideos && { posterUrls: undefined }) })
    growthAlbums.updateRecordPhotos(
      previousRecord.petId,
      previousRecord.id,
      previousRecord.photoUrls,
      content.photoUrls,
    )
    return ok(true)
  })

  api.get(toRoutePath(PET.GROWTH_DETAIL), ({ user, input }) =>
    ok(toGrowthRecord(requireOwnRecord(user.id, input.text('id')))),
  )

  api.delete(toRoutePath(PET.GROWTH_DELETE), ({ user, input }) => {
    const { id, petId, photoUrls } = requireOwnRecord(user.id, input.text('id'))
    growthAlbums.updateRecordPhotos(petId, id, photoUrls, [])
    table.remove(id)
    return ok(true)
  })

  api.post(PET.GROWTH_PAGE, ({ user, input }) => {
    const { id } = access.requireOwnPet(user.id, input.text('petId'))
    const { list, total } = paginate(getRecordsBetween(id, input.text('startTime'), input.text('endTime')), input)
    return ok({ list: list.map(toGrowthRecord), total })
  })

  api.post(PET.GROWTH_GET_CHART, ({ user, input }, reply) => {
    const { id } = access.requireOwnPet(user.id, input.text('petId'))
    const charts = createCharts(table.where('petId', id), input.text('type'), input.text('date'))
    if (charts.length) return ok(charts)
    reply.code(400)
    return { code: 400, message: '图表信息不存在' }
  })

  bus.on('pet-removed', (petId) => {
    for (const record of table.where('petId', petId)) table.remove(record.id)
  })
}
