import { expect, it } from 'vitest'
import { getAxisScale } from './readings-chart'

it.each([
  [[26.1], 1, [25.9, 26.3]],
  [[180], 0, [178, 182]],
  [[120, null, 121], 0, [119, 123]],
  [[25.7, 26.4], 1, [25.6, 26.4]],
  [[-3, 29.6], 1, [-10, 30]],
  [[172, 209.6], 0, [170, 210]],
  [[1, 3999], 0, [0, 4000]],
  [[999, 4990], 0, [0, 6000]],
  [[null], 0, [0, 4]],
])('calculates the range of an axis for %j', (values, decimals, numbers) => {
  const { min, max, interval } = getAxisScale(values, decimals)
  expect([min, max]).toEqual(numbers)
  expect((max - min) / interval).toBeCloseTo(4)
})
