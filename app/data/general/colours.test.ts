import { expect, test } from 'vitest'
import { hexToRgb, hslToRgb, getTextColor, rgbToHex, rgbToHsl, rgbToNumber } from './colours'

test.each([
  ['#FF8000', 0xff8000],
  [' f80 ', 0xff8800],
  ['rgba(1, 2, 3, 0.5)', 0x010203],
  ['rgb(1, 2)', null],
  ['#12345', null],
  ['#GG0000', null],
  ['', null],
])('parses the colour "%s" as %s', (text, value) => {
  const colour = hexToRgb(text)
  expect(colour && rgbToNumber(colour)).toBe(value)
})

test.each([
  ['#FF0000', [0, 100, 50]],
  ['#00FFC0', [165.2, 100, 50]],
  ['#FF00FF', [300, 100, 50]],
  ['#FF0001', [359.8, 100, 50]],
  ['#FFBFBF', [0, 100, 87.5]],
  ['#336699', [210, 50, 40]],
  ['#808080', [0, 0, 50.2]],
  ['#000000', [0, 0, 0]],
])('converts %s to the hue, saturation and lightness %o, and back', (hex, expected) => {
  const { h, s, l } = rgbToHsl(hexToRgb(hex)!)
  expect([h, s, l].map((value) => Math.round(value * 10) / 10)).toEqual(expected)
  expect(rgbToHex(hslToRgb(h, s, l))).toBe(hex)
})

test('rounds red, green and blue and limits them to 0 to 255', () => {
  expect(rgbToHex({ r: 300, g: -4, b: 9.6 })).toBe('#FF000A')
})

test.each([
  ['#FFD700', '#000'],
  ['#FF0000', '#000'],
  ['#0000FF', '#fff'],
  ['#2255AA', '#fff'],
])('returns the text colour for the background %s: %s', (colour, ink) =>
  expect(getTextColor(hexToRgb(colour)!)).toBe(ink),
)
