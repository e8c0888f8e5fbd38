import { BarChart, LineChart, PieChart, ScatterChart } from 'echarts/charts'
import { GridComponent, LegendComponent, TooltipComponent } from 'echarts/components'
import { init, setPlatformAPI, use } from 'echarts/core'
import { LegacyGridContainLabel } from 'echarts/features'
import { SVGRenderer } from 'echarts/renderers'

/** What draws the charts. Large, so it is loaded with the first chart in sight, never with a page's own code. */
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

// Without a canvas the engine estimates how wide its texts are. Measuring them takes half the time of a drawing.
setPlatformAPI({ createCanvas: () => null as never })

const axis = (fontSize: number) => ({
  axisLine: { lineStyle: { color: 'var(--line)' } },
  axisTick: { show: false },
  axisLabel: { color: 'var(--soft)', fontSize, hideOverlap: true },
  splitLine: { lineStyle: { color: 'var(--line)' } },
})

/** The app's colours as they are in its styles: a drawing in SVG follows the dark mode by itself. */
export function createChart(element: HTMLElement) {
  const fontSize = parseFloat(getComputedStyle(element).fontSize)
  const theme = {
    color: ['#51b459', '#3b82f6', '#f59e0b', '#ef4444', '#06b6d4', '#9c27b0'],
    textStyle: { fontFamily: 'inherit' },
    categoryAxis: axis(fontSize),
    valueAxis: axis(fontSize),
    // Otherwise a lone reading shows only where the axis has a label.
    line: { showAllSymbol: true },
    legend: { textStyle: { color: 'var(--soft)', fontSize } },
  }
  return init(element, theme, { renderer: 'svg' })
}
