import { createAreaStyle, createLineWithGaps } from '../../components/chart/lines'
import type { ChartOption } from '../../components/chart/option'
import type { GrowthChartOption, GrowthSeries } from '../../data/pets/growth'
import { getPeriodAround, type PeriodUnit } from '../../data/general/time-labels'

/** A chart with the figures above it. */
export interface GrowthChart {
  name: string
  figure: string
  unit: string
  averages: { text: string; color: string }[]
  /** When everything was measured, and how often: one place makes no curve. */
  only: string
  option: ChartOption
}

const GREEN = '#50b45a'
const MOST_AVERAGES = 5

type Pair = { name?: string; value?: unknown }

/** Numbers may come as text; anything else is a gap. */
function readNumber(value: unknown): number | null {
  const inner = value && typeof value === 'object' ? (value as Pair).value : value
  const number = typeof inner === 'number' || typeof inner === 'string' ? Number.parseFloat(`${inner}`) : NaN
  return Number.isFinite(number) ? number : null
}
const numbersOf = ({ data }: GrowthSeries) => (data ?? []).map(readNumber)
const isThere = (value: number | null): value is number => value !== null
/** 0.1 and 0.2 are 0.3. */
const sumOf = (values: number[]) => Number(values.reduce((sum, value) => sum + value, 0).toPrecision(12))

const colorOf = ({ lineStyle }: GrowthSeries) => lineStyle?.color ?? GREEN

/** The places along the bottom of a chart that does not name its own. */
export function placesOf(span: PeriodUnit, date: Date): string[] {
  if (span === 'day') return ['00:00', '04:00', '08:00', '12:00', '16:00', '20:00', '24:00']
  if (span === 'week') return [...'一二三四五六日'].map((day) => `周${day}`)
  const count = span === 'year' ? 12 : getPeriodAround(date, 'month').end.getDate()
  return Array.from({ length: count }, (_, place) => `${place + 1}${span === 'year' ? '月' : '日'}`)
}

function completeSeries(series: GrowthSeries) {
  const { type = 'line', itemStyle, label, lineStyle } = series as GrowthSeries & Record<string, object>
  const color = colorOf(series)
  const values = numbersOf(series)
  const edge = { borderColor: 'var(--surface)', borderWidth: 2 }
  switch (type as unknown as string) {
    case 'pie':
      return {
        ...series,
        radius: '65%',
        center: ['50%', '40%'],
        data: values.map((value, place) => ({ name: (series.data![place] as Pair)?.name, value })),
        itemStyle: { borderRadius: 4, ...edge, ...itemStyle },
        label: { show: false, formatter: '{b}: {d}%', ...label },
        emphasis: { label: { show: true, fontWeight: 'bold' } },
      }
    case 'scatter':
      return { ...series, data: values, symbolSize: 8, itemStyle: { color, ...edge, ...itemStyle } }
    case 'bar':
      return { ...series, data: values, color }
    case 'line':
      return {
        ...series,
        ...createLineWithGaps(values),
        type,
        color,
        smooth: true,
        smoothMonotone: 'x',
        connectNulls: false,
        lineStyle: { color, width: 2, ...lineStyle },
        areaStyle: createAreaStyle(color, 0.25),
      }
    default:
      return { ...series, data: values }
  }
}

const asList = (axis: unknown) => [axis ?? {}].flat() as { data?: unknown[] }[]

function completeOption(given: GrowthChartOption, span: PeriodUnit, date: Date): ChartOption {
  const { title: _, label: __, isMeasure: ___, series = [], xAxis, yAxis, grid, legend, ...rest } = given
  const drawn = { ...rest, series: series.map(completeSeries) }
  if (series.some(({ type }) => type === 'pie'))
    return { ...drawn, legend: { type: 'scroll', bottom: 0, left: 'left', ...(legend as object) } } as ChartOption

  const isEmpty = !series.some((one) =>
    numbersOf(one).some((value) => value !== null && (value || one.type !== 'scatter')),
  )
  return {
    ...drawn,
    legend,
    grid: { top: '7%', bottom: '4%', left: '2%', right: '5%', containLabel: true, ...(grid as object) },
    xAxis: asList(xAxis).map((axis) => ({
      type: 'category',
      boundaryGap: series.some(({ type }) => type === 'bar'),
      ...axis,
      data: axis.data?.length ? axis.data : placesOf(span, date),
    })),
    yAxis: asList(yAxis).map((axis) => ({
      type: 'value',
      // A weight between 5.1 and 5.3 would be a straight line far above nothing.
      ...(given.isMeasure && { scale: true, boundaryGap: ['20%', '20%'] }),
      // Records have two decimals.
      minInterval: 0.01,
      splitLine: { show: false },
      ...axis,
      ...(isEmpty && { min: 0, max: 10 }),
    })),
  } as ChartOption
}

/** The average of all records; where the backend does not tell how many each place stands for, that of all places. */
function averageOf(series: GrowthSeries, isMeasure?: boolean): number {
  const known = numbersOf(series).flatMap((value, place) =>
    isThere(value) ? { value, count: series.counts?.[place] ?? 1 } : [],
  )
  // A place has the sum of its records, or their mean when they are measurements, such as weights.
  const sum = sumOf(known.map(({ value, count }) => (isMeasure ? value * count : value)))
  return sum / sumOf(known.map(({ count }) => count))
}

/** When everything was measured, and how often, if all of it stands at one place of the chart; else empty. */
function lonePlace(series: GrowthSeries[], places: string[]): string {
  const found = series.flatMap((one) =>
    numbersOf(one).flatMap((value, place) => (isThere(value) ? { place, count: one.counts?.[place] } : [])),
  )
  if (new Set(found.map(({ place }) => place)).size !== 1) return ''
  const count = found.every(({ count }) => count) && sumOf(found.map(({ count }) => count!))
  return `${places[found[0].place] ?? ''}${count ? `记录了${count === 1 ? '一' : count}次` : '有记录'}`
}

/** Completes what the backend has composed for a period. */
export function readChart(given: GrowthChartOption, span: PeriodUnit, date: Date): GrowthChart {
  const { series = [], isMeasure } = given
  const values = series.flatMap((one) => numbersOf(one).filter(isThere))
  return {
    name: given.title?.text || given.label || '属性',
    // Measurements are not added up: of two weights the last one counts.
    figure: `${(isMeasure ? values.at(-1) : sumOf(values)) ?? 0}`,
    unit: series[0]?.unit ?? '',
    // The places of a day are hours apart.
    only: lonePlace(series, span === 'day' ? [] : placesOf(span, date)),
    averages: series
      .filter((one) => numbersOf(one).some(isThere))
      .slice(0, MOST_AVERAGES)
      .map((one) => ({
        text: `平均${one.name ?? '数据'}:${averageOf(one, isMeasure).toFixed(1)}`,
        color: colorOf(one),
      })),
    option: completeOption(given, span, date),
  }
}
