import { DEVICE } from '../../app/services/endpoints/devices'
import { type Area, ok, route } from '../core/area'
import { READINGS, readingsAround, type Values } from './device-simulation'
import { type Device, createSpaceAccess } from '../spaces/space-access'
import { dayAfter, daysOf, zoneOfDays } from '../core/periods'
import { sampleStretches } from '../spaces/sample-homes'
import { defineTable, type Store } from '../core/store'

/** The values around which a device's readings wavered from `from` until the next stretch. */
export interface Stretch {
  id: string | number
  deviceId: string
  from: number
  /** null while nobody could reach the device: it measured nothing that is known. */
  values: Values | null
}

/** When devices report, in each hour. */
const MINUTES = [0, 10, 20, 30, 40, 50]

export const STRETCHES = defineTable<Stretch>('device-readings', sampleStretches, { keep: 5000, keepBy: 'deviceId' })

/** What devices measured hour by hour. Only changes are kept; the readings between follow from them. */
export function readingsOf(store: Store) {
  const all = store.open(STRETCHES)

  const baseOf = ({ state, values }: Device): Values | null =>
    state === 'online' ? Object.fromEntries(READINGS.filter((id) => id in values).map((id) => [id, values[id]])) : null

  function stretchesOf(device: Device): Pick<Stretch, 'from' | 'values'>[] {
    const kept = all.where('deviceId', device.id)
    if (kept.length) return kept
    const { state, values, createTime, offlineTime } = device
    const sinceStart = { from: createTime, values }
    return state === 'online' ? [sinceStart] : [sinceStart, { from: offlineTime, values: null }]
  }

  return {
    /** To be told of each change of a device. */
    keep(before: Device, after: Device, now: number) {
      const values = baseOf(after)
      if (JSON.stringify(values) === JSON.stringify(baseOf(before))) return
      const deviceId = after.id
      if (!all.where('deviceId', deviceId).length) {
        for (const { from, values } of stretchesOf(before)) all.add({ deviceId, from, values })
      }
      all.add({ deviceId, from: now, values })
    },

    /** What was measured in each hour of a day: nothing while the device was away, and in hours to come. */
    hoursOf(device: Device, day: Date, now: number) {
      const all = stretchesOf(device)
      const first = all.findLastIndex(({ from }) => from <= day.getTime())
      const end = dayAfter(day).getTime()
      // There may be years of them.
      const stretches = all.slice(Math.max(0, first)).filter(({ from }) => from < end)
      const measured = (time: number) => {
        const values = time <= now && stretches.findLast(({ from }) => from <= time)?.values
        return values ? [readingsAround(values, time)] : []
      }
      return Array.from({ length: 24 }, (_, hour) =>
        MINUTES.flatMap((minute) => measured(new Date(day).setHours(hour, minute))),
      )
    },
  }
}

function summaryOf(readings: Values[], property: string) {
  const numbers = readings.map((one) => one[property]).filter((value) => typeof value === 'number')
  if (!numbers.length) return { avg: null, max: null, min: null }
  const sum = numbers.reduce((total, number) => total + number, 0)
  return { avg: Number((sum / numbers.length).toFixed(2)), max: Math.max(...numbers), min: Math.min(...numbers) }
}

/** More than any product measures. Thousands would take many seconds, and everybody's calls would wait. */
const MOST_COLUMNS = 100

/** Readings over a day by the hour, over a week or a month by the day. Where there are none, the answer says null. */
export const deviceReadings: Area = ({ api, store }) => {
  const access = createSpaceAccess(store)
  const readings = readingsOf(store)

  api.post(route(DEVICE.PROPERTY_AGG_MULTI), ({ user, input }) => {
    const device = access.requireDevice(user.id, input.text('deviceId'))
    const days = daysOf(input.text('reqType'), input.text('reqRang'))
    const hours = days.map((day) => readings.hoursOf(device, day, Date.now()))
    const isDay = days.length === 1
    const places = isDay ? hours[0]! : hours.map((day) => day.flat())
    const timeOf = (place: number) => (isDay ? new Date(days[0]!).setHours(place) : days[place]!)
    const columns = [...new Set([input.all.columns ?? []].flat().map(String))].slice(0, MOST_COLUMNS)
    return ok({
      ...zoneOfDays(),
      xAxis: places.map((_, place) => new Date(timeOf(place)).toLocaleString('sv')),
      series: Object.fromEntries(
        columns.flatMap((column) => {
          const summaries = places.map((place) => summaryOf(place, column))
          return (['avg', 'max', 'min'] as const).map((kind) => [
            `${column}_${kind}`,
            summaries.map((summary) => summary[kind]),
          ])
        }),
      ),
      ...Object.fromEntries(columns.map((column) => [column, summaryOf(places.flat(), column)])),
    })
  })
}
