import type { GrowthChartOption } from '../../app/data/pets/growth'
import type { KeptRecord } from './growth'
import { daysOf } from '../core/periods'

const COLOURS = ['#51b459', '#f59e0b', '#3b82f6', '#a855f7', '#ec4899']

/** Of charts: forms ask for a tenth of them. */
const MOST = 100

/** Taken again and again of the same thing, these do not add up. */
const MEASURES = ['weight', 'length']

interface Value {
  code: string
  name: string
  unit: string
  /** The kind of record that it stands in. */
  type: string
  place: number
  value: number
}

/** Where a moment stands on the chart of its period, and how many places there are; null when it lies outside. */
function placesOf(kind: string, date: string) {
  if (kind === 'year') {
    const year = date.slice(0, 4)
    return { count: 12, placeOf: (at: string) => (at.startsWith(year) ? Number(at.slice(5, 7)) - 1 : -1) }
  }
  const days = daysOf(kind, date).map((day) =>
    [day.getFullYear(), day.getMonth() + 1, day.getDate()].map((part) => String(part).padStart(2, '0')).join('-'),
  )
  // A day goes from 00:00 to 24:00 in steps of four hours.
  if (days.length === 1) {
    const hourOf = (at: string) => Number(at.slice(11, 13)) + Number(at.slice(14, 16)) / 60
    return { count: 7, placeOf: (at: string) => (at.startsWith(days[0]!) ? Math.round(hourOf(at) / 4) : -1) }
  }
  return { count: days.length, placeOf: (at: string) => days.indexOf(at.slice(0, 10)) }
}

const groupBy = <T>(list: T[], keyOf: (one: T) => string) => {
  const groups = new Map<string, T[]>()
  for (const one of list) {
    const group = groups.get(keyOf(one))
    if (group) group.push(one)
    else groups.set(keyOf(one), [one])
  }
  return [...groups.values()]
}

/** One chart for each thing that was measured in the day, week, month or year around a date. */
export function composeCharts(records: KeptRecord[], kind: string, date: string): GrowthChartOption[] {
  const { count, placeOf } = placesOf(kind, date)
  const values = records.flatMap(({ occurredAt, eventTypeName, metricDataList }) =>
    metricDataList
      .filter(({ dataType }) => dataType === 'NUMBER')
      .map(({ metricCode, metricName, unit, stringValue }): Value => ({
        code: metricCode,
        name: metricName,
        unit: unit ?? '',
        type: eventTypeName,
        place: placeOf(occurredAt),
        value: Number(stringValue),
      }))
      .filter(({ place, value }) => place >= 0 && Number.isFinite(value)),
  )
  const things = groupBy(values, ({ name, unit }) => `${name} ${unit}`)
    // A single value of a day stands in its record, right below the charts.
    .filter((measured) => kind !== 'day' || measured.length > 1)
    // What was measured often tells more.
    .sort((a, b) => b.length - a.length)
    .slice(0, MOST)
  return things.map((measured) => {
    const { code, name, unit } = measured[0]!
    const isMeasure = MEASURES.includes(code)
    return {
      title: { text: name },
      ...(isMeasure && { isMeasure }),
      series: groupBy(measured, ({ type }) => type).map((drawn, index) => {
        const places = Array.from({ length: count }, (_, place) =>
          drawn.filter((one) => one.place === place).map(({ value }) => value),
        )
        return {
          type: 'line',
          name: drawn[0]!.type,
          unit,
          lineStyle: { color: COLOURS[index % COLOURS.length] },
          data: places.map((here) => {
            const sum = here.reduce((total, value) => total + value, 0)
            return here.length ? Number((isMeasure ? sum / here.length : sum).toFixed(2)) : null
          }),
          counts: places.map((here) => here.length),
        }
      }),
    }
  })
}
