import {
  blade,
  cloud,
  disc,
  figure,
  floating,
  group,
  oval,
  over,
  pebbles,
  picture,
  rect,
  scatter,
  shade,
  shape,
  standing,
  stroke,
  tuft,
} from '../draw'

const petal = (x: number, y: number, size: number, turn: number) =>
  shape(
    `M0 0Q${size} ${-size * 0.9} ${size * 1.7} 0Q${size} ${size * 0.7} 0 0Z`,
    '#ffc4d6',
    `transform="translate(${x} ${y}) rotate(${turn})" opacity=".9"`,
  )

const SPRING = ['#ffe3eb', '#ffd3e0', '#ffc3d5']
const SUMMER = ['#a8dd8e', '#83c979', '#63b56a']

const crown = (x: number, y: number, width: number, height: number, seed: number, colours: string[]) =>
  scatter(44, seed, (r, i) => {
    const angle = r() * 6.283
    const far = Math.sqrt(r())
    // Darker puffs first, lighter ones above them, as if lit from the top.
    const colour = colours[2 - Math.floor(i / 15)]!
    return disc(
      x + Math.cos(angle) * far * width,
      y + Math.sin(angle) * far * height - i * height * 0.006,
      width * (0.14 + r() * 0.12),
      colour,
    )
  })

/** A tree on a field of 1000 by 1000, its root at the middle of the lower edge. */
const tree = (x: number, y: number, size: number, colours = SPRING) =>
  group(
    `transform="translate(${x - size / 2} ${y - size}) scale(${size / 1000})"`,
    shade(500, 1000, 260, 34),
    crown(500, 180, 270, 140, 19, [colours[1]!, colours[2]!, colours[2]!]),
    shape(
      'M440 1000C462 900 452 780 440 700C400 620 300 560 240 440L268 424C330 520 410 570 468 610C474 520 480 440 470 320H520C520 420 528 500 540 570C620 540 690 480 740 400L768 420C720 520 640 600 556 660C548 780 550 900 580 1000Z',
      'url(#bark)',
    ),
    crown(240, 340, 190, 110, 9, colours),
    crown(770, 320, 190, 110, 31, colours),
    crown(500, 200, 270, 130, 57, colours),
  )

const blossoms = (x: number, y: number, size: number) =>
  [
    [-0.33, 0.62, 20],
    [-0.16, 0.74, 0],
    [0.02, 0.9, 40],
    [0.16, 0.7, 60],
    [0.34, 0.66, 10],
    [-0.2, 0.92, 30],
    [0.22, 0.86, 50],
    [0.01, 0.72, 15],
  ]
    .map(([dx, dy, turn]) =>
      figure('cherry-blossom', x + dx! * size, y - dy! * size, Math.round(size * 0.075), { turn }),
    )
    .join('')

const cherryTree = (x: number, y: number, size: number) => tree(x, y, size) + blossoms(x, y, size)

const flowers = (left: number, right: number, top: number, bottom: number, count: number, seed: number) =>
  scatter(count, seed, (r) => {
    const x = left + r() * (right - left)
    const y = top + r() * (bottom - top)
    return (
      stroke(`M${x} ${y}v-16`, '#3fa35c', 4) +
      disc(x, y - 20, 8, ['#fff', '#ffd65c', '#ffb3c8'][Math.floor(r() * 3)]!) +
      disc(x, y - 20, 3, '#f2a23c')
    )
  })

/** Hills under a morning sky, wide. */
export const meadow = picture(
  1200,
  690,
  rect(0, 0, 1200, 690, 'url(#sky)'),
  disc(930, 150, 240, 'url(#sun)'),
  cloud(240, 150, 110),
  cloud(620, 90, 70, 0.6),
  shape('M0 430Q260 300 560 400T1200 350V690H0Z', 'url(#farhill)'),
  shape('M0 500Q340 400 700 480T1200 450V690H0Z', 'url(#hill)'),
  cherryTree(170, 560, 440),
  shape('M0 570Q400 500 800 560T1200 540V690H0Z', 'url(#grass)'),
  flowers(20, 1180, 600, 680, 34, 13),
)

/** The same with a pond in the grass. */
export const pondInTheMeadow = over(
  meadow,
  oval(600, 606, 500, 96, '#cfe6b4'),
  oval(600, 604, 476, 82, 'url(#water)'),
  stroke('M250 590q60 -22 130 -24M820 650q90 -8 150 -34', '#ffffff88', 6),
)

/** A day over a pond that shows its water: the app's animals and plants in one tall picture. */
const pond = (season: 'spring' | 'summer') =>
  picture(
    1080,
    2340,
    rect(0, 0, 1080, 2340, 'url(#sky)'),
    disc(800, 380, 420, 'url(#sun)'),
    cloud(180, 330, 130),
    cloud(880, 700, 110, 0.7),
    shape('M0 1130Q260 940 560 1060T1080 980V1700H0Z', 'url(#farhill)'),
    shape('M0 1260Q340 1120 640 1230T1080 1170V1700H0Z', 'url(#hill)'),
    season === 'spring' ? cherryTree(330, 1390, 1000) : tree(330, 1390, 1000, SUMMER),
    stroke('M480 960C580 990 660 980 760 950', 'url(#bark)', 24),
    shape('M742 954q12 -44 58 -46q-8 44 -58 46Z', season === 'spring' ? '#ffc3d5' : 'url(#freshleaf)'),
    figure('parrot', 660, 896, 170),
    shape('M0 1400Q420 1290 760 1370T1080 1340V1800H0Z', 'url(#grass)'),
    flowers(30, 1050, 1420, 1520, 34, 21),
    standing('rabbit', 850, 1450, 180, { flip: true }),
    standing('dog', 620, 1510, 270),
    standing('cat', 350, 1516, 240, { flip: true }),
    figure('butterfly', 880, 1170, 84, { turn: 16 }),
    shape('M0 1560Q270 1520 540 1560T1080 1560V2340H0Z', 'url(#water)'),
    stroke('M0 1560Q270 1520 540 1560T1080 1560', '#ffffffaa', 10),
    shape('M120 1552L420 1548L180 2340H-160Z', 'url(#beam)'),
    shape('M640 1570L860 1580L700 2340H360Z', 'url(#beam)'),
    group('opacity=".3"', tuft(300, 2260, 460, ['#1d6f74', '#257f80']), tuft(720, 2260, 420, ['#1d6f74', '#257f80'])),
    shape('M0 2200Q300 2120 620 2190T1080 2150V2340H0Z', 'url(#sand)'),
    pebbles(40, 1080, 2230, 100),
    shade(330, 2250, 190, 30),
    oval(310, 2200, 120, 60, 'url(#stone)'),
    oval(430, 2224, 70, 36, 'url(#palestone)'),
    tuft(100, 2250, 500),
    tuft(980, 2240, 560),
    blade(830, 2256, 200, -50, 'url(#freshleaf)'),
    blade(852, 2258, 130, 26, 'url(#leaf)'),
    oval(850, 1580, 110, 22, 'url(#deepleaf)'),
    oval(990, 1596, 80, 17, 'url(#leaf)'),
    figure('lotus', 850, 1556, 92),
    floating('tropical-fish', 440, 1830, 260),
    floating('blowfish', 760, 1730, 150),
    floating('fish', 690, 2010, 170, { flip: true }),
    floating('turtle', 270, 2050, 170),
    scatter(7, 41, (r, i) =>
      disc(575 + r() * 50, 1950 - i * 50, 5 + r() * 10, '#ffffff66', 'stroke="#ffffffaa" stroke-width="2"'),
    ),
    season === 'spring' ? scatter(26, 63, (r) => petal(r() * 1080, 560 + r() * 960, 12 + r() * 8, r() * 360)) : '',
  )

export const springPond = pond('spring')
export const summerPond = pond('summer')

/** The same morning without a subject: a quiet ground for forms. */
export const quietMorning = picture(
  780,
  1690,
  rect(0, 0, 780, 1690, 'url(#mist)'),
  disc(620, 170, 380, 'url(#sun)'),
  cloud(150, 300, 110, 0.6),
  cloud(650, 470, 80, 0.45),
  shape('M0 1420Q200 1320 420 1400T780 1340V1690H0Z', '#d3efd3'),
  shape('M0 1500Q260 1420 500 1490T780 1460V1690H0Z', '#bce5bf'),
  shape('M0 1590Q300 1530 560 1580T780 1560V1690H0Z', '#a0d8a6'),
  group('opacity=".75"', tuft(40, 1700, 250), tuft(746, 1700, 300)),
  flowers(120, 660, 1630, 1680, 16, 5),
)

/** A friend card stands before it: sky, far hills, a meadow in bloom. */
export const bloomingDay = picture(
  780,
  1688,
  '<defs><linearGradient id="day" x1="0" y1="0" x2="0" y2="1"><stop stop-color="#1c64a8"/><stop offset=".14" stop-color="#2673b8"/><stop offset=".42" stop-color="#58a8dd"/><stop offset=".72" stop-color="#b5e2f4"/></linearGradient></defs>',
  rect(0, 0, 780, 1688, 'url(#day)'),
  cloud(390, 300, 96, 0.3),
  cloud(20, 1150, 120, 0.75),
  cloud(760, 1120, 130, 0.8),
  shape('M0 1230Q150 1120 380 1190T780 1130V1688H0Z', 'url(#farhill)'),
  shape('M0 1330Q240 1210 470 1290T780 1250V1688H0Z', 'url(#hill)'),
  shape('M0 1440Q300 1350 560 1410T780 1390V1688H0Z', 'url(#grass)'),
  scatter(44, 23, (r) => {
    const y = 1330 + r() * 340
    const colour = ['#fff', '#ffe27a', '#ffc4d6', '#fff'][Math.floor(r() * 4)]!
    return disc(r() * 780, y, 3 + (y - 1300) / 90, colour, 'opacity=".9"')
  }),
  standing('tulip', 70, 1430, 130, { turn: -5 }),
  standing('sunflower', 706, 1420, 150, { turn: 4 }),
)
