import type { GrowthChartOption } from '../../app/data/pets/growth'
import type { StoredGrowthRecord } from './growth'
import { getDaysOfPeriod } from '../core/periods'

const COLOURS = ['#51b459', '#f59e0b', '#3b82f6', '#a855f7', '#ec4899']

/** Maximum number of charts in a reply. The forms of the app create about ten. */
const MAX_CHARTS = 100

/** Metrics for which a chart shows the average of a period. Others are added up. */
const AVERAGED_METRICS = ['weight', 'length']

interface ChartValue {
  code: string
  name: string
  unit: string
  /** Name of the growth record type that contains the value. */
  typeName: string
  index: number
  value: number
}

/**
 * Returns how many points a chart has for the period that contains `date`. `getPointIndex` returns to which of them a
 * time belongs, or -1 if the time is outside the period.
 */
function getChartAxis(period: string, date: string) {
  if (period === 'year') {
    const year = date.slice(0, 4)
    return { count: 12, getPointIndex: (time: string) => (time.startsWith(year) ? Number(time.slice(5, 7)) - 1 : -1) }
  }
  const days = getDaysOfPeriod(period, date).map((day) =>
    [day.getFullYear(), day.getMonth() + 1, day.getDate()].map((part) => String(part).padStart(2, '0')).join('-'),
  )
  // The chart of a day has a point every four hours, from 00:00 to 24:00.
  if (days.length === 1) {
    const getHour = (time: string) => Number(time.slice(11, 13)) + Number(time.slice(14, 16)) / 60
    return {
      count: 7,
      getPointIndex: (time: string) => (time.startsWith(days[0]!) ? Math.round(getHour(time) / 4) : -1),
    }
  }
  return { count: days.length, getPointIndex: (time: string) => days.indexOf(time.slice(0, 10)) }
}

const groupBy = <T>(list: T[], getKey: (item: T) => string) => {
  const groups = new Map<string, T[]>()
  for (const item of list) {
    const group = groups.get(getKey(item))
    if (group) group.push(item)
    else groups.set(getKey(item), [item])
  }
  return [...groups.values()]
}

/** Creates a chart for each metric that was recorded in the day, week, month or year that contains `date`. */
export function createCharts(records: StoredGrowthRecord[], period: string, date: string): GrowthChartOption[] {
  const { count, getPointIndex } = getChartAxis(period, date)
  const values = records.flatMap(({ occurredAt, eventTypeName, metricDataList }) =>
    metricDataList
      .filter(({ dataType }) => dataType === 'NUMBER')
      .map(({ metricCode, metricName, unit, stringValue }): ChartValue => ({
        code: metricCode,
        name: metricName,
        unit: unit ?? '',
        typeName: eventTypeName,
        index: getPointIndex(occurredAt),
        value: Number(stringValue),
      }))
      .filter(({ index, value }) => index >= 0 && Number.isFinite(value)),
  )
  const valuesByMetric = groupBy(values, ({ name, unit }) => `${name} ${unit}`)
    // A metric with a single value on a day needs no chart, because the page shows the record itself below the charts.
    .filter((metricValues) => period !== 'day' || metricValues.length > 1)
    // Charts with more values come first.
    .sort((a, b) => b.length - a.length)
    .slice(0, MAX_CHARTS)
  return valuesByMetric.map((metricValues) => {
    const { code, name, unit } = metricValues[0]!
    const isMeasure = AVERAGED_METRICS.includes(code)
    return {
      title: { text: name },
      ...(isMeasure && { isMeasure }),
      series: groupBy(metricValues, ({ typeName }) => typeName).map((lineValues, index) => {
        const valuesByPoint = Array.from({ length: count }, (_, index) =>
          lineValues.filter((value) => value.index === index).map(({ value }) => value),
        )
        return {
          type: 'line',
          name: lineValues[0]!.typeName,
          unit,
          lineStyle: { color: COLOURS[index % COLOURS.length] },
          data: valuesByPoint.map((pointValues) => {
            const sum = pointValues.reduce((total, value) => total + value, 0)
            return pointValues.length ? Number((isMeasure ? sum / pointValues.length : sum).toFixed(2)) : null
          }),
          counts: valuesByPoint.map((pointValues) => pointValues.length),
        }
      }),
    }
  })
}
