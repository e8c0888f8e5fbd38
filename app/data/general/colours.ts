/** Converts colours. The app uses texts such as #FFD700, devices use numbers such as 0xFFD700. */

/** Red, green and blue, each from 0 to 255. */
export interface Rgb {
  r: number
  g: number
  b: number
}

/** Rounds the red, green or blue part of a colour to a whole number from 0 to 255. */
const clampColorChannel = (value: number) => Math.min(255, Math.max(0, Math.round(value)))

/** Parses a colour such as #RRGGBB, #RGB or rgb(…). The "#" can be missing. Returns null for any other text. */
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

/** Converts a colour to the number that devices use. */
export const rgbToNumber = ({ r, g, b }: Rgb): number =>
  (clampColorChannel(r) << 16) + (clampColorChannel(g) << 8) + clampColorChannel(b)

export const numberToHex = (colour: number): string => `#${colour.toString(16).padStart(6, '0').toUpperCase()}`

export const rgbToHex = (colour: Rgb): string => numberToHex(rgbToNumber(colour))

/** Converts a colour to hue (0 to 360 degrees), saturation and lightness (both in percent). The hue of grey is 0. */
export function rgbToHsl({ r, g, b }: Rgb): { h: number; s: number; l: number } {
  const max = Math.max(r, g, b)
  const range = max - Math.min(r, g, b)
  const l = (max - range / 2) / 255
  if (!range) return { h: 0, s: 0, l: l * 100 }
  const sixth = max === r ? (g - b) / range + 6 : max === g ? (b - r) / range + 2 : (r - g) / range + 4
  return { h: (sixth % 6) * 60, s: (range / 255 / (1 - Math.abs(2 * l - 1))) * 100, l: l * 100 }
}

/** Converts hue (0 to 360 degrees), saturation and lightness (both in percent) to a colour. */
export function hslToRgb(h: number, s: number, l: number): Rgb {
  const light = l / 100
  const amplitude = (s / 100) * Math.min(light, 1 - light)
  // Red, green and blue use the same formula, but begin at different places of the colour wheel. It has 12 steps.
  const [r, g, b] = [0, 8, 4].map((firstStep) => {
    const step = (firstStep + h / 30) % 12
    return clampColorChannel(255 * (light - amplitude * Math.max(-1, Math.min(step - 3, 9 - step, 1))))
  })
  return { r, g, b }
}

/** Returns the text colour that is easier to read on this background: black or white. */
export function getTextColor(background: Rgb): '#000' | '#fff' {
  const [r, g, b] = [background.r, background.g, background.b].map((value) => {
    const part = value / 255
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  // Black and white text have the same contrast on a background with this luminance.
  return 0.2126 * r + 0.7152 * g + 0.0722 * b > 0.179 ? '#000' : '#fff'
}
