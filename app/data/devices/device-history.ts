import { DEVICE } from '../../services/endpoints/devices'
import { fillPath } from '../../services/fill-path'
import { hasSucceeded, type ApiResponse } from '../../services/reply'
import { request } from '../../services/request'
import { formatDate, formatTime, parseTime, spanAround } from '../general/time-labels'
import { hearZone, type TellsZone } from '../general/home-clock'

/** What a device has measured, and how often its functions were called, in one day, week or month. */

export type HistoryRange = 'day' | 'week' | 'month'

export type ReadingKey = 'temp' | 'tds'
const READING_KEYS: readonly ReadingKey[] = ['temp', 'tds']

/** Of one reading over a period. null: nothing was measured. */
interface Statistics {
  avg: number | null
  max: number | null
  min: number | null
}

export interface ReadingSeries extends Statistics {
  /** One value for each place of the period's axis. */
  list: (number | null)[]
}
export const noReadings: ReadingSeries = { list: [null], avg: null, max: null, min: null }
export type DataMap = Partial<Record<ReadingKey, ReadingSeries>>

/** The readings as the backend sums them up. */
export type AggregatedReadings = TellsZone & {
  /** Each a date and time. */
  xAxis?: string[]
  /** Parallel to `xAxis`, such as `temp_avg`. */
  series?: Record<string, (number | null)[] | undefined>
} & Partial<Record<ReadingKey, Partial<Statistics>>>

// ---- Readings -----------------------------------------------------------------------------------------------------

const WEEKDAYS = '一二三四五六日'

/** The places of a period's axis: hours of a day, days of a week or month. */
export function placesOf(range: HistoryRange, date: Date): string[] {
  if (range === 'day') return Array.from({ length: 24 }, (_, hour) => `${hour}时`)
  if (range === 'week') return [...WEEKDAYS].map((day) => `周${day}`)
  return Array.from({ length: spanAround(date, 'month').end.getDate() }, (_, day) => `${day + 1}日`)
}

const placeOf = (time: Date, range: HistoryRange) =>
  ({ day: time.getHours(), week: (time.getDay() + 6) % 7, month: time.getDate() - 1 })[range]

const rounded = (value: number | null | undefined, decimals = 1) =>
  typeof value === 'number' ? Math.round(value * 10 ** decimals) / 10 ** decimals : null

/** Where several readings share a place it has their mean, and a gap when one of them is missing. */
function meanOf(values: (number | null)[]): number | null {
  const known = values.filter((value) => value !== null)
  if (!known.length || known.length < values.length) return null
  return rounded(known.reduce((sum, value) => sum + value, 0) / known.length, 2)
}

function seriesOf(
  told: AggregatedReadings,
  key: ReadingKey,
  range: HistoryRange,
  date: Date,
): ReadingSeries | undefined {
  const averages = told.series?.[`${key}_avg`]
  const { avg = null, max = null, min = null } = told[key] ?? {}
  const isSummedUp = [avg, max, min].some((value) => value !== null)
  if (!averages && !isSummedUp) return undefined

  const { start, end } = spanAround(date, range)
  const places = placesOf(range, date).map((): (number | null)[] => [])
  told.xAxis!.forEach((text, index) => {
    const time = parseTime(text)
    if (averages && time && time >= start && time <= end) places[placeOf(time, range)].push(rounded(averages[index]))
  })
  // All that is known of the period may be its average.
  const list = places.some((values) => values.length) ? places.map(meanOf) : places.map(() => rounded(avg))
  if (isSummedUp) return { list, avg: rounded(avg), max: rounded(max), min: rounded(min) }
  const known = list.filter((value) => value !== null)
  return {
    list,
    avg: null,
    max: known.length ? Math.max(...known) : null,
    min: known.length ? Math.min(...known) : null,
  }
}

export function readSeries(told: AggregatedReadings, range: HistoryRange, date: Date): DataMap {
  if (!Object.keys(told).length) return {}
  if (!Array.isArray(told.xAxis)) throw new Error('数据格式错误')
  return Object.fromEntries(READING_KEYS.map((key) => [key, seriesOf(told, key, range, date)]))
}

const periodText = (range: HistoryRange, date: Date) =>
  range === 'month' ? formatTime(date, 'YYYY-MM') : formatDate(date)

/** The readings of the day, week or month that holds `date`. */
export async function getReadings(deviceId: string, range: HistoryRange, date: Date): Promise<ApiResponse<DataMap>> {
  const reply = await request<AggregatedReadings>({
    url: fillPath(DEVICE.PROPERTY_AGG_MULTI, { deviceId }),
    method: 'POST',
    data: { columns: READING_KEYS, reqType: range, reqRang: periodText(range, date) },
  })
  hearZone(reply.data)
  return { ...reply, data: hasSucceeded(reply) ? readSeries(reply.data ?? {}, range, date) : undefined }
}

// ---- Functions ----------------------------------------------------------------------------------------------------

/** How often one function was called. */
export interface FunctionCount {
  item: string
  name?: string
  count: number | string
  type?: string
}

export const countFunctionCalls = (deviceId: string, range: HistoryRange, date: Date) =>
  request<FunctionCount[]>({
    url: fillPath(DEVICE.LOGS_AGG_QUERY, { deviceId }),
    method: 'POST',
    data: { reqType: range, reqDate: periodText(range, date) },
  })

interface FunctionLook {
  color: string
  icon: string
}

/** The first row counts of which the function's name holds a word. */
const LOOKS: [words: string[], color: string, icon: string][] = [
  [['换水', 'water'], '#00BFA5', 'mdi:water-pump'],
  [['加热', 'heat', '温'], '#FF5252', 'mdi:thermometer'],
  [['灯', 'light'], '#FFC107', 'mdi:lightbulb-on'],
  [['喂食', 'feed'], '#4CAF50', 'mdi:food'],
  [['水泵', 'pump', '循环'], '#2196F3', 'mdi:waves'],
  [['过滤', 'filter'], '#9C27B0', 'mdi:filter'],
  [['医疗', '治疗', 'medical'], '#FF5252', 'mdi:medical-bag'],
  [['氧', 'oxygen'], '#03A9F4', 'mdi:air-filter'],
]

export function getDeviceFunctionConfig(name: string): FunctionLook {
  const known = LOOKS.find(([words]) => words.some((word) => name.toLowerCase().includes(word)))
  const [, color, icon] = known ?? [[], '#607D8B', 'mdi:cog']
  return { color, icon }
}
