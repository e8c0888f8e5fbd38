import { createAreaStyle, createLineWithGaps } from '../../components/chart/lines'
import type { ChartOption } from '../../components/chart/option'
import {
  getAxisLabels,
  type ReadingSeriesByKey,
  type HistoryRange,
  type ReadingKey,
} from '../../data/devices/device-history'

interface Reading {
  key: ReadingKey
  label: string
  unit: string
  color: string
  /** Of the numbers at its scale: always as many, so that the chart does not shift from day to day. */
  decimals: number
}

export const READINGS: readonly [Reading, Reading] = [
  { key: 'temp', label: '平均水温', unit: '℃', color: '#4CAF50', decimals: 1 },
  { key: 'tds', label: '平均水质', unit: '', color: '#2196F3', decimals: 0 },
]

/** Places that have a label of their own; the others are read by touch. */
const PRINTED: Record<HistoryRange, number[]> = {
  day: [0, 4, 8, 12, 16, 20, 23],
  week: [0, 1, 2, 3, 4, 5, 6],
  month: [0, 4, 8, 12, 17, 22, 27],
}

/** Both scales have as many steps, so that they share the lines across the chart. */
const STEPS = 4
const ROUND = [1, 2, 3, 5, 10, 15, 20]

/** Close around what was measured, at round numbers; a single value stands in the middle. */
export function scaleOf(list: (number | null)[], decimals: number) {
  const values = list.filter((value) => value !== null).map((value) => value * 10 ** decimals)
  if (!values.length) return { min: 0, max: STEPS, interval: 1 }
  const highest = Math.max(...values)
  const lowest = Math.min(...values, highest - STEPS / 2)
  const size = 10 ** Math.max(0, Math.floor(Math.log10((highest - lowest) / STEPS)))
  const startFor = (step: number) => Math.floor(lowest / step) * step
  const step = ROUND.map((one) => one * size).find((one) => startFor(one) + STEPS * one >= highest)!
  const start = startFor(step)
  return { min: start / 10 ** decimals, max: (start + STEPS * step) / 10 ** decimals, interval: step / 10 ** decimals }
}

/** Temperature on the left scale and water quality on the right one. null without either. */
export function getChartOption(dataMap: ReadingSeriesByKey, range: HistoryRange, date: Date): ChartOption | null {
  const drawn = READINGS.map((reading, index) => ({ ...reading, index, list: dataMap[reading.key]?.list }))
  if (drawn.some(({ list }) => !list?.length)) return null
  // A scale without values has no numbers: the outermost hour or day needs room of its own there.
  const [left, right] = drawn.map(({ list }) => (list!.some((value) => value !== null) ? 0 : 14))
  return {
    grid: { top: 12, bottom: 0, left, right, containLabel: true },
    xAxis: {
      type: 'category',
      data: getAxisLabels(range, date),
      boundaryGap: false,
      axisLine: { show: false },
      axisLabel: { interval: (place: number) => PRINTED[range].includes(place) },
    },
    yAxis: drawn.map(({ unit, color, decimals, index, list }) => ({
      type: 'value',
      ...scaleOf(list!, decimals),
      splitLine: { show: index === 0 },
      axisLabel: {
        show: list!.some((value) => value !== null),
        formatter: (value: number) => value.toFixed(decimals) + unit,
        color: `color-mix(in srgb, ${color} 60%, var(--ink))`,
      },
    })),
    series: drawn.map(({ label, unit, color, index, list }) => ({
      type: 'line',
      name: label,
      unit,
      color,
      ...createLineWithGaps(list!),
      yAxisIndex: index,
      smooth: true,
      smoothMonotone: 'x',
      lineStyle: { width: 2, type: index ? 'dashed' : 'solid' },
      areaStyle: createAreaStyle(color, index ? 0.15 : 0.3),
    })),
  }
}
