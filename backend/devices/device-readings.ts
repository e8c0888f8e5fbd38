import { DEVICE } from '../../app/services/endpoints/devices'
import { type RouteModule, ok, toRoutePath } from '../core/routes'
import { READING_IDS, calculateReadings, type DeviceValues } from './device-simulation'
import { type Device, createSpaceAccess } from '../spaces/space-access'
import { getNextDay, getDaysOfPeriod, getTimeZone } from '../core/periods'
import { createSampleReadings } from '../spaces/sample-spaces'
import { defineTable, type Store } from '../core/store'

/**
 * The averages around which the readings of a device vary, from the time `from` until the next record of the device.
 */
export interface AverageReadings {
  id: string | number
  deviceId: string
  from: number
  /** Null while the device was offline, because its readings are unknown then. */
  values: DeviceValues | null
}

/** Minutes of each hour at which a device reports its readings. */
const REPORT_MINUTES = [0, 10, 20, 30, 40, 50]

export const AVERAGE_READINGS = defineTable<AverageReadings>('device-readings', createSampleReadings, {
  maxRecords: 5000,
  limitPer: 'deviceId',
})

/**
 * Returns functions to save and read what devices have measured. A record is saved only when the averages of the
 * readings change. The readings themselves are calculated from the averages and the time.
 */
export function createReadingHistory(store: Store) {
  const table = store.open(AVERAGE_READINGS)

  /** Returns the averages around which the readings vary, or null for an offline device. */
  const getAverageReadings = ({ state, values }: Device): DeviceValues | null =>
    state === 'online'
      ? Object.fromEntries(READING_IDS.filter((id) => id in values).map((id) => [id, values[id]]))
      : null

  /** Returns the times at which the averages of the readings have changed, with the new averages, oldest first. */
  function getReadingChanges(device: Device): Pick<AverageReadings, 'from' | 'values'>[] {
    const storedReadings = table.where('deviceId', device.id)
    if (storedReadings.length) return storedReadings
    const { state, values, createTime, offlineTime } = device
    const initialReadings = { from: createTime, values }
    return state === 'online' ? [initialReadings] : [initialReadings, { from: offlineTime, values: null }]
  }

  return {
    /** Saves the average readings of a changed device if they differ from before. Call this after each change. */
    saveReadingChange(previousDevice: Device, changedDevice: Device, time: number) {
      const values = getAverageReadings(changedDevice)
      if (JSON.stringify(values) === JSON.stringify(getAverageReadings(previousDevice))) return
      const deviceId = changedDevice.id
      if (!table.where('deviceId', deviceId).length) {
        for (const { from, values } of getReadingChanges(previousDevice)) table.add({ deviceId, from, values })
      }
      table.add({ deviceId, from: time, values })
    },

    /**
     * Returns the readings for each hour of a day. Hours in the future and hours in which the device was offline have
     * none.
     */
    getHourlyReadings(device: Device, day: Date, currentTime: number) {
      const readingChanges = getReadingChanges(device)
      const firstIndex = readingChanges.findLastIndex(({ from }) => from <= day.getTime())
      const end = getNextDay(day).getTime()
      // Skips older records, because the history can cover years.
      const dayReadings = readingChanges.slice(Math.max(0, firstIndex)).filter(({ from }) => from < end)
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
