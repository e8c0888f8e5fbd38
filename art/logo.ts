import { disc, figure, group, oval, picture, rect, shade, shape, stroke } from './draw'

/** A paw on a field of 200 by 200. */
const paw = (fill: string) =>
  oval(43, 97, 16, 21, fill, 'transform="rotate(-26 43 97)"') +
  oval(77, 59, 17.5, 25, fill, 'transform="rotate(-8 77 59)"') +
  oval(123, 59, 17.5, 25, fill, 'transform="rotate(8 123 59)"') +
  oval(157, 97, 16, 21, fill, 'transform="rotate(26 157 97)"') +
  shape(
    'M100 96C126 96 138 112 147 132C157 155 141 174 118 172Q100 170 82 172C59 174 43 155 53 132C62 112 74 96 100 96Z',
    fill,
  )

/** The sprout that grows in its pad. */
const sprout =
  stroke('M100 160V138', '#2f8c4c', 6.5) +
  shape('M100 145C84 147 73 138 71 122C87 120 98 129 100 145Z', 'url(#leaf)') +
  shape('M100 140C101 124 111 115 129 116C128 132 118 142 100 140Z', 'url(#freshleaf)')

const ground = (size: number, radius: number) =>
  rect(0, 0, size, size, 'url(#brand)', radius) + rect(0, 0, size, size, 'url(#sheen)', radius)

/** In the middle of a square; `room` is the share of the side that the drawing takes. */
const centred = (size: number, room: number, ...layers: string[]) =>
  group(
    `transform="translate(${(size * (1 - room)) / 2} ${(size * (1 - room)) / 2}) scale(${(size * room) / 200})"`,
    ...layers,
  )

const pawWithSprout = group('transform="translate(0 7)" opacity=".22"', paw('#0d3a1d')) + paw('url(#paper)') + sprout

/** The mark fills the square. */
const mark = (size: number, radius: number, room: number) =>
  picture(size, size, ground(size, radius), centred(size, room, pawWithSprout))

export const appIcon = (size: number) => mark(size, size * 0.225, 0.92)
/** Launchers cut their own shape out of these, so nothing that matters lies near the edge. */
export const fullBleedIcon = (size: number) => mark(size, 0, 0.74)

/** For those that round the corners themselves. */
export const squareIcon = (size: number) => mark(size, 0, 0.88)
export const roundIcon = (size: number) => mark(size, size / 2, 0.78)

/**
 * Android's newer launchers lay these over each other and cut any shape out of them, also move them apart. A circle of
 * three fifths of the side is always seen.
 */
export const iconGround = (size: number) => picture(size, size, ground(size, 0))
export const iconFigure = (size: number) => picture(size, size, centred(size, 0.57, pawWithSprout))
/** For phones that give all icons one colour. */
export const iconShape = (size: number) =>
  picture(
    size,
    size,
    `<mask id="without-sprout">${rect(0, 0, 200, 200, '#fff')}${group('filter="brightness(0)"', sprout)}</mask>`,
    centred(size, 0.57, group('mask="url(#without-sprout)"', paw('#fff'))),
  )

/** The name, drawn as strokes so that no font is needed; 560 by 150. */
export const wordmark = (colour: string) =>
  stroke(
    'M16 22H104M60 22V130' +
      'M112 96H172A31 31 0 1 0 162 120' +
      'M244 78C236 66 200 64 200 82C200 102 246 92 246 112C246 134 206 134 196 118' +
      'M316 78C308 66 272 64 272 82C272 102 318 92 318 112C318 134 278 134 268 118' +
      'M348 68V130' +
      'M376 68L402 130L428 68',
    colour,
    18,
  ) +
  disc(482, 99, 31, 'none', `stroke="${colour}" stroke-width="18"`) +
  shape('M348 46C330 40 330 20 350 12C366 22 366 40 348 46Z', '#8ed07a')

/** Friends looking over the name: the head of the sign-in page. */
export const welcome = picture(
  720,
  370,
  shade(360, 204, 300, 22),
  figure('parrot', 104, 142, 130, { flip: true }),
  figure('rabbit-face', 214, 128, 150),
  figure('dog-face', 484, 126, 156),
  figure('cat-face', 350, 100, 196),
  figure('potted-plant', 616, 132, 146),
  group('transform="translate(96 226)"', wordmark('#3d9a4a')),
)
