/*
 * Converts between RGB and HSV by way of the shared HSL functions.
 */
import { hslToRgb, rgbToHsl, type Rgb } from '../../data/general/colours'

/** Hue in degrees, saturation and value in percent. */
export interface Hsv {
  h: number
  s: number
  v: number
}

export const roundNumbers = <Parts extends object>(numbers: Parts): Parts =>
  Object.fromEntries(Object.entries(numbers).map(([key, value]) => [key, Math.round(value as number)])) as Parts

export function rgbToHsv(rgb: Rgb): Hsv {
  const { r, g, b } = rgb
  const max = Math.max(r, g, b)
  const s = max ? ((max - Math.min(r, g, b)) / max) * 100 : 0
  return roundNumbers({ h: rgbToHsl(rgb).h, s, v: (max / 255) * 100 })
}

export function hsvToRgb({ h, s, v }: Hsv): Rgb {
  const l = v * (1 - s / 200)
  // The difference is 0 for black and white, which must not become a divisor. With s 50 and v 100,
  // l is 75 and the HSL saturation is 25 / 25, or 100%.
  const maxDifference = Math.min(l, 100 - l)
  return hslToRgb(h, maxDifference ? ((v - l) / maxDifference) * 100 : 0, l)
}
