import { disc, drawEmoji, group, oval, createPicture, rect, drawShadow, shape, stroke } from './draw'

/** Draws the paw of the logo, in an area of 200 by 200 pixels. */
const drawPaw = (fill: string) =>
  oval(43, 97, 16, 21, fill, 'transform="rotate(-26 43 97)"') +
  oval(77, 59, 17.5, 25, fill, 'transform="rotate(-8 77 59)"') +
  oval(123, 59, 17.5, 25, fill, 'transform="rotate(8 123 59)"') +
  oval(157, 97, 16, 21, fill, 'transform="rotate(26 157 97)"') +
  shape(
    'M100 96C126 96 138 112 147 132C157 155 141 174 118 172Q100 170 82 172C59 174 43 155 53 132C62 112 74 96 100 96Z',
    fill,
  )

/** The young plant in the logo. It grows on the pad of the paw. */
const sprout =
  stroke('M100 160V138', '#2f8c4c', 6.5) +
  shape('M100 145C84 147 73 138 71 122C87 120 98 129 100 145Z', 'url(#leaf)') +
  shape('M100 140C101 124 111 115 129 116C128 132 118 142 100 140Z', 'url(#freshleaf)')

const drawGradientBackground = (size: number, cornerRadius: number) =>
  rect(0, 0, size, size, 'url(#brand)', cornerRadius) + rect(0, 0, size, size, 'url(#sheen)', cornerRadius)

/**
 * Scales a drawing of 200 by 200 pixels and places it in the middle of a square. `drawingShare` is the drawing's share
 * of the square's width, from 0 to 1.
 */
const drawCentered = (size: number, drawingShare: number, ...layers: string[]) =>
  group(
    `transform="translate(${(size * (1 - drawingShare)) / 2} ${(size * (1 - drawingShare)) / 2}) scale(${(size * drawingShare) / 200})"`,
    ...layers,
  )

const pawWithSprout =
  group('transform="translate(0 7)" opacity=".22"', drawPaw('#0d3a1d')) + drawPaw('url(#paper)') + sprout

/** Creates an icon with the logo on a green background. `size` is the width and height in pixels. */
const createLogoIcon = (size: number, cornerRadius: number, drawingShare: number) =>
  createPicture(size, size, drawGradientBackground(size, cornerRadius), drawCentered(size, drawingShare, pawWithSprout))

export const createAppIcon = (size: number) => createLogoIcon(size, size * 0.225, 0.92)
/** Creates an icon for launchers that cut it into their own shape. So the logo doesn't reach the edge. */
export const createMaskableIcon = (size: number) => createLogoIcon(size, 0, 0.74)

/** Creates an icon for app stores and systems that round the corners themselves. */
export const createSquareIcon = (size: number) => createLogoIcon(size, 0, 0.88)
export const createRoundIcon = (size: number) => createLogoIcon(size, size / 2, 0.78)

/**
 * Creates the background of an adaptive Android icon. Launchers place the foreground on it, cut both into a shape of
 * their own and may move them against each other. Only a circle in the middle, as wide as 3/5 of the icon, is always
 * visible.
 */
export const createIconBackground = (size: number) => createPicture(size, size, drawGradientBackground(size, 0))
/** Creates the foreground of an adaptive Android icon: the logo without a background. */
export const createIconForeground = (size: number) => createPicture(size, size, drawCentered(size, 0.57, pawWithSprout))
/** Creates an icon whose shape alone matters, for phones that show all icons in one colour. */
export const createMonochromeIcon = (size: number) =>
  createPicture(
    size,
    size,
    `<mask id="without-sprout">${rect(0, 0, 200, 200, '#fff')}${group('filter="brightness(0)"', sprout)}</mask>`,
    drawCentered(size, 0.57, group('mask="url(#without-sprout)"', drawPaw('#fff'))),
  )

/** Draws the app's name, 560 by 150 pixels. The letters are lines, so that no font is needed. */
export const drawWordmark = (color: string) =>
  stroke(
    'M16 22H104M60 22V130' +
      'M112 96H172A31 31 0 1 0 162 120' +
      'M244 78C236 66 200 64 200 82C200 102 246 92 246 112C246 134 206 134 196 118' +
      'M316 78C308 66 272 64 272 82C272 102 318 92 318 112C318 134 278 134 268 118' +
      'M348 68V130' +
      'M376 68L402 130L428 68',
    color,
    18,
  ) +
  disc(482, 99, 31, 'none', `stroke="${color}" stroke-width="18"`) +
  shape('M348 46C330 40 330 20 350 12C366 22 366 40 348 46Z', '#8ed07a')

/** The picture at the top of the sign-in page: animals above the app's name. */
export const signInPicture = createPicture(
  720,
  370,
  drawShadow(360, 204, 300, 22),
  drawEmoji('parrot', 104, 142, 130, { flip: true }),
  drawEmoji('rabbit-face', 214, 128, 150),
  drawEmoji('dog-face', 484, 126, 156),
  drawEmoji('cat-face', 350, 100, 196),
  drawEmoji('potted-plant', 616, 132, 146),
  group('transform="translate(96 226)"', drawWordmark('#3d9a4a')),
)
