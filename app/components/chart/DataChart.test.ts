import { beforeAll, expect, it, vi } from 'vitest'
import { mountComponent } from '../../testing/mount'
import DataChart from './DataChart.vue'
import { lineThrough } from './lines'
import type { ChartOption } from './option'

// Large: the first one waits for it.
beforeAll(() => import('./engine'))

const option: ChartOption = {
  xAxis: { type: 'category', data: ['周一', '周二', '周三'], boundaryGap: false },
  yAxis: { type: 'value' },
  series: [
    { type: 'line', name: '<b>体重</b>', unit: 'kg', ...lineThrough([0, null, 3]) },
    { type: 'line', name: '食量', ...lineThrough([1, 2, null]) },
  ],
}

function open(given: ChartOption | null) {
  const mounted = mountComponent(DataChart, { option: given, label: '体重' })
  const chart = mounted.host.querySelector<HTMLElement>('.chart')!
  chart.style.cssText = 'width: 300px; height: 200px'
  return { ...mounted, chart }
}

/** Where the engine hears a mouse or a finger. */
function touchAt(chart: HTMLElement, share: number) {
  const area = chart.querySelector('svg')!
  const { left, top, width, height } = area.getBoundingClientRect()
  const at = { clientX: left + width * share, clientY: top + height / 2, bubbles: true }
  area.dispatchEvent(new MouseEvent('mousemove', at))
}

it('tells those who cannot see it the lowest and highest values', () => {
  const { chart } = open(option)
  expect(chart.querySelector('[role=img]')!.ariaLabel).toBe(
    '体重：<b>体重</b>最低0kg（周一），最高3kg（周三）；食量最低1（周一），最高2（周二）',
  )
})

it('tells the values at the place that is touched: a gap is none, 0 is a value, a name is no markup', async () => {
  const { chart } = open(option)
  await vi.waitFor(() => expect(chart.querySelector('svg text')).toBeTruthy())
  const readoutAt = (share: number) => {
    touchAt(chart, share)
    return [...chart.querySelectorAll('.readout > *')].map((line) => line.textContent)
  }
  await vi.waitFor(() => expect(readoutAt(0.2)).toEqual(['周一', '<b>体重</b>: 0kg', '食量: 1']))
  await vi.waitFor(() => expect(readoutAt(0.5)).toEqual(['周二', '<b>体重</b>: 无', '食量: 2']))
})

it('says that there is nothing to draw, and draws what comes later', async () => {
  const { chart, props } = open(null)
  expect(chart.textContent).toContain('暂无数据')
  props.option = option
  await vi.waitFor(() => expect(chart.querySelector('svg text')).toBeTruthy())
  expect(chart.textContent).not.toContain('暂无数据')
})

it.each([
  { values: [1, null, 3, null, null, 5, 6], lone: [1, 3] },
  { values: [0, null, null], lone: [0] },
  { values: [0, 1, null, 0], lone: [0] },
  { values: [0, 1, null], lone: [] },
])('marks the values of $values to which no line leads', ({ values, lone }) => {
  const { data, showSymbol } = lineThrough(values)
  expect(showSymbol ? data.filter((point) => typeof point === 'number') : []).toEqual(lone)
})

it('shows a lone reading also where the axis has no label', async () => {
  const days = Array.from({ length: 31 }, (_, day) => `${day + 1}日`)
  const { chart } = open({
    xAxis: { type: 'category', data: days, axisLabel: { interval: 29 } },
    yAxis: { type: 'value' },
    series: [{ type: 'line', name: '体重', ...lineThrough(days.map((_, day) => (day === 6 ? 3 : null))) }],
  })
  await vi.waitFor(() => expect(chart.querySelector('svg path[stroke="#fff"]')).toBeTruthy())
})
