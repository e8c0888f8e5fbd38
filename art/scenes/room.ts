import {
  disc,
  figure,
  group,
  houseplant,
  oval,
  over,
  picture,
  rect,
  scatter,
  shade,
  shape,
  stroke,
  tuft,
} from '../draw'

const W = 1200
const H = 690

const view = (x: number, y: number, width: number, height: number) =>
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

const sunlight = shape('M380 0L820 0L560 690H20Z', '#ffffff2e')

const room = (wall: string) =>
  picture(
    W,
    H,
    rect(0, 0, W, H, wall),
    rect(0, 540, W, 150, 'url(#floor)'),
    rect(0, 530, W, 14, '#ffffffaa'),
    ...[575, 615, 655].map((y) => rect(0, y, W, 3, '#8a5a3822')),
  )

const catTree =
  shade(960, 640, 210, 26) +
  rect(800, 612, 320, 28, 'url(#palewood)', 14) +
  rect(846, 250, 34, 366, 'url(#rope)') +
  rect(1030, 390, 34, 226, 'url(#rope)') +
  scatter(14, 5, (_, i) => rect(846, 262 + i * 25, 34, 4, '#8a5a3833')) +
  scatter(8, 5, (_, i) => rect(1030, 412 + i * 25, 34, 4, '#8a5a3833')) +
  rect(770, 226, 190, 30, 'url(#cushion)', 15) +
  rect(960, 372, 176, 28, 'url(#cushion)', 14) +
  rect(896, 470, 130, 142, 'url(#palewood)', 24) +
  disc(961, 544, 42, '#7a5237') +
  stroke('M790 252v44', '#d6a974', 4) +
  disc(790, 308, 15, 'url(#ember)')

/** A sunny corner with a cat tree, a cushion and toys. */
export const catCorner = over(
  room('url(#mintwall)'),
  view(330, 90, 330, 260),
  sunlight,
  houseplant(140, 610, 150, 320, 'url(#whitepot)'),
  catTree,
  shade(480, 640, 240, 36),
  oval(480, 606, 220, 48, 'url(#cushion)'),
  oval(480, 592, 170, 26, '#ffffff77'),
  figure('yarn', 720, 622, 90),
)

const hay = (x: number, y: number, width: number, seed: number) =>
  shade(x, y + 8, width * 0.56, 16) +
  scatter(150, seed, (r) => {
    const px = x + (r() + r() - 1) * width * 0.5
    const py = y - r() * 74 * (1 - (2 * Math.abs(px - x)) / width)
    return stroke(
      `M${px} ${py}l${r() * 60 - 30} ${r() * 16 - 12}`,
      ['#e5c46a', '#d3ab4c', '#f1da92'][Math.floor(r() * 3)]!,
      5,
    )
  })

const bars = (gap: number, top: number, bottom: number) =>
  group(
    '',
    ...Array.from({ length: Math.floor(W / gap) + 1 }, (_, i) =>
      rect(i * gap + 8, top, 6, bottom - top, '#ffffffcc', 3),
    ),
  )

const wheel = (x: number, y: number, radius: number) =>
  stroke(
    `M${x - radius * 0.7} ${y + radius * 1.16}L${x} ${y}L${x + radius * 0.7} ${y + radius * 1.16}`,
    '#e58b62',
    14,
  ) +
  disc(x, y, radius, '#ffffff66', `stroke="#f0a176" stroke-width="16"`) +
  group(
    'opacity=".7"',
    ...[0, 30, 60, 90, 120, 150].map(
      (a) =>
        `<path d="M${x - radius} ${y}H${x + radius}" stroke="#f0a176" stroke-width="5" transform="rotate(${a} ${x} ${y})"/>`,
    ),
  ) +
  disc(x, y, 16, '#cf7048')

const bottle =
  rect(1050, 170, 62, 160, '#bfe6f299', 22, 'stroke="#ffffffcc" stroke-width="5"') +
  rect(1053, 220, 56, 107, '#66c3df99', 18) +
  rect(1050, 156, 62, 30, 'url(#brand)', 10) +
  stroke('M1080 330v34l-26 26', '#9aa8b4', 10)

/** A roomy cage with hay, a little house and a wheel, for rabbits and hamsters. */
export const cage = picture(
  W,
  H,
  rect(0, 0, W, H, 'url(#mintwall)'),
  group('opacity=".5"', view(120, 60, 300, 230)),
  bars(54, 40, 520),
  rect(0, 30, W, 16, '#ffffff', 8),
  rect(0, 250, W, 8, '#ffffffcc'),
  bottle,
  shape(`M0 520C300 496 620 520 860 506S1100 500 ${W} 512V${H}H0Z`, 'url(#bedding)'),
  scatter(130, 17, (r) =>
    stroke(
      `M${r() * W} ${532 + r() * 92}l${10 + r() * 16} ${r() * 14 - 7}`,
      ['#fff4d8', '#dcb87c', '#f6dca6'][Math.floor(r() * 3)]!,
      5,
    ),
  ),
  shade(240, 566, 190, 26),
  rect(120, 392, 240, 172, 'url(#palewood)', 16),
  shape('M90 400L240 296L390 400Q394 420 372 420H108Q86 420 90 400Z', 'url(#ember)'),
  shape('M190 564V490a50 50 0 0 1 100 0V564Z', '#6d4a33'),
  wheel(880, 402, 104),
  hay(600, 570, 300, 23),
  shade(1080, 586, 84, 14),
  shape('M1010 530H1150L1130 580Q1126 588 1116 588H1044Q1034 588 1030 580Z', 'url(#whitepot)'),
  oval(1080, 530, 70, 14, '#e9b568'),
  rect(0, 636, W, 54, 'url(#brand)'),
  rect(0, 636, W, 10, '#ffffff44'),
)

/** A light bird cage that still waits for its perches. */
export const bareBirdCage = picture(
  W,
  H,
  rect(0, 0, W, H, 'url(#sky)'),
  disc(980, 120, 260, 'url(#sun)'),
  group('opacity=".45"', tuft(60, 690, 560), tuft(1150, 690, 520), tuft(260, 690, 300), tuft(960, 690, 280)),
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
  shade(330, 600, 70, 8),
  shape('M262 556H398L384 594Q382 600 374 600H286Q278 600 276 594Z', 'url(#whitepot)'),
  oval(330, 556, 68, 12, '#e9b568'),
  shape('M822 556H958L944 594Q942 600 934 600H846Q838 600 836 594Z', 'url(#whitepot)'),
  oval(890, 556, 68, 12, '#7fd0e6'),
)

export const birdCage = over(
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

/** A living room for pets without a home of their own in the app. */
export const livingRoom = over(
  room('url(#wall)'),
  view(690, 80, 360, 270),
  sunlight,
  shade(330, 612, 330, 30),
  rect(70, 330, 520, 190, 'url(#sofa)', 50),
  rect(40, 410, 110, 180, 'url(#sofa)', 44),
  rect(510, 410, 110, 180, 'url(#sofa)', 44),
  rect(130, 460, 400, 110, 'url(#sofaseat)', 34),
  rect(160, 380, 120, 100, 'url(#cushion)', 30, 'transform="rotate(-8 220 430)"'),
  rect(90, 586, 24, 36, '#8a5a38', 8),
  rect(546, 586, 24, 36, '#8a5a38', 8),
  oval(800, 640, 290, 34, 'url(#cushion)', 'opacity=".55"'),
  houseplant(1110, 606, 150, 340, 'url(#whitepot)'),
)
