/** Colours: texts like #FFD700 in the app, 0xRRGGBB on devices. */

/** Each from 0 to 255. */
export interface Rgb {
  r: number
  g: number
  b: number
}

const channel = (value: number) => Math.min(255, Math.max(0, Math.round(value)))

/** Reads #RRGGBB, #RGB, both also without "#", and rgb(…); null for anything else. */
export function hexToRgb(text: string | undefined): Rgb | null {
  const colour = text?.trim() ?? ''
  const short = /^#?([\da-f])([\da-f])([\da-f])$/i
    .exec(colour)
    ?.slice(1)
    .map((digit) => digit + digit)
  const pairs = short ?? /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(colour)?.slice(1)
  const parts = colour.startsWith('rgb') ? colour.match(/\d+/g)?.map(Number) : pairs?.map((pair) => parseInt(pair, 16))
  return parts && parts.length >= 3 ? { r: parts[0], g: parts[1], b: parts[2] } : null
}

/** The colour as devices keep it. */
export const rgbToNumber = ({ r, g, b }: Rgb): number => (channel(r) << 16) + (channel(g) << 8) + channel(b)

export const numberToHex = (colour: number): string => `#${colour.toString(16).padStart(6, '0').toUpperCase()}`

export const rgbToHex = (colour: Rgb): string => numberToHex(rgbToNumber(colour))

/** Hue in degrees below 360, saturation and lightness in percent; greys have hue 0. */
export function rgbToHsl({ r, g, b }: Rgb): { h: number; s: number; l: number } {
  const most = Math.max(r, g, b)
  const span = most - Math.min(r, g, b)
  const l = (most - span / 2) / 255
  if (!span) return { h: 0, s: 0, l: l * 100 }
  const sixth = most === r ? (g - b) / span + 6 : most === g ? (b - r) / span + 2 : (r - g) / span + 4
  return { h: (sixth % 6) * 60, s: (span / 255 / (1 - Math.abs(2 * l - 1))) * 100, l: l * 100 }
}

export function hslToRgb(h: number, s: number, l: number): Rgb {
  const light = l / 100
  const reach = (s / 100) * Math.min(light, 1 - light)
  const at = (offset: number) => {
    const place = (offset + h / 30) % 12
    return channel(255 * (light - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1))))
  }
  return { r: at(0), g: at(8), b: at(4) }
}

/** Black or white, whichever can be read on this colour. */
export function inkOn(colour: Rgb): '#000' | '#fff' {
  const [r, g, b] = [colour.r, colour.g, colour.b].map((value) => {
    const part = value / 255
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  // Where both have the same contrast.
  return 0.2126 * r + 0.7152 * g + 0.0722 * b > 0.179 ? '#000' : '#fff'
}
