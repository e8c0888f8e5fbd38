import { expect, it } from 'vitest'
import { getDeviceFunctionConfig, placesOf, readSeries, type AggregatedReadings } from './device-history'

const MARCH = new Date(2025, 2, 5)
const hours = Array.from({ length: 24 }, (_, hour) => `2025-03-05 ${String(hour).padStart(2, '0')}:00:00`)
const nothing = hours.map(() => null)
const none = { avg: null, max: null, min: null }

it('shows what was measured, and a gap where nothing was', () => {
  const told: AggregatedReadings = {
    xAxis: hours,
    series: { temp_avg: nothing.map((_, hour) => (hour === 3 ? null : hour === 4 ? 0 : 25.26)), tds_avg: nothing },
    temp: { avg: 25.26, max: 27.04, min: 23.95 },
    tds: none,
  }
  const { temp, tds } = readSeries(told, 'day', MARCH)
  expect(temp!.list.slice(2, 6)).toEqual([25.3, null, 0, 25.3])
  expect(temp).toMatchObject({ avg: 25.3, max: 27, min: 24 })
  expect(tds).toEqual({ list: nothing, ...none })
})

it.each<[string, AggregatedReadings, (number | null)[] | undefined]>([
  ['only the average of the period', { xAxis: hours, temp: { avg: 25 } }, nothing.map(() => 25)],
  ['only its highest value', { xAxis: hours, temp: { max: 25 } }, nothing],
  ['nothing of this reading', { xAxis: hours, temp: none }, undefined],
  ['nothing at all', {}, undefined],
])('where the backend tells %s', (_, told, list) => {
  expect(readSeries(told, 'day', MARCH).temp?.list).toEqual(list)
})

it('puts each reading in its place', () => {
  const week = {
    xAxis: ['2025-03-09 00:00:00', '2025-03-03 08:00:00', '2025-03-03 20:00:00'],
    series: { temp_avg: [7, 5, 0] },
  }
  expect(readSeries(week, 'week', MARCH).temp).toEqual({
    list: [2.5, null, null, null, null, null, 7],
    avg: null,
    max: 7,
    min: 2.5,
  })
  const month = { xAxis: ['2025-02-28 00:00:00', '2025-03-01 00:00:00'], series: { temp_avg: [9, 1] } }
  const { list } = readSeries(month, 'month', MARCH).temp!
  expect([list.length, list[0], list[27]]).toEqual([31, 1, null])
})

it('knows the days of a month', () => expect(placesOf('month', new Date(2024, 1, 29)).at(-1)).toBe('29日'))

it('refuses an answer without an axis', () => {
  expect(() => readSeries({ series: {} }, 'day', MARCH)).toThrow('数据格式错误')
})

it.each([
  ['自动换水', 'mdi:water-pump'],
  ['Start Pump', 'mdi:waves'],
  ['水温控制灯', 'mdi:thermometer'],
  ['日落模式', 'mdi:cog'],
])('gives %s its icon', (name, icon) => expect(getDeviceFunctionConfig(name).icon).toBe(icon))
