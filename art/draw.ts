/** A picture that hasn't been rendered yet. One SVG unit is one pixel of the image file. */
export interface Picture {
  width: number
  height: number
  /** The content of the `<svg>` element. */
  markup: string
}

export type Point = [x: number, y: number]

/** Rounds a coordinate to one decimal, which keeps the markup short. Smaller parts of a pixel are invisible. */
export const roundToTenth = (value: number) => Math.round(value * 10) / 10

export const createPicture = (width: number, height: number, ...layers: string[]): Picture => ({
  width,
  height,
  markup: layers.join(''),
})

/** Returns a copy of a picture with more SVG elements on top. */
export const addLayers = (base: Picture, ...layers: string[]): Picture =>
  createPicture(base.width, base.height, base.markup, ...layers)

/**
 * Scales a picture until it covers the new size, and cuts off the rest. If that is too wide, `focus` says which part
 * stays: the left (`xMin`), the middle (`xMid`) or the right (`xMax`).
 */
export function cropPicture(source: Picture, width: number, height: number, focus: 'xMin' | 'xMid' | 'xMax' = 'xMid') {
  return createPicture(
    width,
    height,
    `<svg width="${width}" height="${height}" viewBox="0 0 ${source.width} ${source.height}" preserveAspectRatio="${focus}YMid slice">${source.markup}</svg>`,
  )
}

/** Returns the SVG markup that shows a picture inside another one. `x` and `y` are its top left corner. */
export function placePicture(
  { width: ownWidth, height: ownHeight, markup }: Picture,
  x: number,
  y: number,
  width: number,
) {
  return `<svg x="${x}" y="${y}" width="${width}" height="${(width * ownHeight) / ownWidth}" viewBox="0 0 ${ownWidth} ${ownHeight}">${markup}</svg>`
}

/** How an emoji is turned. */
interface Pose {
  /** Mirrors the emoji, so that it looks to the other side. */
  flip?: boolean
  /** Clockwise rotation. */
  degrees?: number
}

/**
 * Returns SVG markup for an emoji, centred on `x`, `y`. The markup only contains the emoji's name, such as "cat-face":
 * `buildSvg()` in `render.ts` replaces that by the image.
 */
export function drawEmoji(name: string, x: number, y: number, size: number, { flip, degrees = 0 }: Pose = {}) {
  const half = size / 2
  return `<image href="emoji:${name}" width="${size}" height="${size}" transform="translate(${x} ${y}) rotate(${degrees}) scale(${flip ? -1 : 1} 1) translate(${-half} ${-half})"/>`
}

/** Draws a soft shadow as an ellipse, centred on `x`, `y`. */
export const drawShadow = (x: number, y: number, rx: number, ry = rx / 5, opacity = 1) =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="url(#shade)" opacity="${opacity}"/>`

/** Draws an emoji that stands on the ground, with a shadow. `x` is its middle, `y` the height of its feet. */
export const drawStandingEmoji = (name: string, x: number, y: number, size: number, pose?: Pose) =>
  drawShadow(x, y - size * 0.01, size * 0.46, size * 0.085) + drawEmoji(name, x, y - size * 0.46, size, pose)

/** Draws an emoji that swims or flies, centred on `x`, `y`, with a large soft shadow below it. */
export const drawFloatingEmoji = (name: string, x: number, y: number, size: number, pose?: Pose) =>
  drawShadow(x + size * 0.03, y + size * 0.16, size * 0.5, size * 0.42, 0.7) + drawEmoji(name, x, y, size, pose)

/** Draws a line icon in one colour, such as "home-5-line". `x` and `y` are its top left corner. */
export const drawIcon = (name: string, color: string, size: number, x = 0, y = 0) =>
  `<svg x="${x}" y="${y}" width="${size}" height="${size}" viewBox="0 0 24 24" color="${color}"><use href="icon:${name}"/></svg>`

// These functions return the markup of one SVG element. `attributes` is a text with more attributes, such as
// `opacity=".5"`.

export const rect = (x: number, y: number, width: number, height: number, fill: string, radius = 0, attributes = '') =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}" fill="${fill}" ${attributes}/>`

export const disc = (x: number, y: number, radius: number, fill: string, attributes = '') =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}" ${attributes}/>`

export const oval = (x: number, y: number, rx: number, ry: number, fill: string, attributes = '') =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="${fill}" ${attributes}/>`

/** Returns a filled path. */
export const shape = (pathData: string, fill: string, attributes = '') =>
  `<path d="${pathData}" fill="${fill}" ${attributes}/>`

/** Returns the outline of a path, with round ends and corners. */
export const stroke = (pathData: string, color: string, width: number, attributes = '') =>
  `<path d="${pathData}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round" ${attributes}/>`

export const group = (attributes: string, ...layers: string[]) => `<g ${attributes}>${layers.join('')}</g>`

/** Draws a long pointed leaf that grows from `x`, `y`. Its tip is `lean` pixels further right, or left if negative. */
export function drawGrassBlade(
  x: number,
  y: number,
  height: number,
  lean: number,
  fill: string,
  width = height * 0.11,
) {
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

/** Draws five blades of grass that spread from one root at `x`, `y`. */
export const drawGrassTuft = (
  x: number,
  y: number,
  height: number,
  colors = ['url(#leaf)', 'url(#deepleaf)', 'url(#freshleaf)'],
) =>
  [-0.46, 0.4, -0.22, 0.2, 0.02]
    .map((lean, i) =>
      drawGrassBlade(
        x + lean * height * 0.26,
        y,
        height * (1 - Math.abs(lean) * 0.85),
        lean * height * 0.9,
        colors[i % colors.length]!,
        height * 0.1,
      ),
    )
    .join('')

/** Draws an empty flower pot. `x` is its middle, `y` its lower edge. */
export const drawFlowerPot = (x: number, y: number, width: number, fill = 'url(#pot)') =>
  drawShadow(x, y, width * 0.72, width * 0.12) +
  shape(
    `M${x - width * 0.42} ${y - width * 0.72}H${x + width * 0.42}L${x + width * 0.32} ${y - 6}Q${x + width * 0.31} ${y} ${x + width * 0.26} ${y}H${x - width * 0.26}Q${x - width * 0.31} ${y} ${x - width * 0.32} ${y - 6}Z`,
    fill,
  ) +
  rect(x - width * 0.5, y - width * 0.84, width, width * 0.2, fill, width * 0.06) +
  rect(x - width * 0.42, y - width * 0.64, width * 0.84, width * 0.05, '#00000014')

/** Draws a pot with long leaves. `height` is the height of the leaves, `fill` the colour or gradient of the pot. */
export const drawHouseplant = (x: number, y: number, width: number, height: number, fill?: string) =>
  drawGrassTuft(x, y - width * 0.76, height) + drawFlowerPot(x, y, width, fill)

/**
 * Calls `draw` `count` times and joins the results. `random` returns numbers from 0 to 1, which are the same in each
 * build, because they only depend on the seed. So the picture files don't change either.
 */
export function repeatRandomly(count: number, seed: number, draw: (random: () => number, index: number) => string) {
  let state = seed
  const random = () => (state = (state * 16807) % 2147483647) / 2147483647
  random()
  return Array.from({ length: count }, (_, i) => draw(random, i)).join('')
}

/** Draws pebbles in an area that begins at the left edge of the picture, at the height `top`. */
export const drawPebbles = (count: number, width: number, top: number, height: number) =>
  repeatRandomly(count, 7, (random) =>
    oval(
      random() * width,
      top + random() * height,
      3 + random() * 5,
      2 + random() * 2,
      random() > 0.5 ? '#b59a63' : '#f9eecb',
      'opacity=".7"',
    ),
  )

export const drawCloud = (x: number, y: number, size: number, opacity = 0.8) =>
  group(
    `opacity="${opacity}"`,
    oval(x, y, size, size * 0.26, '#fff'),
    disc(x - size * 0.3, y - size * 0.14, size * 0.3, '#fff'),
    disc(x + size * 0.2, y - size * 0.22, size * 0.4, '#fff'),
  )
