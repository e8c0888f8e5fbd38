import { createAreaStyle, createLineWithGaps } from '../../components/chart/lines'
import type { ChartOption } from '../../components/chart/option'
import {
  getReadingAxisLabels,
  type ReadingSeriesByKey,
  type HistoryRange,
  type ReadingKey,
} from '../../data/devices/device-history'

interface Reading {
  key: ReadingKey
  label: string
  unit: string
  color: string
  /** Number of decimals on the axis. It is fixed, so that the width of the chart doesn't change from day to day. */
  decimals: number
}

export const READINGS: readonly [Reading, Reading] = [
  { key: 'temp', label: '平均水温', unit: '℃', color: '#4CAF50', decimals: 1 },
  { key: 'tds', label: '平均水质', unit: '', color: '#2196F3', decimals: 0 },
]

/** Indexes of the points that have a label on the time axis. Users can touch the chart to read the others. */
const LABELLED_POINTS: Record<HistoryRange, number[]> = {
  day: [0, 4, 8, 12, 16, 20, 23],
  week: [0, 1, 2, 3, 4, 5, 6],
  month: [0, 4, 8, 12, 17, 22, 27],
}

/** Number of steps on each axis. Both have the same number, so that they share the grid lines. */
const AXIS_STEPS = 4
const ROUND_STEPS = [1, 2, 3, 5, 10, 15, 20]

/**
 * Calculates the range of an axis, with round numbers close to the lowest and highest value. A single value is in the
 * middle.
 */
export function getAxisScale(list: (number | null)[], decimals: number) {
  const values = list.filter((value) => value !== null).map((value) => value * 10 ** decimals)
  if (!values.length) return { min: 0, max: AXIS_STEPS, interval: 1 }
  const highestValue = Math.max(...values)
  const lowestValue = Math.min(...values, highestValue - AXIS_STEPS / 2)
  const magnitude = 10 ** Math.max(0, Math.floor(Math.log10((highestValue - lowestValue) / AXIS_STEPS)))
  const getAxisStart = (step: number) => Math.floor(lowestValue / step) * step
  const step = ROUND_STEPS.map((candidate) => candidate * magnitude).find(
    (candidate) => getAxisStart(candidate) + AXIS_STEPS * candidate >= highestValue,
  )!
  const start = getAxisStart(step)
  return {
    min: start / 10 ** decimals,
    max: (start + AXIS_STEPS * step) / 10 ** decimals,
    interval: step / 10 ** decimals,
  }
}

/**
 * Returns the options of a chart with the temperature on the left axis and the water quality on the right one. Returns
 * null if one of them has no data.
 */
export function getChartOption(dataMap: ReadingSeriesByKey, range: HistoryRange, date: Date): ChartOption | null {
  const lines = READINGS.map((reading, index) => ({ ...reading, index, list: dataMap[reading.key]?.list }))
  if (lines.some(({ list }) => !list?.length)) return null
  // Leaves space beside an axis that has no labels, because the first or last label of the time axis would be cut off
  // there.
  const [left, right] = lines.map(({ list }) => (list!.some((value) => value !== null) ? 0 : 14))
  return {
    grid: { top: 12, bottom: 0, left, right, containLabel: true },
    xAxis: {
      type: 'category',
      data: getReadingAxisLabels(range, date),
      boundaryGap: false,
      axisLine: { show: false },
      axisLabel: { interval: (index: number) => LABELLED_POINTS[range].includes(index) },
    },
    yAxis: lines.map(({ unit, color, decimals, index, list }) => ({
      type: 'value',
      ...getAxisScale(list!, decimals),
      splitLine: { show: index === 0 },
      axisLabel: {
        show: list!.some((value) => value !== null),
        formatter: (value: number) => value.toFixed(decimals) + unit,
        color: `color-mix(in srgb, ${color} 60%, var(--ink))`,
      },
    })),
    series: lines.map(({ label, unit, color, index, list }) => ({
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
