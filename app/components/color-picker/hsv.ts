import { hslToRgb, rgbToHsl, type Rgb } from '../../data/general/colours'

/** Hue in degrees, saturation and value in percent. */
export interface Hsv {
  h: number
  s: number
  v: number
}

export const rounded = <Parts extends object>(parts: Parts): Parts =>
  Object.fromEntries(Object.entries(parts).map(([key, value]) => [key, Math.round(value as number)])) as Parts

export function rgbToHsv(colour: Rgb): Hsv {
  const { r, g, b } = colour
  const most = Math.max(r, g, b)
  const s = most ? ((most - Math.min(r, g, b)) / most) * 100 : 0
  return rounded({ h: rgbToHsl(colour).h, s, v: (most / 255) * 100 })
}

export function hsvToRgb({ h, s, v }: Hsv): Rgb {
  const l = v * (1 - s / 200)
  const reach = Math.min(l, 100 - l)
  return hslToRgb(h, reach ? ((v - l) / reach) * 100 : 0, l)
}
