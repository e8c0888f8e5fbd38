import type {
  BarSeriesOption,
  LineSeriesOption,
  PieSeriesOption,
  RadarSeriesOption,
  ScatterSeriesOption,
} from 'echarts/charts'
import type { GridComponentOption, LegendComponentOption, RadarComponentOption } from 'echarts/components'
import type { ComposeOption } from 'echarts/core'

type SeriesOption = BarSeriesOption | LineSeriesOption | PieSeriesOption | RadarSeriesOption | ScatterSeriesOption

/** A chart as the engine takes it; a series may name the unit that the readout adds to its values. */
export type ChartOption = Omit<
  ComposeOption<GridComponentOption | LegendComponentOption | RadarComponentOption>,
  'series'
> & {
  series: (SeriesOption & { unit?: string })[]
}
