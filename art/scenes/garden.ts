/*
 * Builds the outdoor scenes: a meadow, the same meadow with a pond, two tall pond pictures and two
 * portrait backgrounds. Small helpers return SVG markup for petals, trees and flowers, and each
 * scene stacks such pieces from back to front, so moving a layer changes what it covers. The
 * scenes are built while the module loads, so the helpers and colours they use must be declared
 * above them, and `meadow` above the pond that extends it.
 */
import {
  drawGrassBlade,
  drawCloud,
  disc,
  drawEmoji,
  drawFloatingEmoji,
  group,
  oval,
  addLayers,
  drawPebbles,
  createPicture,
  rect,
  repeatRandomly,
  drawShadow,
  shape,
  drawStandingEmoji,
  stroke,
  drawGrassTuft,
} from '../draw'

/**
 * The petal is drawn from the origin, because `rotate` turns around that point, and `translate`
 * then moves it into place. `x` and `y` are thus its tip, not its middle. With a size of 10 it is
 * 17 long.
 */
const drawCherryPetal = (x: number, y: number, size: number, degrees: number) =>
  shape(
    `M0 0Q${size} ${-size * 0.9} ${size * 1.7} 0Q${size} ${size * 0.7} 0 0Z`,
    '#ffc4d6',
    `transform="translate(${x} ${y}) rotate(${degrees})" opacity=".9"`,
  )

/**
 * `drawTreeCrown` reads the indexes 0 to 2, so a palette needs three colours, the lightest first.
 */
const SPRING_COLORS = ['#ffe3eb', '#ffd3e0', '#ffc3d5']
const SUMMER_COLORS = ['#a8dd8e', '#83c979', '#63b56a']

/** Draws the leaves of a tree as 44 round spots within an ellipse. `colors` are ordered from light to dark. */
const drawTreeCrown = (x: number, y: number, width: number, height: number, seed: number, colors: string[]) => {
  const drawLeafSpot = (random: () => number, i: number) => {
    // 6.283 is about two pi, a full turn.
    const angle = random() * 6.283
    // The square root spreads the spots evenly over the ellipse. A quarter of its area lies within
    // half the radius, and a random value of 0.25 gives just that distance, 0.5. Without the root,
    // the spots would crowd in the middle.
    const distance = Math.sqrt(random())
    // The dark spots are drawn first. The light ones are placed above them, where the sun shines on the tree.
    const color = colors[2 - Math.floor(i / 15)]!
    // Later spots also move up a little, by about 33 for the last one in a crown 130 high, which
    // lifts the light colours above the dark ones. Only the centres stay near the ellipse; the
    // spots themselves reach beyond it.
    return disc(
      x + Math.cos(angle) * distance * width,
      y + Math.sin(angle) * distance * height - i * height * 0.006,
      width * (0.14 + random() * 0.12),
      color,
    )
  }
  // The count is tied to the colour choice: spots 0 to 14 are dark, 15 to 29 medium and 30 to 43
  // light. From spot 45 on, the index would be -1 and the colour undefined.
  return repeatRandomly(44, seed, drawLeafSpot)
}

/** Draws a tree. `x` is the middle of its trunk, `y` the ground, `size` its height. */
const drawTree = (x: number, y: number, size: number, colors = SPRING_COLORS) =>
  group(
    `transform="translate(${x - size / 2} ${y - size}) scale(${size / 1000})"`,
    drawShadow(500, 1000, 260, 34),
    drawTreeCrown(500, 180, 270, 140, 19, [colors[1]!, colors[2]!, colors[2]!]),
    shape(
      'M440 1000C462 900 452 780 440 700C400 620 300 560 240 440L268 424C330 520 410 570 468 610C474 520 480 440 470 320H520C520 420 528 500 540 570C620 540 690 480 740 400L768 420C720 520 640 600 556 660C548 780 550 900 580 1000Z',
      'url(#bark)',
    ),
    drawTreeCrown(240, 340, 190, 110, 9, colors),
    drawTreeCrown(770, 320, 190, 110, 31, colors),
    drawTreeCrown(500, 200, 270, 130, 57, colors),
  )

/** Draws cherry blossoms on a tree of the same position and size. */
const drawBlossoms = (x: number, y: number, size: number) =>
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
    .map(([dx, dy, degrees]) =>
      drawEmoji('cherry-blossom', x + dx! * size, y - dy! * size, Math.round(size * 0.075), { degrees }),
    )
    .join('')

/**
 * The blossoms must follow the tree to lie on its leaves. They are outside its scaled group and
 * therefore use fractions of `size`: for a tree of 440 at (170, 560), the first one is at about
 * (25, 287) and 33 wide.
 */
const drawCherryTree = (x: number, y: number, size: number) => drawTree(x, y, size) + drawBlossoms(x, y, size)

/** Draws small flowers at random places in a rectangle. */
const drawMeadowFlowers = (left: number, right: number, top: number, bottom: number, count: number, seed: number) => {
  const drawSmallFlower = (random: () => number) => {
    const x = left + random() * (right - left)
    const y = top + random() * (bottom - top)
    // The point is the foot of the flower. The stem rises 16 from it, and the blossom, centred 20
    // above it with a radius of 8, overlaps the stem by 4, so no gap shows.
    return (
      stroke(`M${x} ${y}v-16`, '#3fa35c', 4) +
      disc(x, y - 20, 8, ['#fff', '#ffd65c', '#ffb3c8'][Math.floor(random() * 3)]!) +
      disc(x, y - 20, 3, '#f2a23c')
    )
  }
  return repeatRandomly(count, seed, drawSmallFlower)
}

/** A wide landscape with hills and a cherry tree in the morning. */
export const meadow = createPicture(
  1200,
  690,
  rect(0, 0, 1200, 690, 'url(#sky)'),
  disc(930, 150, 240, 'url(#sun)'),
  drawCloud(240, 150, 110),
  drawCloud(620, 90, 70, 0.6),
  shape('M0 430Q260 300 560 400T1200 350V690H0Z', 'url(#farhill)'),
  shape('M0 500Q340 400 700 480T1200 450V690H0Z', 'url(#hill)'),
  drawCherryTree(170, 560, 440),
  shape('M0 570Q400 500 800 560T1200 540V690H0Z', 'url(#grass)'),
  drawMeadowFlowers(20, 1180, 600, 680, 34, 13),
)

/** A meadow with a pond. */
export const pondInTheMeadow = addLayers(
  meadow,
  oval(600, 606, 500, 96, '#cfe6b4'),
  oval(600, 604, 476, 82, 'url(#water)'),
  stroke('M250 590q60 -22 130 -24M820 650q90 -8 150 -34', '#ffffff88', 6),
)

/** Creates a tall picture with many pets and plants: a meadow at the top, and below it a pond seen from the side. */
const createPondPicture = (season: 'spring' | 'summer') =>
  createPicture(
    1080,
    2340,
    rect(0, 0, 1080, 2340, 'url(#sky)'),
    disc(800, 380, 420, 'url(#sun)'),
    drawCloud(180, 330, 130),
    drawCloud(880, 700, 110, 0.7),
    shape('M0 1130Q260 940 560 1060T1080 980V1700H0Z', 'url(#farhill)'),
    shape('M0 1260Q340 1120 640 1230T1080 1170V1700H0Z', 'url(#hill)'),
    season === 'spring' ? drawCherryTree(330, 1390, 1000) : drawTree(330, 1390, 1000, SUMMER_COLORS),
    stroke('M480 960C580 990 660 980 760 950', 'url(#bark)', 24),
    shape('M742 954q12 -44 58 -46q-8 44 -58 46Z', season === 'spring' ? '#ffc3d5' : 'url(#freshleaf)'),
    drawEmoji('parrot', 660, 896, 170),
    shape('M0 1400Q420 1290 760 1370T1080 1340V1800H0Z', 'url(#grass)'),
    drawMeadowFlowers(30, 1050, 1420, 1520, 34, 21),
    drawStandingEmoji('rabbit', 850, 1450, 180, { flip: true }),
    drawStandingEmoji('dog', 620, 1510, 270),
    drawStandingEmoji('cat', 350, 1516, 240, { flip: true }),
    drawEmoji('butterfly', 880, 1170, 84, { degrees: 16 }),
    shape('M0 1560Q270 1520 540 1560T1080 1560V2340H0Z', 'url(#water)'),
    stroke('M0 1560Q270 1520 540 1560T1080 1560', '#ffffffaa', 10),
    shape('M120 1552L420 1548L180 2340H-160Z', 'url(#beam)'),
    shape('M640 1570L860 1580L700 2340H360Z', 'url(#beam)'),
    group(
      'opacity=".3"',
      drawGrassTuft(300, 2260, 460, ['#1d6f74', '#257f80']),
      drawGrassTuft(720, 2260, 420, ['#1d6f74', '#257f80']),
    ),
    shape('M0 2200Q300 2120 620 2190T1080 2150V2340H0Z', 'url(#sand)'),
    drawPebbles(40, 1080, 2230, 100),
    drawShadow(330, 2250, 190, 30),
    oval(310, 2200, 120, 60, 'url(#stone)'),
    oval(430, 2224, 70, 36, 'url(#palestone)'),
    drawGrassTuft(100, 2250, 500),
    drawGrassTuft(980, 2240, 560),
    drawGrassBlade(830, 2256, 200, -50, 'url(#freshleaf)'),
    drawGrassBlade(852, 2258, 130, 26, 'url(#leaf)'),
    oval(850, 1580, 110, 22, 'url(#deepleaf)'),
    oval(990, 1596, 80, 17, 'url(#leaf)'),
    drawEmoji('lotus', 850, 1556, 92),
    drawFloatingEmoji('tropical-fish', 440, 1830, 260),
    drawFloatingEmoji('blowfish', 760, 1730, 150),
    drawFloatingEmoji('fish', 690, 2010, 170, { flip: true }),
    drawFloatingEmoji('turtle', 270, 2050, 170),
    repeatRandomly(7, 41, (random, i) =>
      disc(575 + random() * 50, 1950 - i * 50, 5 + random() * 10, '#ffffff66', 'stroke="#ffffffaa" stroke-width="2"'),
    ),
    season === 'spring'
      ? repeatRandomly(26, 63, (random) =>
          drawCherryPetal(random() * 1080, 560 + random() * 960, 12 + random() * 8, random() * 360),
        )
      : '',
  )

/**
 * Both seasons share one layout, so a moved animal or plant moves in both. Spring adds blossoms, a
 * pink leaf on the branch and falling petals; summer has a green tree and an empty string in place
 * of the petals.
 */
export const springPond = createPondPicture('spring')
export const summerPond = createPondPicture('summer')

/** A landscape in pale colours without animals, as a background for the sign-in form. */
export const quietMorning = createPicture(
  780,
  1690,
  rect(0, 0, 780, 1690, 'url(#mist)'),
  disc(620, 170, 380, 'url(#sun)'),
  drawCloud(150, 300, 110, 0.6),
  drawCloud(650, 470, 80, 0.45),
  shape('M0 1420Q200 1320 420 1400T780 1340V1690H0Z', '#d3efd3'),
  shape('M0 1500Q260 1420 500 1490T780 1460V1690H0Z', '#bce5bf'),
  shape('M0 1590Q300 1530 560 1580T780 1560V1690H0Z', '#a0d8a6'),
  group('opacity=".75"', drawGrassTuft(40, 1700, 250), drawGrassTuft(746, 1700, 300)),
  drawMeadowFlowers(120, 660, 1630, 1680, 16, 5),
)

const drawFlowerInMeadow = (random: () => number) => {
  // Starts at 1330 because the upper edge of the nearer hill is nowhere lower than that, so no
  // flower has its centre in the sky.
  const y = 1330 + random() * 340
  // White is listed twice, so about half of the flowers are white.
  const color = ['#fff', '#ffe27a', '#ffc4d6', '#fff'][Math.floor(random() * 4)]!
  // Flowers further down seem nearer and are larger: the radius grows from about 3.3 at y = 1330
  // to 7.1 at 1670. That is why `y` is drawn before the disc, while the horizontal position can be
  // picked in place.
  return disc(random() * 780, y, 3 + (y - 1300) / 90, color, 'opacity=".9"')
}

/** A flowering meadow below a blue sky, as the background of the friend card page. */
export const bloomingDay = createPicture(
  780,
  1688,
  '<defs><linearGradient id="day" x1="0" y1="0" x2="0" y2="1"><stop stop-color="#1c64a8"/><stop offset=".14" stop-color="#2673b8"/><stop offset=".42" stop-color="#58a8dd"/><stop offset=".72" stop-color="#b5e2f4"/></linearGradient></defs>',
  rect(0, 0, 780, 1688, 'url(#day)'),
  drawCloud(390, 300, 96, 0.3),
  drawCloud(20, 1150, 120, 0.75),
  drawCloud(760, 1120, 130, 0.8),
  shape('M0 1230Q150 1120 380 1190T780 1130V1688H0Z', 'url(#farhill)'),
  shape('M0 1330Q240 1210 470 1290T780 1250V1688H0Z', 'url(#hill)'),
  shape('M0 1440Q300 1350 560 1410T780 1390V1688H0Z', 'url(#grass)'),
  repeatRandomly(44, 23, drawFlowerInMeadow),
  drawStandingEmoji('tulip', 70, 1430, 130, { degrees: -5 }),
  drawStandingEmoji('sunflower', 706, 1420, 150, { degrees: 4 }),
)
