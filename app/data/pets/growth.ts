import { PET } from '../../services/endpoints/pets'
import { fillPath } from '../../services/fill-path'
import { treatGoneAsDeleted, type ApiResponse, type PageQuery, type PageResult } from '../../services/reply'
import { request } from '../../services/request'
import type { GrowthMetricDef, StoredMetricValue } from './growth-fields'
import { createOnce } from '../general/create-once'
import { formatTime, parseTime, type Span, type Time } from '../general/time-labels'

/** What a pet did or how it measured, and what a record of it asks for. */
export interface BehaviorType {
  code: string
  name: string
  icon: string
  metrics?: GrowthMetricDef[]
}

/** The backend tells a list of addresses as such, as its JSON text, or as a text with addresses in it. */
type StoredUrls = string[] | string | null

/** A value as it stands in a record. */
interface GrowthMetricValue extends StoredMetricValue {
  metricName: string
  dataType?: string
  unit?: string | null
  jsonValue?: string | null
}

/** A value as it is sent. */
export interface SentMetricValue {
  metricCode: string
  metricName: string
  stringValue: string | number | true
  unit?: string | null
  dataType: string
  typeCode: string
  typeName: string
}

export interface GrowthRecord {
  id: number
  eventTypeCode: string
  eventTypeName: string
  eventTypeIcon?: string
  /** When it happened. */
  occurredAt?: Time
  createTime?: Time
  createdAt?: Time
  photoUrls: StoredUrls
  videoUrls: StoredUrls
  /** Still pictures of the films, in their order; or one for all. */
  posterUrls?: StoredUrls
  posterUrl?: string
  /** Its day, in words. */
  date?: string
  metricDataList?: GrowthMetricValue[] | null
}

export interface SentGrowthRecord {
  /** Only in a change. */
  id?: number
  petId: string | number
  eventTypeCode: string
  eventTypeName: string
  /** YYYY-MM-DD HH:mm:ss */
  occurredAt: string
  photoUrls: string[]
  videoUrls: string[]
  /** Only in a change: both lists as this phone last read them. What others have changed since stays. */
  photoUrlsBefore?: string[]
  videoUrlsBefore?: string[]
  metricDataList: SentMetricValue[]
}

export const listBehaviorTypes = (petCategoryId: string) =>
  request<PageResult<BehaviorType>>({
    url: PET.GROWTH_TYPE,
    method: 'POST',
    data: { pageNo: 1, pageSize: 50, petCategoryId, isActive: 1 },
  })

export const getGrowthRecord = (id: string) => request<GrowthRecord>({ url: fillPath(PET.GROWTH_DETAIL, { id }) })

type Content = Pick<GrowthRecord, 'eventTypeCode' | 'metricDataList' | 'photoUrls' | 'videoUrls'>
/** As a text that can be compared. */
const contentOf = ({ eventTypeCode, metricDataList, photoUrls, videoUrls }: Content) =>
  [eventTypeCode, metricDataList?.map(({ stringValue }) => stringValue), urlsIn(photoUrls), urlsIn(videoUrls)].join('|')

/** A record with an id takes the place of the one that has it. */
export function saveGrowthRecord(record: SentGrowthRecord): Promise<ApiResponse> {
  if (record.id) return request({ url: PET.GROWTH_UPDATE, method: 'PUT', data: record })
  const moment = parseTime(record.occurredAt)!
  return createOnce({
    kind: 'growth_record',
    record,
    create: () => request<number>({ url: PET.GROWTH_CREATE, method: 'POST', data: record }),
    list: () =>
      listGrowthRecords(
        { petId: String(record.petId), categoryId: '' },
        { start: moment, end: moment },
        { pageNo: 1, pageSize: 50 },
      ),
    isSame: (one) => contentOf(one) === contentOf(record),
  })
}

export const deleteGrowthRecord = (id: number) =>
  treatGoneAsDeleted(request({ url: fillPath(PET.GROWTH_DELETE, { id }), method: 'DELETE' }))

const SECONDS = 'YYYY-MM-DD HH:mm:ss'

/** The records of one pet between two moments. */
export const listGrowthRecords = (
  { petId, categoryId }: { petId: string; categoryId: string },
  { start, end }: { start: Date; end: Date },
  page: PageQuery,
) =>
  request<PageResult<GrowthRecord>>({
    url: PET.GROWTH_PAGE,
    method: 'POST',
    data: {
      ...page,
      petId: Number(petId),
      categoryId: categoryId ? Number(categoryId) : undefined,
      startTime: formatTime(start, SECONDS),
      endTime: formatTime(end, SECONDS),
    },
  })

/** One chart of a period as the backend composes it; `app/pages/growth/growth-chart.ts` completes it. */
export interface GrowthChartOption extends Record<string, unknown> {
  title?: { text?: string }
  label?: string
  series?: GrowthSeries[]
  /** Such as a weight: its values do not add up. */
  isMeasure?: boolean
}
export interface GrowthSeries extends Record<string, unknown> {
  type?: string
  name?: string
  /** On the first one: the unit of the chart. */
  unit?: string
  /** One value for each place, whatever it was made of; */
  data?: unknown[]
  /** so many records. */
  counts?: number[]
  lineStyle?: { color?: string }
}

/** The charts of the period around a day, written YYYY-MM-DD. */
export const getGrowthCharts = (petId: string, type: Span, date: string) =>
  request<GrowthChartOption[]>({ url: PET.GROWTH_GET_CHART, method: 'POST', data: { date, type, petId } })

const ADDRESS = /https?:\/\/[^\s\]"]+/g

export function urlsIn(stored: StoredUrls | undefined): string[] {
  let urls: unknown = stored
  if (typeof stored === 'string') {
    try {
      urls = JSON.parse(stored.trim() || '[]')
    } catch {
      urls = stored.match(ADDRESS)
    }
  }
  // A film may come as a record of its own.
  const addresses = [urls].flat().map((one) => Object(one).url ?? one)
  return addresses.filter((url): url is string => typeof url === 'string' && url !== '')
}

/** When it happened; when it was written down, where that is all that is known. */
export const momentOf = ({ occurredAt, createTime, createdAt }: GrowthRecord): Date | null =>
  parseTime(occurredAt) ?? parseTime(createTime) ?? parseTime(createdAt)

export interface GrowthMedia {
  type: 'image' | 'video'
  url: string
  poster?: string
}

/** Pictures first, then films. */
export function mediaOf({ photoUrls, videoUrls, posterUrls, posterUrl }: GrowthRecord): GrowthMedia[] {
  const posters = urlsIn(posterUrls)
  return [
    ...urlsIn(photoUrls).map((url): GrowthMedia => ({ type: 'image', url })),
    ...urlsIn(videoUrls).map((url, place): GrowthMedia => ({
      type: 'video',
      url,
      poster: posters[place] ?? posterUrl ?? '',
    })),
  ]
}

/** A value as it reads in the record, with its unit. */
export function metricText(metric: GrowthMetricValue): string {
  const { stringValue, numberValue, booleanValue, dateValue, timeValue, jsonValue, datetimeValue, unit } = metric
  const value =
    stringValue ?? numberValue ?? booleanValue ?? (dateValue || timeValue || jsonValue || datetimeValue || '')
  if (`${value}` === 'true') return '是'
  if (`${value}` === 'false') return '否'
  // What was chosen among options.
  if (/json|group/i.test(metric.dataType ?? '')) return `${value}`.replaceAll(',', '、')
  return `${value}${unit ?? ''}`
}
