import { DEVICE } from '../../app/services/endpoints/devices'
import { type RouteModule, ok, toRoutePath } from '../core/routes'
import { READING_IDS, calculateReadings, type DeviceValues } from './device-simulation'
import { type Device, createSpaceAccess } from '../spaces/space-access'
import { getNextDay, getDaysOfPeriod, getTimeZone } from '../core/periods'
import { createSampleReadings } from '../spaces/sample-spaces'
import { defineTable, type Store } from '../core/store'

/** The values around which the readings of a device vary, from the time `from` until the next record of the device. */
export interface BaseReadings {
  id: string | number
  deviceId: string
  from: number
  /** Null while the device was offline, because its readings are unknown then. */
  values: DeviceValues | null
}

/** Minutes of each hour at which a device reports its readings. */
const REPORT_MINUTES = [0, 10, 20, 30, 40, 50]

export const BASE_READINGS = defineTable<BaseReadings>('device-readings', createSampleReadings, {
  maxRecords: 5000,
  limitPer: 'deviceId',
})

/**
 * Stores what devices have measured. Only changes of the base values are saved. The readings in between are calculated
 * from them.
 */
export function createReadingHistory(store: Store) {
  const table = store.open(BASE_READINGS)

  const getBaseValues = ({ state, values }: Device): DeviceValues | null =>
    state === 'online'
      ? Object.fromEntries(READING_IDS.filter((id) => id in values).map((id) => [id, values[id]]))
      : null

  function getBaseReadings(device: Device): Pick<BaseReadings, 'from' | 'values'>[] {
    const storedReadings = table.where('deviceId', device.id)
    if (storedReadings.length) return storedReadings
    const { state, values, createTime, offlineTime } = device
    const initialReadings = { from: createTime, values }
    return state === 'online' ? [initialReadings] : [initialReadings, { from: offlineTime, values: null }]
  }

  return {
    /** Call this after each change of a device. */
    saveChange(previousDevice: Device, changedDevice: Device, time: number) {
      const values = getBaseValues(changedDevice)
      if (JSON.stringify(values) === JSON.stringify(getBaseValues(previousDevice))) return
      const deviceId = changedDevice.id
      if (!table.where('deviceId', deviceId).length) {
        for (const { from, values } of getBaseReadings(previousDevice)) table.add({ deviceId, from, values })
      }
      table.add({ deviceId, from: time, values })
    },

    /**
     * Returns the readings for each hour of a day. Hours in the future and hours in which the device was offline have
     * none.
     */
    getHourlyReadings(device: Device, day: Date, currentTime: number) {
      const baseReadings = getBaseReadings(device)
      const firstIndex = baseReadings.findLastIndex(({ from }) => from <= day.getTime())
      const end = getNextDay(day).getTime()
      // Skips older records, because the history can cover years.
      const dayReadings = baseReadings.slice(Math.max(0, firstIndex)).filter(({ from }) => from < end)
      const getReadingsAt = (time: number) => {
        const values = time <= currentTime && dayReadings.findLast(({ from }) => from <= time)?.values
        return values ? [calculateReadings(values, time)] : []
      }
      return Array.from({ length: 24 }, (_, hour) =>
        REPORT_MINUTES.flatMap((minute) => getReadingsAt(new Date(day).setHours(hour, minute))),
      )
    },
  }
}

function summarizeReadings(readings: DeviceValues[], property: string) {
  const numbers = readings.map((reading) => reading[property]).filter((value) => typeof value === 'number')
  if (!numbers.length) return { avg: null, max: null, min: null }
  const sum = numbers.reduce((total, number) => total + number, 0)
  return { avg: Number((sum / numbers.length).toFixed(2)), max: Math.max(...numbers), min: Math.min(...numbers) }
}

/**
 * Maximum number of properties in one request. No product measures so many. Thousands would block the backend for many
 * seconds.
 */
const MAX_COLUMNS = 100

/**
 * Route for the charts of a device. A day is summarised by the hour, a week or month by the day. Values are null for
 * times without readings.
 */
export const deviceReadings: RouteModule = ({ api, store }) => {
  const access = createSpaceAccess(store)
  const readingHistory = createReadingHistory(store)

  api.post(toRoutePath(DEVICE.PROPERTY_AGG_MULTI), ({ user, input }) => {
    const device = access.requireDevice(user.id, input.text('deviceId'))
    const days = getDaysOfPeriod(input.text('reqType'), input.text('reqRang'))
    const hoursByDay = days.map((day) => readingHistory.getHourlyReadings(device, day, Date.now()))
    const isDay = days.length === 1
    const readingsByInterval = isDay ? hoursByDay[0]! : hoursByDay.map((day) => day.flat())
    const getIntervalStart = (index: number) => (isDay ? new Date(days[0]!).setHours(index) : days[index]!)
    const columns = [...new Set([input.fields.columns ?? []].flat().map(String))].slice(0, MAX_COLUMNS)
    return ok({
      ...getTimeZone(),
      xAxis: readingsByInterval.map((_, index) => new Date(getIntervalStart(index)).toLocaleString('sv')),
      series: Object.fromEntries(
        columns.flatMap((column) => {
          const summaries = readingsByInterval.map((index) => summarizeReadings(index, column))
          return (['avg', 'max', 'min'] as const).map((kind) => [
            `${column}_${kind}`,
            summaries.map((summary) => summary[kind]),
          ])
        }),
      ),
      ...Object.fromEntries(columns.map((column) => [column, summarizeReadings(readingsByInterval.flat(), column)])),
    })
  })
}
