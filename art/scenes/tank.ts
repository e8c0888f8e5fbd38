import {
  drawGrassBlade,
  disc,
  group,
  oval,
  drawPebbles,
  createPicture,
  rect,
  repeatRandomly,
  drawShadow,
  shape,
  stroke,
  drawGrassTuft,
} from '../draw'

const WIDTH = 1200
const HEIGHT = 690

const lightBeams = [60, 400, 800]
  .map((x, i) => shape(`M${x + 60} 0H${x + 250 + i * 20}L${x - 60 + i * 30} ${HEIGHT}H${x - 280}Z`, 'url(#beam)'))
  .join('')

/** Draws four air bubbles. `x` and `y` are the middle of the lowest one. */
const drawBubbles = (x: number, y: number) =>
  [
    [0, 0, 13],
    [28, -66, 9],
    [-18, -110, 7],
    [14, -165, 5],
  ]
    .map(([dx, dy, r]) => disc(x + dx!, y + dy!, r!, '#ffffff77', 'stroke="#ffffffaa" stroke-width="2"'))
    .join('')

const farPlants = group(
  'opacity=".32"',
  ...[110, 250, 700, 820, 1000].map((x, i) => drawGrassTuft(x, 610, 260 + (i % 3) * 60, ['#1d6f74', '#257f80'])),
)

const drawTankFloor = (fill: string) =>
  shape(`M0 596C180 552 330 566 520 584S860 560 960 540S1130 534 ${WIDTH} 556V${HEIGHT}H0Z`, fill) +
  shape(`M0 640C260 600 500 650 760 632S1060 600 ${WIDTH} 620V${HEIGHT}H0Z`, '#ffffff22')

const stones =
  drawShadow(300, 640, 150, 26) +
  oval(290, 610, 92, 46, 'url(#stone)') +
  oval(378, 624, 58, 30, 'url(#palestone)') +
  oval(270, 592, 44, 14, '#ffffff33')

/** An aquarium with stones and a few plants. The middle is free, so that fish can be placed there. */
export const tank = createPicture(
  WIDTH,
  HEIGHT,
  rect(0, 0, WIDTH, HEIGHT, 'url(#water)'),
  farPlants,
  lightBeams,
  drawTankFloor('url(#sand)'),
  drawPebbles(46, WIDTH, 610, 74),
  stones,
  drawShadow(110, 628, 110, 18),
  drawGrassTuft(100, 628, 350),
  drawShadow(1090, 618, 130, 20),
  drawGrassTuft(1100, 620, 400),
  drawGrassBlade(1000, 626, 190, -60, 'url(#freshleaf)'),
  drawGrassBlade(1022, 628, 130, 20, 'url(#leaf)'),
  drawBubbles(690, 250),
)

/** Draws an upright water plant with pairs of leaves. `x` and `y` are the lower end of its stem. */
const drawLeafyStem = (x: number, y: number, height: number, fill: string) =>
  stroke(`M${x} ${y}q${height * 0.05} ${-height * 0.5} 0 ${-height}`, '#7a5a4a', 5) +
  Array.from({ length: Math.round(height / 26) }, (_, i) => {
    const leafY = y - 18 - i * 26
    const leafLength = 34 - (i * 26 * 16) / height
    return (
      shape(
        `M${x + 2} ${leafY}q${-leafLength * 0.5} ${-24} ${-leafLength} -16q${leafLength * 0.3} 18 ${leafLength} 16Z`,
        fill,
      ) +
      shape(
        `M${x + 2} ${leafY}q${leafLength * 0.5} ${-24} ${leafLength} -16q${-leafLength * 0.3} 18 ${-leafLength} 16Z`,
        fill,
      )
    )
  }).join('')

const driftwood = group(
  '',
  drawShadow(620, 628, 250, 28),
  shape(
    'M400 630C470 600 500 560 560 520C600 490 610 430 590 370C620 400 640 440 636 486C690 440 740 430 800 380C790 440 730 490 690 530C760 530 820 560 850 620C780 600 700 610 640 634Z',
    'url(#wood)',
  ),
  stroke('M470 614C540 580 590 540 612 480M640 590C680 560 700 545 740 560', '#6d4429', 5, 'opacity=".45"'),
)

const drawCarpetGrassBlade = (random: () => number, i: number) =>
  drawGrassBlade(
    (i * WIDTH) / 150 + random() * 8,
    668 + random() * 24,
    34 + random() * 30,
    random() * 26 - 13,
    i % 3 ? 'url(#leaf)' : 'url(#freshleaf)',
    9,
  )

/** An aquarium with driftwood and many plants. */
export const plantedTank = createPicture(
  WIDTH,
  HEIGHT,
  rect(0, 0, WIDTH, HEIGHT, 'url(#water)'),
  farPlants,
  lightBeams,
  drawTankFloor('url(#gravel)'),
  drawGrassTuft(80, 610, 330, ['url(#deepleaf)', 'url(#leaf)']),
  ...[190, 232, 276, 318].map((x, i) =>
    drawLeafyStem(x, 616, 230 + (i % 2) * 70, i > 1 ? 'url(#redleaf)' : 'url(#freshleaf)'),
  ),
  driftwood,
  ...[930, 972, 1012].map((x, i) => drawLeafyStem(x, 606, 270 - i * 46, 'url(#redleaf)')),
  drawGrassTuft(1130, 610, 360, ['url(#leaf)', 'url(#deepleaf)']),
  repeatRandomly(150, 11, drawCarpetGrassBlade),
  drawBubbles(860, 260),
)

/** Draws an anemone with 26 arms. `x` and `y` are the middle of its foot, `size` is its approximate height. */
const drawAnemone = (x: number, y: number, size: number) => {
  const drawAnemoneArm = (random: () => number, i: number) => {
    const lean = (i / 25 - 0.5) * 2
    const height = size * (0.75 + random() * 0.3) * (1 - Math.abs(lean) * 0.35)
    const [footX, tipX] = [x + lean * size * 0.45, x + lean * size * 0.95]
    return (
      stroke(`M${footX} ${y}Q${footX} ${y - height * 0.6} ${tipX} ${y - height}`, i % 2 ? '#e58fae' : '#f2b3c6', 22) +
      disc(tipX, y - height, 12, '#fbe3ea')
    )
  }
  return drawShadow(x, y, size * 0.7, size * 0.12) + repeatRandomly(26, 5, drawAnemoneArm)
}

/** Draws a coral with four branches. `x` and `y` are its foot, `size` is its height. */
const drawCoral = (x: number, y: number, size: number, color: string) =>
  [
    [-0.5, 0.8],
    [-0.18, 1],
    [0.14, 0.92],
    [0.46, 0.7],
  ]
    .map(([lean, height]) =>
      stroke(
        `M${x} ${y}Q${x + lean! * size * 0.2} ${y - size * 0.5} ${x + lean! * size} ${y - size * height!}`,
        color,
        size * 0.13,
      ),
    )
    .join('')

/** A coral reef in salt water, with stones and an anemone. */
export const reef = createPicture(
  WIDTH,
  HEIGHT,
  rect(0, 0, WIDTH, HEIGHT, 'url(#water)'),
  lightBeams,
  group('opacity=".35"', drawCoral(300, 610, 300, '#257f80'), drawCoral(920, 610, 340, '#1d6f74')),
  drawTankFloor('url(#sand)'),
  drawPebbles(46, WIDTH, 610, 74),
  stones,
  drawCoral(130, 620, 260, '#f0a176'),
  drawCoral(1010, 620, 300, '#b79be0'),
  drawCoral(1110, 632, 180, '#ffd08a'),
  drawAnemone(620, 650, 230),
  drawBubbles(860, 250),
)
