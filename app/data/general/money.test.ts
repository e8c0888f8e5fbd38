import { expect, test } from 'vitest'
import { formatPrice, formatYuanWithMinimalDecimals, formatWholeYuan, formatYuan, toFen } from './money'

test.each([
  [0, '¥0.00', '0.00', '0', '0'],
  [5, '¥0.05', '0.05', '0.05', '0'],
  [990, '¥9.90', '9.90', '9.9', '10'],
  [1050, '¥10.50', '10.50', '10.5', '11'],
  [123456789, '¥1234567.89', '1234567.89', '1234567.89', '1234568'],
  [-500, '-¥5.00', '-5.00', '-5', '-5'],
])('formats %i fen as %s, %s, %s and %s', (fen, ...texts) => {
  expect([formatPrice(fen), formatYuan(fen), formatYuanWithMinimalDecimals(fen), formatWholeYuan(fen)]).toEqual(texts)
})

test.each([
  ['¥9.99', 999],
  ['￥ 1,299', 129900],
  [1.15, 115],
  [29.97, 2997],
  ['', NaN],
  ['免费', NaN],
])('converts %s yuan to %i fen', (yuan, fen) => expect(toFen(yuan)).toBe(fen))
