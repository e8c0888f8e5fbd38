/*
 * Turns chart options into one Chinese sentence that names the lowest and highest point of each
 * series. Points are copied into plain pairs of value and label, cleared of gaps and sorted by
 * value, so the first and last are the extremes and the options stay unchanged.
 */
import type { ChartOption } from './option'

const getXAxisLabels = ({ xAxis }: ChartOption) => ([xAxis].flat() as { data?: unknown[] }[])[0]?.data ?? []

const findPointValue = (point: unknown) => {
  const value = point && typeof point === 'object' && 'value' in point ? point.value : point
  return typeof value === 'number' && Number.isFinite(value) ? value : null
}

function describeSeries({ name, data, unit = '' }: ChartOption['series'][number], xAxisLabels: unknown[]): string {
  // Labels are looked up before the gaps are filtered out, because afterwards the indexes would no
  // longer match the x axis.
  const points = (Array.isArray(data) ? data : [])
    .map((point, index) => ({
      value: findPointValue(point)!,
      label: (point as { name?: string } | null)?.name ?? xAxisLabels[index],
    }))
    .filter(({ value }) => value !== null)
    .sort((a, b) => a.value - b.value)
  const formatPoint = ({ value, label }: (typeof points)[number]) => `${value}${unit}${label ? `（${label}）` : ''}`
  if (!points.length) return `${name ?? ''}没有数据`
  return `${name ?? ''}最低${formatPoint(points[0]!)}，最高${formatPoint(points.at(-1)!)}`
}

/** Describes a chart for screen readers, with the lowest and highest value of each series. */
export function describeChart(option: ChartOption): string {
  const xAxisLabels = getXAxisLabels(option)
  return option.series.map((series) => describeSeries(series, xAxisLabels)).join('；')
}
