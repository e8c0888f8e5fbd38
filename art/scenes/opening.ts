import { disc, figure, group, inset, oval, picture, rect, shade, shape } from '../draw'
import { wordmark } from '../logo'

/** Who lives on the hills of the app's first picture; 390 by 327, twice as large. */
const stand = (name: string, x: number, y: number, size: number, pose?: { flip?: boolean; turn?: number }) =>
  figure(name, 2 * x, 2 * y, 2 * size, pose)
const shadow = (x: number, y: number, width: number) => shade(2 * x, 2 * y, width, width / 6)

export const friends = picture(
  780,
  654,
  stand('evergreen-tree', 34, 79, 62),
  stand('deciduous-tree', 350, 39, 78),
  stand('evergreen-tree', 302, 65, 46),
  stand('house-with-garden', 112, 53, 84),
  stand('tulip', 24, 175, 46, { flip: true }),
  stand('sunflower', 364, 153, 54),
  stand('butterfly', 214, 115, 38, { turn: 14 }),
  shadow(126, 248, 116),
  stand('dog', 126, 179, 148, { flip: true }),
  shadow(274, 254, 88),
  stand('cat', 274, 197, 124),
  shadow(200, 287, 60),
  stand('rabbit', 200, 254, 74),
  shadow(66, 309, 48),
  stand('turtle', 66, 289, 56),
  shadow(334, 313, 44),
  stand('hedgehog', 334, 293, 52),
  ...[
    [146, 318, '#fff'],
    [218, 317, '#ffe27a'],
    [254, 308, '#ffd1dc'],
  ].map(([x, y, colour]) => disc(2 * Number(x), 2 * Number(y), 6, String(colour))),
)

/** They look over the edge of what the app asks first; their paws lie on it. */
export const onlookers = picture(
  700,
  184,
  figure('rabbit-face', 156, 124, 168),
  figure('dog-face', 540, 120, 176),
  figure('cat-face', 350, 110, 212),
)

const cloud = (x: number, y: number, scale: number, opacity: number) =>
  group(
    `transform="translate(${x} ${y}) scale(${scale})" opacity="${opacity}"`,
    oval(0, 0, 52, 15, '#fff'),
    disc(-16, -10, 17, '#fff'),
    disc(12, -15, 23, '#fff'),
  )

const grass = (x: number, y: number, scale: number) =>
  shape(
    'M0 0Q-5-22-15-32Q-11-14-8 0ZM2 0Q0-32 5-46Q11-26 10 0ZM9 0Q14-20 25-29Q19-11 17 0Z',
    '#2f8c4c',
    `transform="translate(${x} ${y}) scale(${scale})"`,
  )

/**
 * The app's first picture as `styles/opening.css` lays it out on a phone of 390 by 844, with more hills on both sides
 * for wider screens. A phone shows it until the page is there, which then changes nothing but the words.
 */
export const opening = picture(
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
    cloud(70, 118, 0.9, 0.85),
    cloud(330, 300, 0.7, 0.7),
    cloud(46, 372, 0.5, 0.6),
    shape('M-120 568Q-62 567 0 520Q90 452 200 496T390 458T510 440V844H-120Z', '#c8e9c9'),
    shape('M-120 600Q-50 605 0 574Q120 500 240 552T390 536T510 540V844H-120Z', '#9fd7a5'),
    shape('M-120 690Q-55 694 0 664Q110 604 216 622T390 640T510 620V844H-120Z', 'url(#lawn)'),
    grass(24, 800, 1.5),
    grass(356, 812, 1.7),
    grass(180, 826, 1),
    inset(friends, -2, 413, 394),
    group('transform="translate(79 148) scale(.437)"', wordmark('#2f8442')),
  ),
)
