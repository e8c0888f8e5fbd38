import type { BarSeriesOption, LineSeriesOption, PieSeriesOption, ScatterSeriesOption } from 'echarts/charts'
import type { GridComponentOption, LegendComponentOption } from 'echarts/components'
import type { ComposeOption } from 'echarts/core'

type SeriesOption = BarSeriesOption | LineSeriesOption | PieSeriesOption | ScatterSeriesOption

/** Options for the chart library. Each series can also have a unit, which the tooltip shows after its values. */
export type ChartOption = Omit<ComposeOption<GridComponentOption | LegendComponentOption>, 'series'> & {
  series: (SeriesOption & { unit?: string })[]
}
