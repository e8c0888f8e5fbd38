import { PET } from '../../services/endpoints/pets'
import { fillPath } from '../../services/fill-path'
import { treatGoneAsDeleted, type ApiResponse, type PageQuery, type PageResult } from '../../services/reply'
import { request } from '../../services/request'
import type { GrowthMetricDef, StoredMetricValue } from './growth-fields'
import { createRecordOnce } from '../general/create-once'
import { parseUrls } from '../general/parse-urls'
import { formatTime, parseTime, type PeriodUnit, type Time } from '../general/time-labels'

/** A type of growth record, such as feeding or weighing, with the values that such a record can contain. */
export interface BehaviorType {
  code: string
  name: string
  icon: string
  metrics?: GrowthMetricDef[]
}

/**
 * The URLs of several files, as the backend returns them: a list, JSON text, or any other text that contains URLs.
 */
type StoredUrls = string[] | string | null

/** A value in a stored growth record. */
interface GrowthMetricValue extends StoredMetricValue {
  metricName: string
  dataType?: string
  unit?: string | null
  jsonValue?: string | null
}

/** A value in a growth record that the app sends. */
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
  /** When the recorded event happened. */
  occurredAt?: Time
  createTime?: Time
  createdAt?: Time
  photoUrls: StoredUrls
  videoUrls: StoredUrls
  /**
   * `posterUrls` are preview pictures of the videos, in the same order. `posterUrl` is one preview picture for all
   * videos.
   */
  posterUrls?: StoredUrls
  posterUrl?: string
  /** The day of the record as text. */
  date?: string
  metricDataList?: GrowthMetricValue[] | null
}

export interface SentGrowthRecord {
  /** Only set when an existing record is changed. */
  id?: number
  petId: string | number
  eventTypeCode: string
  eventTypeName: string
  /** The time in the form YYYY-MM-DD HH:mm:ss. */
  occurredAt: string
  photoUrls: string[]
  videoUrls: string[]
  /**
   * `photoUrlsBefore` and `videoUrlsBefore` are the lists that this phone knew before the user changed the record. With
   * them, the backend can keep files that another phone has added in the meantime. Missing for a new record.
   */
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

type ComparableContent = Pick<GrowthRecord, 'eventTypeCode' | 'metricDataList' | 'photoUrls' | 'videoUrls'>
/** Returns the content of a record as text, so that two records can be compared. */
const getComparableContent = ({ eventTypeCode, metricDataList, photoUrls, videoUrls }: ComparableContent) =>
  [
    eventTypeCode,
    metricDataList?.map(({ stringValue }) => stringValue),
    parseUrls(photoUrls),
    parseUrls(videoUrls),
  ].join('|')

/** Creates a growth record. If it has an id, replaces the existing record with this id. */
export function saveGrowthRecord(record: SentGrowthRecord): Promise<ApiResponse> {
  if (record.id) return request({ url: PET.GROWTH_UPDATE, method: 'PUT', data: record })
  const recordTime = parseTime(record.occurredAt)!
  return createRecordOnce({
    kind: 'growth_record',
    record,
    sendCreateRequest: () => request<number>({ url: PET.GROWTH_CREATE, method: 'POST', data: record }),
    loadExistingRecords: () =>
      listGrowthRecords(
        { petId: String(record.petId), categoryId: '' },
        { start: recordTime, end: recordTime },
        { pageNo: 1, pageSize: 50 },
      ),
    isDuplicate: (existingRecord) => getComparableContent(existingRecord) === getComparableContent(record),
  })
}

export const deleteGrowthRecord = (id: number) =>
  treatGoneAsDeleted(request({ url: fillPath(PET.GROWTH_DELETE, { id }), method: 'DELETE' }))

const TIME_FORMAT = 'YYYY-MM-DD HH:mm:ss'

interface GrowthFilter {
  petId: string
  categoryId: string
}
interface Period {
  start: Date
  end: Date
}
/** Requests one page of a pet's records between two times. */
export const listGrowthRecords = ({ petId, categoryId }: GrowthFilter, { start, end }: Period, page: PageQuery) =>
  request<PageResult<GrowthRecord>>({
    url: PET.GROWTH_PAGE,
    method: 'POST',
    data: {
      ...page,
      petId: Number(petId),
      categoryId: categoryId ? Number(categoryId) : undefined,
      startTime: formatTime(start, TIME_FORMAT),
      endTime: formatTime(end, TIME_FORMAT),
    },
  })

/** A chart for one period, as the backend returns it. `app/pages/growth/growth-chart.ts` adds the missing options. */
export interface GrowthChartOption extends Record<string, unknown> {
  title?: { text?: string }
  label?: string
  series?: GrowthSeries[]
  /** True for values that can't be added up, such as a weight. */
  isMeasure?: boolean
}
export interface GrowthSeries extends Record<string, unknown> {
  type?: string
  name?: string
  /** The unit of the whole chart. Only set in its first series. */
  unit?: string
  /** One value for each position on the time axis. */
  data?: unknown[]
  /** For each value in `data`, the number of growth records from which it was calculated. */
  counts?: number[]
  lineStyle?: { color?: string }
}

/** Requests the charts of the period that contains a day. The day has the form YYYY-MM-DD. */
export const getGrowthCharts = (petId: string, periodUnit: PeriodUnit, date: string) =>
  request<GrowthChartOption[]>({ url: PET.GROWTH_GET_CHART, method: 'POST', data: { date, type: periodUnit, petId } })

/** Returns when the recorded event happened. If that is unknown, returns when the record was created. */
export const findRecordTime = ({ occurredAt, createTime, createdAt }: GrowthRecord): Date | null =>
  parseTime(occurredAt) ?? parseTime(createTime) ?? parseTime(createdAt)

export interface GrowthMedia {
  type: 'image' | 'video'
  url: string
  poster?: string
}

/** Returns the photos of a record, followed by its videos. */
export function getGrowthMedia({ photoUrls, videoUrls, posterUrls, posterUrl }: GrowthRecord): GrowthMedia[] {
  const posters = parseUrls(posterUrls)
  return [
    ...parseUrls(photoUrls).map((url): GrowthMedia => ({ type: 'image', url })),
    ...parseUrls(videoUrls).map((url, index): GrowthMedia => ({
      type: 'video',
      url,
      poster: posters[index] ?? posterUrl ?? '',
    })),
  ]
}

/** Formats a value of a growth record with its unit. */
export function formatMetricValue(metric: GrowthMetricValue): string {
  const { stringValue, numberValue, booleanValue, dateValue, timeValue, jsonValue, datetimeValue, unit } = metric
  const value =
    stringValue ?? numberValue ?? booleanValue ?? (dateValue || timeValue || jsonValue || datetimeValue || '')
  if (`${value}` === 'true') return '是'
  if (`${value}` === 'false') return '否'
  // The value consists of selected options, which are separated by commas.
  if (/json|group/i.test(metric.dataType ?? '')) return `${value}`.replaceAll(',', '、')
  return `${value}${unit ?? ''}`
}
