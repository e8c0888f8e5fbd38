import type { ChartOption } from './option'

/** What the engine tells of one line at the place that is touched. */
interface Touched {
  axisValueLabel?: string
  seriesIndex?: number
  seriesName?: string
  color?: unknown
  value?: unknown
}

function element(tag: string, ...content: (string | Node)[]) {
  const it = document.createElement(tag)
  it.append(...content)
  return it
}

function line({ seriesIndex = 0, seriesName = '', color, value }: Touched, { series }: ChartOption) {
  const mark = element('i')
  mark.style.background = String(color)
  const reading = Array.isArray(value) ? value.at(-1) : value
  const text = Number.isFinite(reading) ? `${reading}${series[seriesIndex]?.unit ?? ''}` : '无'
  return element('span', mark, `${seriesName}: `, element('b', text))
}

/** The values at the place that is touched. Elements, not a text with tags: names may come from the backend. */
export function readoutOf(touched: Touched[], option: ChartOption): HTMLElement {
  const readout = element('div', element('strong', touched[0]?.axisValueLabel ?? ''))
  readout.append(...touched.map((one) => line(one, option)))
  readout.className = 'readout'
  return readout
}
