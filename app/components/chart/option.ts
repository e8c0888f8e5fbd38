import type { BarSeriesOption, LineSeriesOption, PieSeriesOption, ScatterSeriesOption } from 'echarts/charts'
import type { GridComponentOption, LegendComponentOption } from 'echarts/components'
import type { ComposeOption } from 'echarts/core'

type SeriesOption = BarSeriesOption | LineSeriesOption | PieSeriesOption | ScatterSeriesOption

/** A chart as the engine takes it; a series may name the unit that the readout adds to its values. */
export type ChartOption = Omit<ComposeOption<GridComponentOption | LegendComponentOption>, 'series'> & {
  series: (SeriesOption & { unit?: string })[]
}
