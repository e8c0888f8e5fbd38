/** A picture as SVG markup; one unit is one pixel of the file it becomes. */
export interface Picture {
  width: number
  height: number
  art: string
}

export type Point = [x: number, y: number]

/** A number with one decimal, as drawings have them: nobody sees a smaller part of a pixel. */
export const short = (value: number) => Math.round(value * 10) / 10

export const picture = (width: number, height: number, ...layers: string[]): Picture => ({
  width,
  height,
  art: layers.join(''),
})

export const over = (below: Picture, ...layers: string[]): Picture =>
  picture(below.width, below.height, below.art, ...layers)

/** Scales a picture until it covers the new size and cuts off what hangs over. `focus` is the side to keep. */
export function crop(whole: Picture, width: number, height: number, focus: 'xMin' | 'xMid' | 'xMax' = 'xMid') {
  return picture(
    width,
    height,
    `<svg width="${width}" height="${height}" viewBox="0 0 ${whole.width} ${whole.height}" preserveAspectRatio="${focus}YMid slice">${whole.art}</svg>`,
  )
}

/** A picture laid into another one, `width` wide, with its top left corner at x, y. */
export function inset({ width: w, height: h, art }: Picture, x: number, y: number, width: number) {
  return `<svg x="${x}" y="${y}" width="${width}" height="${(width * h) / w}" viewBox="0 0 ${w} ${h}">${art}</svg>`
}

interface Pose {
  flip?: boolean
  turn?: number
}

/** One figure of the emoji set, centred on x, y. The renderer fills in the drawing. */
export function figure(name: string, x: number, y: number, size: number, { flip, turn = 0 }: Pose = {}) {
  const half = size / 2
  return `<image href="emoji:${name}" width="${size}" height="${size}" transform="translate(${x} ${y}) rotate(${turn}) scale(${flip ? -1 : 1} 1) translate(${-half} ${-half})"/>`
}

export const shade = (x: number, y: number, rx: number, ry = rx / 5, strength = 1) =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="url(#shade)" opacity="${strength}"/>`

/** A figure with its feet on the ground at `y`. */
export const standing = (name: string, x: number, y: number, size: number, pose?: Pose) =>
  shade(x, y - size * 0.01, size * 0.46, size * 0.085) + figure(name, x, y - size * 0.46, size, pose)

/** A figure that swims or flies; its shadow falls softly below it. */
export const floating = (name: string, x: number, y: number, size: number, pose?: Pose) =>
  shade(x + size * 0.03, y + size * 0.16, size * 0.5, size * 0.42, 0.7) + figure(name, x, y, size, pose)

/** An icon of the line set in one colour, with its top left corner at x, y. */
export const icon = (name: string, colour: string, size: number, x = 0, y = 0) =>
  `<svg x="${x}" y="${y}" width="${size}" height="${size}" viewBox="0 0 24 24" color="${colour}"><use href="icon:${name}"/></svg>`

export const rect = (x: number, y: number, width: number, height: number, fill: string, radius = 0, more = '') =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}" fill="${fill}" ${more}/>`

export const disc = (x: number, y: number, radius: number, fill: string, more = '') =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}" ${more}/>`

export const oval = (x: number, y: number, rx: number, ry: number, fill: string, more = '') =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="${fill}" ${more}/>`

export const shape = (d: string, fill: string, more = '') => `<path d="${d}" fill="${fill}" ${more}/>`

export const stroke = (d: string, colour: string, width: number, more = '') =>
  `<path d="${d}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round" ${more}/>`

export const group = (attributes: string, ...layers: string[]) => `<g ${attributes}>${layers.join('')}</g>`

/** A long pointed leaf that grows from x, y and leans sideways. */
export function blade(x: number, y: number, height: number, lean: number, fill: string, width = height * 0.11) {
  const length = Math.hypot(height, lean)
  const across = (width * 0.62 * height) / length
  const along = (width * 0.62 * lean) / length
  const bend = x + lean * 0.5
  const low = x + lean * 0.1
  return shape(
    `M${x - width * 0.3} ${y}C${low - width} ${y - height * 0.34} ${bend - across} ${y - height * 0.72 - along} ${x + lean} ${y - height}` +
      `C${bend + across} ${y - height * 0.72 + along} ${low + width} ${y - height * 0.34} ${x + width * 0.3} ${y}Z`,
    fill,
  )
}

/** A fan of blades from one root. */
export const tuft = (
  x: number,
  y: number,
  height: number,
  fills = ['url(#leaf)', 'url(#deepleaf)', 'url(#freshleaf)'],
) =>
  [-0.46, 0.4, -0.22, 0.2, 0.02]
    .map((lean, i) =>
      blade(
        x + lean * height * 0.26,
        y,
        height * (1 - Math.abs(lean) * 0.85),
        lean * height * 0.9,
        fills[i % fills.length]!,
        height * 0.1,
      ),
    )
    .join('')

/** A flower pot with its foot at x, y. */
export const pot = (x: number, y: number, width: number, fill = 'url(#pot)') =>
  shade(x, y, width * 0.72, width * 0.12) +
  shape(
    `M${x - width * 0.42} ${y - width * 0.72}H${x + width * 0.42}L${x + width * 0.32} ${y - 6}Q${x + width * 0.31} ${y} ${x + width * 0.26} ${y}H${x - width * 0.26}Q${x - width * 0.31} ${y} ${x - width * 0.32} ${y - 6}Z`,
    fill,
  ) +
  rect(x - width * 0.5, y - width * 0.84, width, width * 0.2, fill, width * 0.06) +
  rect(x - width * 0.42, y - width * 0.64, width * 0.84, width * 0.05, '#00000014')

/** Long leaves in a pot. */
export const houseplant = (x: number, y: number, width: number, height: number, fill?: string) =>
  tuft(x, y - width * 0.76, height) + pot(x, y, width, fill)

/** `count` things spread by chance, but in the same way at every build. */
export function scatter(count: number, seed: number, draw: (random: () => number, index: number) => string) {
  let state = seed
  const random = () => (state = (state * 16807) % 2147483647) / 2147483647
  random()
  return Array.from({ length: count }, (_, i) => draw(random, i)).join('')
}

export const pebbles = (count: number, width: number, top: number, height: number) =>
  scatter(count, 7, (r) =>
    oval(r() * width, top + r() * height, 3 + r() * 5, 2 + r() * 2, r() > 0.5 ? '#b59a63' : '#f9eecb', 'opacity=".7"'),
  )

export const cloud = (x: number, y: number, size: number, opacity = 0.8) =>
  group(
    `opacity="${opacity}"`,
    oval(x, y, size, size * 0.26, '#fff'),
    disc(x - size * 0.3, y - size * 0.14, size * 0.3, '#fff'),
    disc(x + size * 0.2, y - size * 0.22, size * 0.4, '#fff'),
  )
