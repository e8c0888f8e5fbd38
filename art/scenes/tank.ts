import { blade, disc, group, oval, pebbles, picture, rect, scatter, shade, shape, stroke, tuft } from '../draw'

const W = 1200
const H = 690

const beams = [60, 400, 800]
  .map((x, i) => shape(`M${x + 60} 0H${x + 250 + i * 20}L${x - 60 + i * 30} ${H}H${x - 280}Z`, 'url(#beam)'))
  .join('')

const bubbles = (x: number, y: number) =>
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
  ...[110, 250, 700, 820, 1000].map((x, i) => tuft(x, 610, 260 + (i % 3) * 60, ['#1d6f74', '#257f80'])),
)

const ground = (fill: string) =>
  shape(`M0 596C180 552 330 566 520 584S860 560 960 540S1130 534 ${W} 556V${H}H0Z`, fill) +
  shape(`M0 640C260 600 500 650 760 632S1060 600 ${W} 620V${H}H0Z`, '#ffffff22')

const stones =
  shade(300, 640, 150, 26) +
  oval(290, 610, 92, 46, 'url(#stone)') +
  oval(378, 624, 58, 30, 'url(#palestone)') +
  oval(270, 592, 44, 14, '#ffffff33')

/** Clear water, stones and a few leaves: room for fish. */
export const tank = picture(
  W,
  H,
  rect(0, 0, W, H, 'url(#water)'),
  farPlants,
  beams,
  ground('url(#sand)'),
  pebbles(46, W, 610, 74),
  stones,
  shade(110, 628, 110, 18),
  tuft(100, 628, 350),
  shade(1090, 618, 130, 20),
  tuft(1100, 620, 400),
  blade(1000, 626, 190, -60, 'url(#freshleaf)'),
  blade(1022, 628, 130, 20, 'url(#leaf)'),
  bubbles(690, 250),
)

const stem = (x: number, y: number, height: number, fill: string) =>
  stroke(`M${x} ${y}q${height * 0.05} ${-height * 0.5} 0 ${-height}`, '#7a5a4a', 5) +
  Array.from({ length: Math.round(height / 26) }, (_, i) => {
    const at = y - 18 - i * 26
    const reach = 34 - (i * 26 * 16) / height
    return (
      shape(`M${x + 2} ${at}q${-reach * 0.5} ${-24} ${-reach} -16q${reach * 0.3} 18 ${reach} 16Z`, fill) +
      shape(`M${x + 2} ${at}q${reach * 0.5} ${-24} ${reach} -16q${-reach * 0.3} 18 ${-reach} 16Z`, fill)
    )
  }).join('')

const driftwood = group(
  '',
  shade(620, 628, 250, 28),
  shape(
    'M400 630C470 600 500 560 560 520C600 490 610 430 590 370C620 400 640 440 636 486C690 440 740 430 800 380C790 440 730 490 690 530C760 530 820 560 850 620C780 600 700 610 640 634Z',
    'url(#wood)',
  ),
  stroke('M470 614C540 580 590 540 612 480M640 590C680 560 700 545 740 560', '#6d4429', 5, 'opacity=".45"'),
)

/** A planted tank: driftwood, red and green stems, a carpet of moss. */
export const plantedTank = picture(
  W,
  H,
  rect(0, 0, W, H, 'url(#water)'),
  farPlants,
  beams,
  ground('url(#gravel)'),
  tuft(80, 610, 330, ['url(#deepleaf)', 'url(#leaf)']),
  ...[190, 232, 276, 318].map((x, i) => stem(x, 616, 230 + (i % 2) * 70, i > 1 ? 'url(#redleaf)' : 'url(#freshleaf)')),
  driftwood,
  ...[930, 972, 1012].map((x, i) => stem(x, 606, 270 - i * 46, 'url(#redleaf)')),
  tuft(1130, 610, 360, ['url(#leaf)', 'url(#deepleaf)']),
  scatter(150, 11, (r, i) =>
    blade(
      (i * W) / 150 + r() * 8,
      668 + r() * 24,
      34 + r() * 30,
      r() * 26 - 13,
      i % 3 ? 'url(#leaf)' : 'url(#freshleaf)',
      9,
    ),
  ),
  bubbles(860, 260),
)

const anemone = (x: number, y: number, size: number) =>
  shade(x, y, size * 0.7, size * 0.12) +
  scatter(26, 5, (r, i) => {
    const lean = (i / 25 - 0.5) * 2
    const height = size * (0.75 + r() * 0.3) * (1 - Math.abs(lean) * 0.35)
    const [foot, tip] = [x + lean * size * 0.45, x + lean * size * 0.95]
    return (
      stroke(`M${foot} ${y}Q${foot} ${y - height * 0.6} ${tip} ${y - height}`, i % 2 ? '#e58fae' : '#f2b3c6', 22) +
      disc(tip, y - height, 12, '#fbe3ea')
    )
  })

const coral = (x: number, y: number, size: number, colour: string) =>
  [
    [-0.5, 0.8],
    [-0.18, 1],
    [0.14, 0.92],
    [0.46, 0.7],
  ]
    .map(([lean, height]) =>
      stroke(
        `M${x} ${y}Q${x + lean! * size * 0.2} ${y - size * 0.5} ${x + lean! * size} ${y - size * height!}`,
        colour,
        size * 0.13,
      ),
    )
    .join('')

/** Salt water: a stony reef with corals and an anemone. */
export const reef = picture(
  W,
  H,
  rect(0, 0, W, H, 'url(#water)'),
  beams,
  group('opacity=".35"', coral(300, 610, 300, '#257f80'), coral(920, 610, 340, '#1d6f74')),
  ground('url(#sand)'),
  pebbles(46, W, 610, 74),
  stones,
  coral(130, 620, 260, '#f0a176'),
  coral(1010, 620, 300, '#b79be0'),
  coral(1110, 632, 180, '#ffd08a'),
  anemone(620, 650, 230),
  bubbles(860, 250),
)
