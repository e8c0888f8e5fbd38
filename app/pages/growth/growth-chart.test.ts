import { expect, test } from 'vitest'
import type { PeriodUnit } from '../../data/general/time-labels'
import type { GrowthSeries } from '../../data/pets/growth'
import { getAxisLabels, toGrowthChart } from './growth-chart'

const MARCH_5 = new Date('2024-03-05T12:00')
type DrawnSeries = { data: unknown[]; type: string }
const getDrawnOption = (series: GrowthSeries[]) => {
  const { option } = toGrowthChart({ series }, 'day', MARCH_5)
  return option as unknown as { series: DrawnSeries[]; yAxis: { max?: number }[]; xAxis?: object[]; legend: object }
}

test('shows the sum and the averages without the errors of binary fractions', () => {
  const chart = toGrowthChart(
    {
      title: { text: '饮食' },
      series: [
        { name: 'A', unit: 'kg', data: [0.1, '0.2', '', null] },
        { name: 'B', data: [3] },
        { name: 'C', data: ['null'] },
      ],
    },
    'week',
    MARCH_5,
  )
  expect(chart).toMatchObject({ name: '饮食', mainValue: '3.3', unit: 'kg' })
  expect(chart.averages.map(({ text }) => text)).toEqual(['平均A:0.1', '平均B:3.0'])
})

test('shows the last value of measurements, and 0 if there are no values', () => {
  expect(toGrowthChart({ isMeasure: true, series: [{ data: [5, null, 5.2] }] }, 'day', MARCH_5).mainValue).toBe('5.2')
  expect(toGrowthChart({}, 'day', MARCH_5)).toMatchObject({ name: '属性', mainValue: '0', averages: [] })
})

test('shows the day and the number of records instead of a chart if all of them belong to one position', () => {
  const walk = { data: [null, 2], counts: [0, 1] }
  const only = (data: (number | null)[], counts?: number[], other: GrowthSeries = {}, span: PeriodUnit = 'week') =>
    toGrowthChart({ series: [other, { data, counts }] }, span, MARCH_5).textInsteadOfChart
  expect([only([null, 4.2], [0, 1]), only([null, 4.2], [0, 2]), only([null, 4.2])]).toEqual([
    '周二记录了一次',
    '周二记录了2次',
    '周二有记录',
  ])
  expect([only([null, 4.2], [0, 2], walk), only([null, 4.2], [0, 2], walk, 'day')]).toEqual([
    '周二记录了3次',
    '记录了3次',
  ])
  expect([only([4, null, 4.2], [1, 0, 1]), only([4], [1], walk), only([null])]).toEqual(['', '', ''])
})

test('calculates the average of all records, even if some positions have several', () => {
  const average = (isMeasure: boolean) =>
    toGrowthChart({ isMeasure, series: [{ data: [30, null, 10], counts: [3, 0, 1] }] }, 'week', MARCH_5).averages[0]
      .text
  expect([average(false), average(true)]).toEqual(['平均数据:10.0', '平均数据:25.0'])
})

test.each<[string, GrowthSeries[], number | undefined]>([
  ['only gaps', [{ data: [null, 'abc'] }], 10],
  ['only zeros in a scatter', [{ type: 'scatter', data: [0, 0] }], 10],
  ['zeros on a line', [{ data: [0, 0] }], undefined],
])('sets the end of the value axis for %s', (_, series, max) => {
  expect(getDrawnOption(series).yAxis[0].max).toBe(max)
})

test('keeps the names of the parts of a pie chart', () => {
  const { series, xAxis } = getDrawnOption([{ type: 'pie', data: [{ name: '主粮', value: '3' }, 2] }])
  expect(series[0].data).toEqual([{ name: '主粮', value: 3 }, { value: 2 }])
  expect(xAxis).toBeUndefined()
})

test('labels 29 February in a leap year', () => {
  expect(getAxisLabels('month', new Date('2024-02-10T12:00')).at(-1)).toBe('29日')
})
