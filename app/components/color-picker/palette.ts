import { hslToRgb, rgbToHsl, type Rgb } from '../../data/general/colours'

/** A place on the palette, from its top left corner; its width and height count as 1. */
export interface PalettePlace {
  x: number
  y: number
}

/** How much white there is at the lower edge; there is none at the upper one. */
export const MOST_WHITE = 0.75

const pureColour = (hue: number) => hslToRgb(hue, 100, 50)
const eachOf = <Value>({ r, g, b }: Rgb, change: (value: number, channel: keyof Rgb) => Value) => ({
  r: change(r, 'r'),
  g: change(g, 'g'),
  b: change(b, 'b'),
})

export function colourAt({ x, y }: PalettePlace): Rgb {
  const white = y * MOST_WHITE
  return eachOf(pureColour(x * 360), (value) => Math.round(value * (1 - white) + 255 * white))
}

/** Where the palette has this colour, or the one nearest to it. Red stands at both sides; this is the left one. */
export function placeOf(colour: Rgb): PalettePlace {
  const { h } = rgbToHsl(colour)
  const whites = eachOf(pureColour(h), (pure, channel) => (pure < 255 ? (colour[channel] - pure) / (255 - pure) : 0))
  const white = Math.max(whites.r, whites.g, whites.b)
  return { x: h / 360, y: Math.min(white, MOST_WHITE) / MOST_WHITE }
}

/** Where the cursor stands when the palette opens with a colour that was not picked on it: grey at the bottom. */
export function firstPlaceOf(colour: Rgb): PalettePlace {
  const { h, s } = rgbToHsl(colour)
  return { x: h / 360, y: 1 - s / 100 }
}
