import { DEVICE } from '../../services/endpoints/devices'
import { fillPath } from '../../services/fill-path'
import { hasSucceeded, type ApiResponse } from '../../services/reply'
import { request } from '../../services/request'
import { formatDate, formatTime, parseTime, getPeriodAround } from '../general/time-labels'
import { rememberTimeZone, type WithTimeZone } from '../general/backend-time-zone'

/** Loads what a device has measured and how often its functions were called in one day, week or month. */

export type HistoryRange = 'day' | 'week' | 'month'

export type ReadingKey = 'temp' | 'tds'
const READING_KEYS: readonly ReadingKey[] = ['temp', 'tds']

/** Average, highest and lowest reading of a period. Null if nothing was measured. */
interface Statistics {
  avg: number | null
  max: number | null
  min: number | null
}

export interface ReadingSeries extends Statistics {
  /** One value for each label on the x axis. Null if nothing was measured at that time. */
  list: (number | null)[]
}
export const EMPTY_READINGS: ReadingSeries = { list: [null], avg: null, max: null, min: null }
export type ReadingSeriesByKey = Partial<Record<ReadingKey, ReadingSeries>>

/** The backend's reply with the readings of a period. */
export type AggregatedReadings = WithTimeZone & {
  /** Date and time of each value in `series`. */
  xAxis?: string[]
  /** Lists of values, such as `temp_avg`. Their values are in the order of `xAxis`. */
  series?: Record<string, (number | null)[] | undefined>
} & Partial<Record<ReadingKey, Partial<Statistics>>>

// ---- Readings -----------------------------------------------------------------------------------------------------

const WEEKDAYS = '一二三四五六日'

/** Returns the labels for the x axis of a chart: the hours of a day, or the days of a week or month. */
export function getReadingAxisLabels(range: HistoryRange, date: Date): string[] {
  if (range === 'day') return Array.from({ length: 24 }, (_, hour) => `${hour}时`)
  if (range === 'week') return [...WEEKDAYS].map((day) => `周${day}`)
  return Array.from({ length: getPeriodAround(date, 'month').end.getDate() }, (_, day) => `${day + 1}日`)
}

const getAxisLabelIndex = (time: Date, range: HistoryRange) =>
  ({ day: time.getHours(), week: (time.getDay() + 6) % 7, month: time.getDate() - 1 })[range]

const roundNumber = (value: number | null | undefined, decimals = 1) =>
  typeof value === 'number' ? Math.round(value * 10 ** decimals) / 10 ** decimals : null

/** Returns the mean of all readings for the same label on the x axis. Returns null if one of them is missing. */
function calculateMean(values: (number | null)[]): number | null {
  const measuredValues = values.filter((value) => value !== null)
  if (!measuredValues.length || measuredValues.length < values.length) return null
  return roundNumber(measuredValues.reduce((sum, value) => sum + value, 0) / measuredValues.length, 2)
}

function toReadingSeries(
  readings: AggregatedReadings,
  key: ReadingKey,
  range: HistoryRange,
  date: Date,
): ReadingSeries | undefined {
  const averages = readings.series?.[`${key}_avg`]
  const { avg = null, max = null, min = null } = readings[key] ?? {}
  const hasSummary = [avg, max, min].some((value) => value !== null)
  if (!averages && !hasSummary) return undefined

  const { start, end } = getPeriodAround(date, range)
  const valuesByIndex = getReadingAxisLabels(range, date).map((): (number | null)[] => [])
  readings.xAxis!.forEach((text, index) => {
    const time = parseTime(text)
    if (averages && time && time >= start && time <= end)
      valuesByIndex[getAxisLabelIndex(time, range)].push(roundNumber(averages[index]))
  })
  // The backend may know only the average of the whole period. Then the chart shows this average everywhere.
  const list = valuesByIndex.some((values) => values.length)
    ? valuesByIndex.map(calculateMean)
    : valuesByIndex.map(() => roundNumber(avg))
  if (hasSummary) return { list, avg: roundNumber(avg), max: roundNumber(max), min: roundNumber(min) }
  const measuredValues = list.filter((value) => value !== null)
  return {
    list,
    avg: null,
    max: measuredValues.length ? Math.max(...measuredValues) : null,
    min: measuredValues.length ? Math.min(...measuredValues) : null,
  }
}

export function parseReadings(readings: AggregatedReadings, range: HistoryRange, date: Date): ReadingSeriesByKey {
  if (!Object.keys(readings).length) return {}
  if (!Array.isArray(readings.xAxis)) throw new Error('数据格式错误')
  return Object.fromEntries(READING_KEYS.map((key) => [key, toReadingSeries(readings, key, range, date)]))
}

const formatPeriod = (range: HistoryRange, date: Date) =>
  range === 'month' ? formatTime(date, 'YYYY-MM') : formatDate(date)

/** Loads the readings of the day, week or month that contains `date`. */
export async function getReadings(
  deviceId: string,
  range: HistoryRange,
  date: Date,
): Promise<ApiResponse<ReadingSeriesByKey>> {
  const reply = await request<AggregatedReadings>({
    url: fillPath(DEVICE.PROPERTY_AGG_MULTI, { deviceId }),
    method: 'POST',
    data: { columns: READING_KEYS, reqType: range, reqRang: formatPeriod(range, date) },
  })
  rememberTimeZone(reply.data)
  return { ...reply, data: hasSucceeded(reply) ? parseReadings(reply.data ?? {}, range, date) : undefined }
}

// ---- Functions ----------------------------------------------------------------------------------------------------

/** How often one function of a device was called. */
export interface FunctionCount {
  item: string
  name?: string
  count: number | string
  type?: string
}

/** Loads how often each function of a device was called in the day, week or month that contains `date`. */
export const countDeviceFunctionCalls = (deviceId: string, range: HistoryRange, date: Date) =>
  request<FunctionCount[]>({
    url: fillPath(DEVICE.LOGS_AGG_QUERY, { deviceId }),
    method: 'POST',
    data: { reqType: range, reqDate: formatPeriod(range, date) },
  })

interface FunctionStyle {
  color: string
  icon: string
}

/** The colour and icon for a function. The first row that contains a word of the function's name is used. */
const FUNCTION_STYLES: [words: string[], color: string, icon: string][] = [
  [['换水', 'water'], '#00BFA5', 'mdi:water-pump'],
  [['加热', 'heat', '温'], '#FF5252', 'mdi:thermometer'],
  [['灯', 'light'], '#FFC107', 'mdi:lightbulb-on'],
  [['喂食', 'feed'], '#4CAF50', 'mdi:food'],
  [['水泵', 'pump', '循环'], '#2196F3', 'mdi:waves'],
  [['过滤', 'filter'], '#9C27B0', 'mdi:filter'],
  [['医疗', '治疗', 'medical'], '#FF5252', 'mdi:medical-bag'],
  [['氧', 'oxygen'], '#03A9F4', 'mdi:air-filter'],
]

/** Returns the colour and the icon with which the statistics show a function of a device. */
export function getDeviceFunctionConfig(functionName: string): FunctionStyle {
  const lowerCaseName = functionName.toLowerCase()
  const matchingStyle = FUNCTION_STYLES.find(([words]) => words.some((word) => lowerCaseName.includes(word)))
  const [, color, icon] = matchingStyle ?? [[], '#607D8B', 'mdi:cog']
  return { color, icon }
}
