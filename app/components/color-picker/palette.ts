import { hslToRgb, rgbToHsl, type Rgb } from '../../data/general/colours'

/** A position on the palette, as fractions of its width and height. The top left corner is 0, 0. */
export interface PalettePosition {
  x: number
  y: number
}

/** Share of white in the colours at the lower edge of the palette. There is none at the upper edge. */
export const MAX_WHITE = 0.75

const hueToRgb = (hue: number) => hslToRgb(hue, 100, 50)
const mapChannels = <Value>({ r, g, b }: Rgb, change: (value: number, channel: keyof Rgb) => Value) => ({
  r: change(r, 'r'),
  g: change(g, 'g'),
  b: change(b, 'b'),
})

export function getColorAt({ x, y }: PalettePosition): Rgb {
  const white = y * MAX_WHITE
  return mapChannels(hueToRgb(x * 360), (value) => Math.round(value * (1 - white) + 255 * white))
}

/**
 * Returns the position of a colour on the palette, or of the most similar one. Red is at both sides, and this returns
 * the left one.
 */
export function getNearestPosition(rgb: Rgb): PalettePosition {
  const { h } = rgbToHsl(rgb)
  const whites = mapChannels(hueToRgb(h), (pure, channel) => (pure < 255 ? (rgb[channel] - pure) / (255 - pure) : 0))
  const white = Math.max(whites.r, whites.g, whites.b)
  return { x: h / 360, y: Math.min(white, MAX_WHITE) / MAX_WHITE }
}

/**
 * Returns where the cursor is shown when the palette opens with a colour that was not picked on it. Grey is at the
 * bottom.
 */
export function getInitialPosition(rgb: Rgb): PalettePosition {
  const { h, s } = rgbToHsl(rgb)
  return { x: h / 360, y: 1 - s / 100 }
}
