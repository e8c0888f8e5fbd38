import { BarChart, LineChart, PieChart, ScatterChart } from 'echarts/charts'
import { GridComponent, LegendComponent, TooltipComponent } from 'echarts/components'
import { init, setPlatformAPI, use } from 'echarts/core'
import { LegacyGridContainLabel } from 'echarts/features'
import { SVGRenderer } from 'echarts/renderers'

// Registers the parts of the chart library that the app uses. The library is large, so other files load this one with a
// dynamic `import()`.
use([
  BarChart,
  LineChart,
  PieChart,
  ScatterChart,
  GridComponent,
  LegacyGridContainLabel,
  LegendComponent,
  TooltipComponent,
  SVGRenderer,
])

// The chart library measures texts with a canvas, which takes half of the drawing time. Without a canvas it estimates
// their widths.
setPlatformAPI({ createCanvas: () => null as never })

const createAxisTheme = (fontSize: number) => ({
  axisLine: { lineStyle: { color: 'var(--line)' } },
  axisTick: { show: false },
  axisLabel: { color: 'var(--soft)', fontSize, hideOverlap: true },
  splitLine: { lineStyle: { color: 'var(--line)' } },
})

/**
 * Creates an empty chart in an element. The chart is an SVG and uses the CSS variables of the app, so that its colours
 * follow the dark mode.
 */
export function createChart(element: HTMLElement) {
  const fontSize = parseFloat(getComputedStyle(element).fontSize)
  const theme = {
    color: ['#51b459', '#3b82f6', '#f59e0b', '#ef4444', '#06b6d4', '#9c27b0'],
    textStyle: { fontFamily: 'inherit' },
    categoryAxis: createAxisTheme(fontSize),
    valueAxis: createAxisTheme(fontSize),
    // Shows the marks of all values that have one. By default, a mark is only shown where the axis has a label.
    line: { showAllSymbol: true },
    legend: { textStyle: { color: 'var(--soft)', fontSize } },
  }
  return init(element, theme, { renderer: 'svg' })
}
