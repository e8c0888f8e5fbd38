import { expect, test } from 'vitest'
import type { PeriodUnit } from '../../data/general/time-labels'
import type { GrowthSeries } from '../../data/pets/growth'
import { placesOf, readChart } from './growth-chart'

const march = new Date('2024-03-05T12:00')
type Drawn = { data: unknown[]; type: string }
const drawn = (series: GrowthSeries[]) => {
  const { option } = readChart({ series }, 'day', march)
  return option as unknown as { series: Drawn[]; yAxis: { max?: number }[]; xAxis?: object[]; legend: object }
}

test('a card adds up what its chart shows, without the noise of binary numbers', () => {
  const chart = readChart(
    {
      title: { text: '饮食' },
      series: [
        { name: 'A', unit: 'kg', data: [0.1, '0.2', '', null] },
        { name: 'B', data: [3] },
        { name: 'C', data: ['null'] },
      ],
    },
    'week',
    march,
  )
  expect(chart).toMatchObject({ name: '饮食', figure: '3.3', unit: 'kg' })
  expect(chart.averages.map(({ text }) => text)).toEqual(['平均A:0.1', '平均B:3.0'])
})

test('measures show the last one instead of a sum; nothing at all is 0', () => {
  expect(readChart({ isMeasure: true, series: [{ data: [5, null, 5.2] }] }, 'day', march).figure).toBe('5.2')
  expect(readChart({}, 'day', march)).toMatchObject({ name: '属性', figure: '0', averages: [] })
})

test('what stands in one place is told with its day and how often it was written down, two places make a curve', () => {
  const walk = { data: [null, 2], counts: [0, 1] }
  const only = (data: (number | null)[], counts?: number[], other: GrowthSeries = {}, span: PeriodUnit = 'week') =>
    readChart({ series: [other, { data, counts }] }, span, march).only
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

test('the average is that of the records, however many of them fall into one place', () => {
  const average = (isMeasure: boolean) =>
    readChart({ isMeasure, series: [{ data: [30, null, 10], counts: [3, 0, 1] }] }, 'week', march).averages[0].text
  expect([average(false), average(true)]).toEqual(['平均数据:10.0', '平均数据:25.0'])
})

test.each<[string, GrowthSeries[], number | undefined]>([
  ['only gaps', [{ data: [null, 'abc'] }], 10],
  ['only zeros in a scatter', [{ type: 'scatter', data: [0, 0] }], 10],
  ['zeros on a line', [{ data: [0, 0] }], undefined],
])('%s: the scale', (_, series, max) => {
  expect(drawn(series).yAxis[0].max).toBe(max)
})

test('the parts of a pie keep their names', () => {
  const { series, xAxis } = drawn([{ type: 'pie', data: [{ name: '主粮', value: '3' }, 2] }])
  expect(series[0].data).toEqual([{ name: '主粮', value: 3 }, { value: 2 }])
  expect(xAxis).toBeUndefined()
})

test('a leap year has its 29 February', () => {
  expect(placesOf('month', new Date('2024-02-10T12:00')).at(-1)).toBe('29日')
})
