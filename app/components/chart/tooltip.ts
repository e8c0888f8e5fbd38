import type { ChartOption } from './option'

/** The value of one series at the touched position, as the chart library reports it. */
interface TouchedPoint {
  axisValueLabel?: string
  seriesIndex?: number
  seriesName?: string
  color?: unknown
  value?: unknown
}

function createElement(tag: string, ...content: (string | Node)[]) {
  const node = document.createElement(tag)
  node.append(...content)
  return node
}

function createSeriesLine({ seriesIndex = 0, seriesName = '', color, value }: TouchedPoint, { series }: ChartOption) {
  const mark = createElement('i')
  mark.style.background = String(color)
  const pointValue = Array.isArray(value) ? value.at(-1) : value
  const text = Number.isFinite(pointValue) ? `${pointValue}${series[seriesIndex]?.unit ?? ''}` : '无'
  return createElement('span', mark, `${seriesName}: `, createElement('b', text))
}

/**
 * Creates the tooltip that shows the values at the touched position. It creates elements instead of an HTML text,
 * because the names of series may come from the backend.
 */
export function createTooltip(points: TouchedPoint[], option: ChartOption): HTMLElement {
  const tooltip = createElement('div', createElement('strong', points[0]?.axisValueLabel ?? ''))
  tooltip.append(...points.map((point) => createSeriesLine(point, option)))
  tooltip.className = 'tooltip'
  return tooltip
}
