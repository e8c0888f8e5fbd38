import { expect, it } from 'vitest'
import { getDeviceFunctionConfig, getReadingAxisLabels, parseReadings, type AggregatedReadings } from './device-history'

const MARCH = new Date(2025, 2, 5)
const hours = Array.from({ length: 24 }, (_, hour) => `2025-03-05 ${String(hour).padStart(2, '0')}:00:00`)
const noValues = hours.map(() => null)
const noStatistics = { avg: null, max: null, min: null }

it('returns the readings of a day, and null for hours without readings', () => {
  const told: AggregatedReadings = {
    xAxis: hours,
    series: { temp_avg: noValues.map((_, hour) => (hour === 3 ? null : hour === 4 ? 0 : 25.26)), tds_avg: noValues },
    temp: { avg: 25.26, max: 27.04, min: 23.95 },
    tds: noStatistics,
  }
  const { temp, tds } = parseReadings(told, 'day', MARCH)
  expect(temp!.list.slice(2, 6)).toEqual([25.3, null, 0, 25.3])
  expect(temp).toMatchObject({ avg: 25.3, max: 27, min: 24 })
  expect(tds).toEqual({ list: noValues, ...noStatistics })
})

it.each<[string, AggregatedReadings, (number | null)[] | undefined]>([
  ['only the average of the period', { xAxis: hours, temp: { avg: 25 } }, noValues.map(() => 25)],
  ['only the highest value of the period', { xAxis: hours, temp: { max: 25 } }, noValues],
  ['no values for this reading', { xAxis: hours, temp: noStatistics }, undefined],
  ['an empty reply', {}, undefined],
])('returns one value for each hour if the backend sends %s', (_, readings, list) => {
  expect(parseReadings(readings, 'day', MARCH).temp?.list).toEqual(list)
})

it('assigns readings to the days of a week or month', () => {
  const week = {
    xAxis: ['2025-03-09 00:00:00', '2025-03-03 08:00:00', '2025-03-03 20:00:00'],
    series: { temp_avg: [7, 5, 0] },
  }
  expect(parseReadings(week, 'week', MARCH).temp).toEqual({
    list: [2.5, null, null, null, null, null, 7],
    avg: null,
    max: 7,
    min: 2.5,
  })
  const month = { xAxis: ['2025-02-28 00:00:00', '2025-03-01 00:00:00'], series: { temp_avg: [9, 1] } }
  const { list } = parseReadings(month, 'month', MARCH).temp!
  expect([list.length, list[0], list[27]]).toEqual([31, 1, null])
})

it('returns one label for each day of a month', () =>
  expect(getReadingAxisLabels('month', new Date(2024, 1, 29)).at(-1)).toBe('29日'))

it('rejects a reply without an x axis', () => {
  expect(() => parseReadings({ series: {} }, 'day', MARCH)).toThrow('数据格式错误')
})

it.each([
  ['自动换水', 'mdi:water-pump'],
  ['Start Pump', 'mdi:waves'],
  ['水温控制灯', 'mdi:thermometer'],
  ['日落模式', 'mdi:cog'],
])('returns an icon for the function %s', (name, icon) => expect(getDeviceFunctionConfig(name).icon).toBe(icon))
