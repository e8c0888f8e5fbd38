import { disc, drawEmoji, group, placePicture, oval, createPicture, rect, drawShadow, shape } from '../draw'
import { drawWordmark } from '../logo'

/** Draws an emoji at twice the given position and size, because this picture was designed at half its size. */
const drawEmojiAtDoubleScale = (
  name: string,
  x: number,
  y: number,
  size: number,
  pose?: { flip?: boolean; degrees?: number },
) => drawEmoji(name, 2 * x, 2 * y, 2 * size, pose)
/** Draws a shadow at twice the given position and size. */
const drawShadowAtDoubleScale = (x: number, y: number, width: number) => drawShadow(2 * x, 2 * y, width, width / 6)

/** Animals, trees and flowers on a transparent background. The first page of the app shows them on hills. */
export const hillFriends = createPicture(
  780,
  654,
  drawEmojiAtDoubleScale('evergreen-tree', 34, 79, 62),
  drawEmojiAtDoubleScale('deciduous-tree', 350, 39, 78),
  drawEmojiAtDoubleScale('evergreen-tree', 302, 65, 46),
  drawEmojiAtDoubleScale('house-with-garden', 112, 53, 84),
  drawEmojiAtDoubleScale('tulip', 24, 175, 46, { flip: true }),
  drawEmojiAtDoubleScale('sunflower', 364, 153, 54),
  drawEmojiAtDoubleScale('butterfly', 214, 115, 38, { degrees: 14 }),
  drawShadowAtDoubleScale(126, 248, 116),
  drawEmojiAtDoubleScale('dog', 126, 179, 148, { flip: true }),
  drawShadowAtDoubleScale(274, 254, 88),
  drawEmojiAtDoubleScale('cat', 274, 197, 124),
  drawShadowAtDoubleScale(200, 287, 60),
  drawEmojiAtDoubleScale('rabbit', 200, 254, 74),
  drawShadowAtDoubleScale(66, 309, 48),
  drawEmojiAtDoubleScale('turtle', 66, 289, 56),
  drawShadowAtDoubleScale(334, 313, 44),
  drawEmojiAtDoubleScale('hedgehog', 334, 293, 52),
  ...[
    [146, 318, '#fff'],
    [218, 317, '#ffe27a'],
    [254, 308, '#ffd1dc'],
  ].map(([x, y, color]) => disc(2 * Number(x), 2 * Number(y), 6, String(color))),
)

/** Three animals that look over the upper edge of the dialog in which users accept the terms. */
export const consentDialogPets = createPicture(
  700,
  184,
  drawEmoji('rabbit-face', 156, 124, 168),
  drawEmoji('dog-face', 540, 120, 176),
  drawEmoji('cat-face', 350, 110, 212),
)

const drawSmallCloud = (x: number, y: number, scale: number, opacity: number) =>
  group(
    `transform="translate(${x} ${y}) scale(${scale})" opacity="${opacity}"`,
    oval(0, 0, 52, 15, '#fff'),
    disc(-16, -10, 17, '#fff'),
    disc(12, -15, 23, '#fff'),
  )

const drawGrassClump = (x: number, y: number, scale: number) =>
  shape(
    'M0 0Q-5-22-15-32Q-11-14-8 0ZM2 0Q0-32 5-46Q11-26 10 0ZM9 0Q14-20 25-29Q19-11 17 0Z',
    '#2f8c4c',
    `transform="translate(${x} ${y}) scale(${scale})"`,
  )

/**
 * The picture that phones show until the first page of the app has loaded. It looks like that page, which
 * `styles/opening.css` describes, on a screen of 390 by 844 points. So nothing moves when the page appears. Wider
 * screens show more hills on both sides.
 */
export const startPicture = createPicture(
  620,
  844,
  '<defs>' +
    '<linearGradient id="haze" x2="0" y2="1"><stop stop-color="#ddf1de"/><stop offset=".56" stop-color="#eef8ec"/></linearGradient>' +
    '<radialGradient id="dawn"><stop stop-color="#fff4c8" stop-opacity=".9"/><stop offset=".4" stop-color="#fff4c8" stop-opacity=".48"/><stop offset="1" stop-color="#fff4c8" stop-opacity="0"/></radialGradient>' +
    '<linearGradient id="lawn" x2="0" y2="1"><stop stop-color="#7fcb86"/><stop offset="1" stop-color="#3f9d50"/></linearGradient>' +
    '</defs>',
  rect(0, 0, 620, 844, 'url(#haze)'),
  group(
    'transform="translate(115 0)"',
    disc(343, 93, 302, 'url(#dawn)'),
    drawSmallCloud(70, 118, 0.9, 0.85),
    drawSmallCloud(330, 300, 0.7, 0.7),
    drawSmallCloud(46, 372, 0.5, 0.6),
    shape('M-120 568Q-62 567 0 520Q90 452 200 496T390 458T510 440V844H-120Z', '#c8e9c9'),
    shape('M-120 600Q-50 605 0 574Q120 500 240 552T390 536T510 540V844H-120Z', '#9fd7a5'),
    shape('M-120 690Q-55 694 0 664Q110 604 216 622T390 640T510 620V844H-120Z', 'url(#lawn)'),
    drawGrassClump(24, 800, 1.5),
    drawGrassClump(356, 812, 1.7),
    drawGrassClump(180, 826, 1),
    placePicture(hillFriends, -2, 413, 394),
    group('transform="translate(79 148) scale(.437)"', drawWordmark('#2f8442')),
  ),
)
