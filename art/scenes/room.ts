/*
 * Builds the indoor and cage scenes as SVG on a 1200 by 690 canvas. Small helpers and constants
 * return markup as strings, which are joined with `+` or passed as layers to `createPicture` and
 * `addLayers`. SVG paints in document order, so the order of arguments decides what hides what:
 * walls come first, then windows and light, then furniture. The two rooms start from
 * `createEmptyRoom`, and `birdCage` adds its branches on top of `bareBirdCage`. Fills such as
 * `url(#floor)` refer to gradients by id, so those ids must exist in the SVG in which a scene ends
 * up.
 */
import {
  disc,
  drawEmoji,
  group,
  drawHouseplant,
  oval,
  addLayers,
  createPicture,
  rect,
  repeatRandomly,
  drawShadow,
  shape,
  stroke,
  drawGrassTuft,
} from '../draw'

/**
 * Changing these two numbers alone doesn't rescale the scenes, because many shapes have fixed
 * coordinates that fit them. The floor, for example, starts at 540 and is 150 high, which ends
 * exactly at 690.
 */
const WIDTH = 1200
const HEIGHT = 690

/** Draws a window with hills behind it. `x` and `y` are the top left corner of the glass. */
const drawWindow = (x: number, y: number, width: number, height: number) =>
  rect(x - 16, y - 16, width + 32, height + 32, '#fffdf8', 26) +
  group(
    `transform="translate(${x} ${y})"`,
    rect(0, 0, width, height, 'url(#sky)', 14),
    disc(width * 0.74, height * 0.28, height * 0.3, 'url(#sun)'),
    shape(
      `M0 ${height * 0.72}Q${width * 0.3} ${height * 0.5} ${width * 0.6} ${height * 0.7}T${width} ${height * 0.62}V${height - 14}Q${width} ${height} ${width - 14} ${height}H14Q0 ${height} 0 ${height - 14}Z`,
      'url(#hill)',
    ),
  ) +
  rect(x + width / 2 - 7, y, 14, height, '#fffdf8') +
  rect(x - 34, y + height + 12, width + 68, 20, '#ffffff', 10)

/** The light that falls through a window into a room. */
const sunlight = shape('M380 0L820 0L560 690H20Z', '#ffffff2e')

/** Creates a room without furniture. `wallColor` can also be a gradient. */
const createEmptyRoom = (wallColor: string) =>
  createPicture(
    WIDTH,
    HEIGHT,
    rect(0, 0, WIDTH, HEIGHT, wallColor),
    rect(0, 540, WIDTH, 150, 'url(#floor)'),
    rect(0, 530, WIDTH, 14, '#ffffffaa'),
    ...[575, 615, 655].map((y) => rect(0, y, WIDTH, 3, '#8a5a3822')),
  )

/**
 * The posts are painted before the two cushioned platforms, which therefore cover their upper
 * ends: the left post starts at 250, inside the platform from 226 to 256. The rope lines are 25
 * apart, and 14 lines from 262 and 8 lines from 412 both end at 587, above the base at 612. Their
 * callbacks ignore the random function and use only the index, so they are evenly spaced.
 */
const catTree =
  drawShadow(960, 640, 210, 26) +
  rect(800, 612, 320, 28, 'url(#palewood)', 14) +
  rect(846, 250, 34, 366, 'url(#rope)') +
  rect(1030, 390, 34, 226, 'url(#rope)') +
  repeatRandomly(14, 5, (_, i) => rect(846, 262 + i * 25, 34, 4, '#8a5a3833')) +
  repeatRandomly(8, 5, (_, i) => rect(1030, 412 + i * 25, 34, 4, '#8a5a3833')) +
  rect(770, 226, 190, 30, 'url(#cushion)', 15) +
  rect(960, 372, 176, 28, 'url(#cushion)', 14) +
  rect(896, 470, 130, 142, 'url(#palewood)', 24) +
  disc(961, 544, 42, '#7a5237') +
  stroke('M790 252v44', '#d6a974', 4) +
  disc(790, 308, 15, 'url(#ember)')

/** The corner of a sunny room, with a cat tree, a cushion and toys. */
export const catCorner = addLayers(
  createEmptyRoom('url(#mintwall)'),
  drawWindow(330, 90, 330, 260),
  sunlight,
  drawHouseplant(140, 610, 150, 320, 'url(#whitepot)'),
  catTree,
  drawShadow(480, 640, 240, 36),
  oval(480, 606, 220, 48, 'url(#cushion)'),
  oval(480, 592, 170, 26, '#ffffff77'),
  drawEmoji('yarn', 720, 622, 90),
)

/**
 * `x` is the middle of the pile and `y` its lower edge. The stalks share one random function, so
 * adding, removing or reordering a call to it changes the look of the stalks that follow.
 */
const drawHayPile = (x: number, y: number, width: number, seed: number) => {
  const drawHayStalk = (random: () => number) => {
    // The sum of two random numbers minus 1 lies between -1 and 1 and is mostly near 0, so the
    // stalks crowd in the middle. For `x` 600 and `width` 300, they start between 450 and 750.
    const stalkX = x + (random() + random() - 1) * width * 0.5
    // The greatest height falls evenly from 74 in the middle to 0 at both ends, which gives the
    // pile its pointed outline. With the same numbers, a stalk at 675 is halfway to the end and
    // starts at most 37 above `y`.
    const stalkY = y - random() * 74 * (1 - (2 * Math.abs(stalkX - x)) / width)
    // The end is relative to the start: up to 30 to either side, and from 12 above to 4 below, so
    // that more stalks point up than down.
    return stroke(
      `M${stalkX} ${stalkY}l${random() * 60 - 30} ${random() * 16 - 12}`,
      ['#e5c46a', '#d3ab4c', '#f1da92'][Math.floor(random() * 3)]!,
      5,
    )
  }
  // The shadow goes first, so that the stalks lie on top of it.
  return drawShadow(x, y + 8, width * 0.56, 16) + repeatRandomly(150, seed, drawHayStalk)
}

/** Draws the vertical bars of a cage across the whole picture. `gap` is the distance between two bars. */
const drawCageBars = (gap: number, top: number, bottom: number) =>
  group(
    '',
    ...Array.from({ length: Math.floor(WIDTH / gap) + 1 }, (_, i) =>
      rect(i * gap + 8, top, 6, bottom - top, '#ffffffcc', 3),
    ),
  )

/**
 * `x` and `y` are the hub. The stand is painted first and shows faintly through the translucent
 * disc. Its feet are 1.16 times the radius below the hub, which keeps them lower than the rim: for
 * radius 104, they are about 121 down, while the rim's outer edge is at 112. Each line is a whole
 * diameter, so six of them in steps of 30 degrees make twelve spokes; 180 would repeat 0. The hub
 * comes last to cover their crossing.
 */
const drawHamsterWheel = (x: number, y: number, radius: number) =>
  stroke(
    `M${x - radius * 0.7} ${y + radius * 1.16}L${x} ${y}L${x + radius * 0.7} ${y + radius * 1.16}`,
    '#e58b62',
    14,
  ) +
  disc(x, y, radius, '#ffffff66', `stroke="#f0a176" stroke-width="16"`) +
  group(
    'opacity=".7"',
    ...[0, 30, 60, 90, 120, 150].map(
      (degrees) =>
        `<path d="M${x - radius} ${y}H${x + radius}" stroke="#f0a176" stroke-width="5" transform="rotate(${degrees} ${x} ${y})"/>`,
    ),
  ) +
  disc(x, y, 16, '#cf7048')

/**
 * The water is inset by 3 at the sides and the bottom and starts 50 below the top of the bottle,
 * so it looks partly full. The cap is painted later because it overlaps the bottle's upper end.
 */
const waterBottle =
  rect(1050, 170, 62, 160, '#bfe6f299', 22, 'stroke="#ffffffcc" stroke-width="5"') +
  rect(1053, 220, 56, 107, '#66c3df99', 18) +
  rect(1050, 156, 62, 30, 'url(#brand)', 10) +
  stroke('M1080 330v34l-26 26', '#9aa8b4', 10)

/**
 * The ranges keep the stalks on the bedding of `cage`: its wavy edge is never lower than 520, and
 * the coloured base starts at 636. Stalks start between 532 and 624 and rise or fall by at most 7,
 * so they touch neither, even with their thickness of 5.
 */
const drawBeddingStalk = (random: () => number) =>
  stroke(
    `M${random() * WIDTH} ${532 + random() * 92}l${10 + random() * 16} ${random() * 14 - 7}`,
    ['#fff4d8', '#dcb87c', '#f6dca6'][Math.floor(random() * 3)]!,
    5,
  )

/** A large cage for rabbits and hamsters, with hay, a small house and a wheel. */
export const cage = createPicture(
  WIDTH,
  HEIGHT,
  rect(0, 0, WIDTH, HEIGHT, 'url(#mintwall)'),
  group('opacity=".5"', drawWindow(120, 60, 300, 230)),
  drawCageBars(54, 40, 520),
  rect(0, 30, WIDTH, 16, '#ffffff', 8),
  rect(0, 250, WIDTH, 8, '#ffffffcc'),
  waterBottle,
  shape(`M0 520C300 496 620 520 860 506S1100 500 ${WIDTH} 512V${HEIGHT}H0Z`, 'url(#bedding)'),
  repeatRandomly(130, 17, drawBeddingStalk),
  drawShadow(240, 566, 190, 26),
  rect(120, 392, 240, 172, 'url(#palewood)', 16),
  shape('M90 400L240 296L390 400Q394 420 372 420H108Q86 420 90 400Z', 'url(#ember)'),
  shape('M190 564V490a50 50 0 0 1 100 0V564Z', '#6d4a33'),
  drawHamsterWheel(880, 402, 104),
  drawHayPile(600, 570, 300, 23),
  drawShadow(1080, 586, 84, 14),
  shape('M1010 530H1150L1130 580Q1126 588 1116 588H1044Q1034 588 1030 580Z', 'url(#whitepot)'),
  oval(1080, 530, 70, 14, '#e9b568'),
  rect(0, 636, WIDTH, 54, 'url(#brand)'),
  rect(0, 636, WIDTH, 10, '#ffffff44'),
)

/** A bird cage without branches. Pictures of single birds bring their own branch. */
export const bareBirdCage = createPicture(
  WIDTH,
  HEIGHT,
  rect(0, 0, WIDTH, HEIGHT, 'url(#sky)'),
  disc(980, 120, 260, 'url(#sun)'),
  group(
    'opacity=".45"',
    drawGrassTuft(60, 690, 560),
    drawGrassTuft(1150, 690, 520),
    drawGrassTuft(260, 690, 300),
    drawGrassTuft(960, 690, 280),
  ),
  group(
    'opacity=".85"',
    ...Array.from({ length: 13 }, (_, i) =>
      stroke(`M${150 + i * 75} 610V300Q${150 + i * 75} ${120 - Math.abs(6 - i)} 600 40`, '#ffffff', 7),
    ),
  ),
  stroke('M150 300H1050', '#ffffff', 9),
  disc(600, 34, 18, 'none', 'stroke="#d6a974" stroke-width="9"'),
  rect(110, 600, 980, 60, 'url(#palewood)', 26),
  rect(110, 600, 980, 14, '#ffffff66', 7),
  drawShadow(330, 600, 70, 8),
  shape('M262 556H398L384 594Q382 600 374 600H286Q278 600 276 594Z', 'url(#whitepot)'),
  oval(330, 556, 68, 12, '#e9b568'),
  shape('M822 556H958L944 594Q942 600 934 600H846Q838 600 836 594Z', 'url(#whitepot)'),
  oval(890, 556, 68, 12, '#7fd0e6'),
)

/** A bird cage with branches and a swing. */
export const birdCage = addLayers(
  bareBirdCage,
  stroke('M500 82V330M700 82V330', '#d6a974', 6),
  rect(470, 322, 260, 22, 'url(#wood)', 11),
  stroke('M170 470C320 452 420 476 560 452', 'url(#bark)', 26),
  stroke('M430 462C470 430 480 410 480 380', 'url(#bark)', 14),
  shape('M480 384q-40 -6 -50 -42q44 2 50 42q4 -40 44 -44q-4 38 -44 44Z', 'url(#leaf)'),
  shape('M300 458q-12 -40 -52 -46q6 40 52 46Z', 'url(#freshleaf)'),
  stroke('M1040 430C940 420 880 436 800 420', 'url(#bark)', 24),
  shape('M880 424q10 -42 54 -44q-8 42 -54 44Z', 'url(#leaf)'),
)

/** A living room, for pets and plants that have no scene of their own. */
export const livingRoom = addLayers(
  createEmptyRoom('url(#wall)'),
  drawWindow(690, 80, 360, 270),
  sunlight,
  drawShadow(330, 612, 330, 30),
  rect(70, 330, 520, 190, 'url(#sofa)', 50),
  rect(40, 410, 110, 180, 'url(#sofa)', 44),
  rect(510, 410, 110, 180, 'url(#sofa)', 44),
  rect(130, 460, 400, 110, 'url(#sofaseat)', 34),
  rect(160, 380, 120, 100, 'url(#cushion)', 30, 'transform="rotate(-8 220 430)"'),
  rect(90, 586, 24, 36, '#8a5a38', 8),
  rect(546, 586, 24, 36, '#8a5a38', 8),
  oval(800, 640, 290, 34, 'url(#cushion)', 'opacity=".55"'),
  drawHouseplant(1110, 606, 150, 340, 'url(#whitepot)'),
)
