import { disc, figure, picture, shade } from '../draw'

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
