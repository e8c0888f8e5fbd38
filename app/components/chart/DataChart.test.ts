/*
 * Draws charts with the real library and checks their description, tooltip, empty state and marks.
 * The component draws some time after it is mounted, so the tests that look at the drawing repeat
 * their checks until it is there. `openChart` gives the chart a fixed size, and `moveMouseTo`
 * turns a share of its width into a mouse position. The lines come from `createLineWithGaps`,
 * where `null` is a missing value.
 */
import { beforeAll, expect, it, vi } from 'vitest'
import { mountComponent } from '../../testing/mount'
import DataChart from './DataChart.vue'
import { createLineWithGaps } from './lines'
import type { ChartOption } from './option'

// The chart library is large. It is loaded here, so that the first test doesn't have to wait for it.
beforeAll(() => import('./engine'))

const option: ChartOption = {
  xAxis: { type: 'category', data: ['周一', '周二', '周三'], boundaryGap: false },
  yAxis: { type: 'value' },
  series: [
    { type: 'line', name: '<b>体重</b>', unit: 'kg', ...createLineWithGaps([0, null, 3]) },
    { type: 'line', name: '食量', ...createLineWithGaps([1, 2, null]) },
  ],
}

function openChart(initialOption: ChartOption | null) {
  const mounted = mountComponent(DataChart, { option: initialOption, label: '体重' })
  const chart = mounted.host.querySelector<HTMLElement>('.chart')!
  chart.style.cssText = 'width: 300px; height: 200px'
  return { ...mounted, chart }
}

/** Moves the mouse to a horizontal position in the chart, from 0 (left) to 1 (right). */
function moveMouseTo(chart: HTMLElement, position: number) {
  const area = chart.querySelector('svg')!
  const { left, top, width, height } = area.getBoundingClientRect()
  const options = { clientX: left + width * position, clientY: top + height / 2, bubbles: true }
  area.dispatchEvent(new MouseEvent('mousemove', options))
}

it('describes the lowest and highest values for screen readers', () => {
  const { chart } = openChart(option)
  // Gaps are skipped, but 0 is a value: of 0, null and 3 the lowest is 0. The unit is added just
  // for the series that has one.
  expect(chart.querySelector('[role=img]')!.ariaLabel).toBe(
    '体重：<b>体重</b>最低0kg（周一），最高3kg（周三）；食量最低1（周一），最高2（周二）',
  )
})

it('shows the values at the touched position, with a word for gaps, and shows names as plain text', async () => {
  const { chart } = openChart(option)
  await vi.waitFor(() => expect(chart.querySelector('svg text')).toBeTruthy())
  const getTooltipAt = (position: number) => {
    moveMouseTo(chart, position)
    return [...chart.querySelectorAll('.tooltip > *')].map((line) => line.textContent)
  }
  // The mouse moves again with each try, because the chart may not react to the first move yet.
  // The three days lie at about 0, 0.5 and 1, so 0.2 is nearest to 周一.
  await vi.waitFor(() => expect(getTooltipAt(0.2)).toEqual(['周一', '<b>体重</b>: 0kg', '食量: 1']))
  await vi.waitFor(() => expect(getTooltipAt(0.5)).toEqual(['周二', '<b>体重</b>: 无', '食量: 2']))
})

it('shows a text while there is no data, and the chart once there is', async () => {
  const { chart, props } = openChart(null)
  expect(chart.textContent).toContain('暂无数据')
  props.option = option
  await vi.waitFor(() => expect(chart.querySelector('svg text')).toBeTruthy())
  expect(chart.textContent).not.toContain('暂无数据')
})

// A line needs two neighbouring values, so a lone one would be invisible without a mark. In the
// first row 1 and 3 stand alone, while 5 and 6 are joined. In the last row 0 and 1 are joined, so
// nothing needs a mark.
it.each([
  { values: [1, null, 3, null, null, 5, 6], isolated: [1, 3] },
  { values: [0, null, null], isolated: [0] },
  { values: [0, 1, null, 0], isolated: [0] },
  { values: [0, 1, null], isolated: [] },
])('always marks the values of $values that have no neighbour', ({ values, isolated }) => {
  const { data, showSymbol } = createLineWithGaps(values)
  // A point that is still a plain number counts as marked. With `showSymbol` off there are no
  // marks, so the list is empty.
  expect(showSymbol ? data.filter((point) => typeof point === 'number') : []).toEqual(isolated)
})

it('marks a single value even where the axis has no label', async () => {
  const days = Array.from({ length: 31 }, (_, day) => `${day + 1}日`)
  // With an interval of 29 the labels are at 1日 and 31日. The value is at 7日, where a mark that
  // depends on a label would be missing.
  const { chart } = openChart({
    xAxis: { type: 'category', data: days, axisLabel: { interval: 29 } },
    yAxis: { type: 'value' },
    series: [{ type: 'line', name: '体重', ...createLineWithGaps(days.map((_, day) => (day === 6 ? 3 : null))) }],
  })
  await vi.waitFor(() => expect(chart.querySelector('svg path[stroke="#fff"]')).toBeTruthy())
})
