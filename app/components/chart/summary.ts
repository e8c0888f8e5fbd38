import type { ChartOption } from './option'

/** The places along the bottom of a chart. */
const placesOf = ({ xAxis }: ChartOption) => ([xAxis].flat() as { data?: unknown[] }[])[0]?.data ?? []

const numberOf = (point: unknown) => {
  const value = point && typeof point === 'object' && 'value' in point ? point.value : point
  return typeof value === 'number' && Number.isFinite(value) ? value : null
}

function summaryOf({ name, data, unit = '' }: ChartOption['series'][number], places: unknown[]): string {
  const points = (Array.isArray(data) ? data : [])
    .map((point, at) => ({ value: numberOf(point)!, place: (point as { name?: string } | null)?.name ?? places[at] }))
    .filter(({ value }) => value !== null)
    .sort((one, other) => one.value - other.value)
  const tell = ({ value, place }: (typeof points)[number]) => `${value}${unit}${place ? `（${place}）` : ''}`
  if (!points.length) return `${name ?? ''}没有数据`
  return `${name ?? ''}最低${tell(points[0]!)}，最高${tell(points.at(-1)!)}`
}

/** What a chart shows, in words for those who cannot see it. */
export function chartInWords(option: ChartOption): string {
  const places = placesOf(option)
  return option.series.map((series) => summaryOf(series, places)).join('；')
}
