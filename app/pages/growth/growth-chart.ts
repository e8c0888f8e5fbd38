import { createAreaStyle, createLineWithGaps } from '../../components/chart/lines'
import type { ChartOption } from '../../components/chart/option'
import type { GrowthChartOption, GrowthSeries } from '../../data/pets/growth'
import { getPeriodAround, type PeriodUnit } from '../../data/general/time-labels'

/** A growth chart with the texts above it. */
export interface GrowthChart {
  name: string
  /** The sum of all values, or the last one for measurements such as weights. */
  mainValue: string
  unit: string
  averages: { text: string; color: string }[]
  /**
   * If all values belong to one position on the time axis, this text is shown instead of the chart. It says when and
   * how often something was recorded. Otherwise empty.
   */
  textInsteadOfChart: string
  option: ChartOption
}

const DEFAULT_COLOR = '#50b45a'
const MAX_AVERAGES = 5

type NamedValue = { name?: string; value?: unknown }

/**
 * Converts a value from the backend, which can be a number, a text, or an object with a `value`. Returns null if it is
 * not a number.
 */
function toNumber(value: unknown): number | null {
  const innerValue = value && typeof value === 'object' ? (value as NamedValue).value : value
  const number =
    typeof innerValue === 'number' || typeof innerValue === 'string' ? Number.parseFloat(`${innerValue}`) : NaN
  return Number.isFinite(number) ? number : null
}
const getSeriesValues = ({ data }: GrowthSeries) => (data ?? []).map(toNumber)
const isNumber = (value: number | null): value is number => value !== null
/** Adds numbers without the small errors of binary fractions, so that 0.1 + 0.2 is 0.3. */
const calculateSum = (values: number[]) => Number(values.reduce((sum, value) => sum + value, 0).toPrecision(12))

const getSeriesColor = ({ lineStyle }: GrowthSeries) => lineStyle?.color ?? DEFAULT_COLOR

/** Returns the labels of the time axis, for charts that have none. */
export function getAxisLabels(unit: PeriodUnit, date: Date): string[] {
  if (unit === 'day') return ['00:00', '04:00', '08:00', '12:00', '16:00', '20:00', '24:00']
  if (unit === 'week') return [...'一二三四五六日'].map((day) => `周${day}`)
  const count = unit === 'year' ? 12 : getPeriodAround(date, 'month').end.getDate()
  return Array.from({ length: count }, (_, index) => `${index + 1}${unit === 'year' ? '月' : '日'}`)
}

/** Adds colours, line widths and similar options to the series of a chart. Options from the backend have priority. */
function toStyledSeries(series: GrowthSeries) {
  const { type = 'line', itemStyle, label, lineStyle } = series as GrowthSeries & Record<string, object>
  const color = getSeriesColor(series)
  const values = getSeriesValues(series)
  const border = { borderColor: 'var(--surface)', borderWidth: 2 }
  switch (type as unknown as string) {
    case 'pie':
      return {
        ...series,
        radius: '65%',
        center: ['50%', '40%'],
        data: values.map((value, index) => ({ name: (series.data![index] as NamedValue)?.name, value })),
        itemStyle: { borderRadius: 4, ...border, ...itemStyle },
        label: { show: false, formatter: '{b}: {d}%', ...label },
        emphasis: { label: { show: true, fontWeight: 'bold' } },
      }
    case 'scatter':
      return { ...series, data: values, symbolSize: 8, itemStyle: { color, ...border, ...itemStyle } }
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

/** Returns the axes as a list. The backend sends a list, a single axis or none. */
const toAxisList = (axisOrList: unknown) => [axisOrList ?? {}].flat() as { data?: unknown[] }[]

/** Adds axes and margins to a chart from the backend, and colours and line widths to its series. */
function toChartOption(chart: GrowthChartOption, unit: PeriodUnit, date: Date): ChartOption {
  const { title: _, label: __, isMeasure: ___, series = [], xAxis, yAxis, grid, legend, ...rest } = chart
  const commonOptions = { ...rest, series: series.map(toStyledSeries) }
  if (series.some(({ type }) => type === 'pie'))
    return {
      ...commonOptions,
      legend: { type: 'scroll', bottom: 0, left: 'left', ...(legend as object) },
    } as ChartOption

  const isEmpty = !series.some((singleSeries) =>
    getSeriesValues(singleSeries).some((value) => value !== null && (value || singleSeries.type !== 'scatter')),
  )
  return {
    ...commonOptions,
    legend,
    grid: { top: '7%', bottom: '4%', left: '2%', right: '5%', containLabel: true, ...(grid as object) },
    xAxis: toAxisList(xAxis).map((axis) => ({
      type: 'category',
      boundaryGap: series.some(({ type }) => type === 'bar'),
      ...axis,
      data: axis.data?.length ? axis.data : getAxisLabels(unit, date),
    })),
    yAxis: toAxisList(yAxis).map((axis) => ({
      type: 'value',
      // The axis for measurements doesn't begin at 0. Weights between 5.1 and 5.3 would look like a straight line.
      ...(chart.isMeasure && { scale: true, boundaryGap: ['20%', '20%'] }),
      // The values of records have at most two decimals.
      minInterval: 0.01,
      splitLine: { show: false },
      ...axis,
      ...(isEmpty && { min: 0, max: 10 }),
    })),
  } as ChartOption
}

/**
 * Returns the average of all records. If the backend doesn't say how many records belong to each position of the time
 * axis, returns the average of all positions.
 */
function calculateAverage(series: GrowthSeries, hasMeasurements?: boolean): number {
  const valuesWithCount = getSeriesValues(series).flatMap((value, index) =>
    isNumber(value) ? { value, count: series.counts?.[index] ?? 1 } : [],
  )
  // A value in the chart is the sum of several records. For measurements such as weights, it is their average.
  const sum = calculateSum(valuesWithCount.map(({ value, count }) => (hasMeasurements ? value * count : value)))
  return sum / calculateSum(valuesWithCount.map(({ count }) => count))
}

/**
 * Returns a text that says when and how often something was recorded, if all values belong to one position of the time
 * axis. Otherwise returns an empty text.
 */
function formatTextInsteadOfChart(series: GrowthSeries[], labels: string[]): string {
  const valuePositions = series.flatMap((singleSeries) =>
    getSeriesValues(singleSeries).flatMap((value, index) =>
      isNumber(value) ? { index, count: singleSeries.counts?.[index] } : [],
    ),
  )
  if (new Set(valuePositions.map(({ index }) => index)).size !== 1) return ''
  const count = valuePositions.every(({ count }) => count) && calculateSum(valuePositions.map(({ count }) => count!))
  return `${labels[valuePositions[0].index] ?? ''}${count ? `记录了${count === 1 ? '一' : count}次` : '有记录'}`
}

/** Adds the missing options and texts to a chart from the backend. `date` is in the period of the chart. */
export function toGrowthChart(chart: GrowthChartOption, unit: PeriodUnit, date: Date): GrowthChart {
  const { series = [], isMeasure } = chart
  const values = series.flatMap((singleSeries) => getSeriesValues(singleSeries).filter(isNumber))
  return {
    name: chart.title?.text || chart.label || '属性',
    mainValue: `${(isMeasure ? values.at(-1) : calculateSum(values)) ?? 0}`,
    unit: series[0]?.unit ?? '',
    // For a single day, the text contains no time, because the labels are four hours apart.
    textInsteadOfChart: formatTextInsteadOfChart(series, unit === 'day' ? [] : getAxisLabels(unit, date)),
    averages: series
      .filter((singleSeries) => getSeriesValues(singleSeries).some(isNumber))
      .slice(0, MAX_AVERAGES)
      .map((singleSeries) => ({
        text: `平均${singleSeries.name ?? '数据'}:${calculateAverage(singleSeries, isMeasure).toFixed(1)}`,
        color: getSeriesColor(singleSeries),
      })),
    option: toChartOption(chart, unit, date),
  }
}
