/*
 * Builds a single dry landscape as SVG, painted from back to front: faint grass, the lamp with its
 * beam, soil and sand, then plants, branch and stone. The lamp must come before the ground,
 * because its beam reaches down to 640 and the soil and sand hide its lower end. The flat stone is
 * placed around the middle of that beam, so the two should be moved together.
 */
import {
  drawGrassBlade,
  disc,
  group,
  oval,
  drawPebbles,
  createPicture,
  rect,
  drawShadow,
  shape,
  stroke,
  drawGrassTuft,
} from '../draw'

const WIDTH = 1200
const HEIGHT = 690

/** Draws a fern leaf. `x` and `y` are its foot. Its tip is `size` pixels higher and `lean` pixels further right. */
const drawFern = (x: number, y: number, size: number, lean: number) => {
  // Nine pairs of leaves sit at 0.1 to 0.9 of the height, which leaves the foot and the tip bare.
  const leaves = Array.from({ length: 9 }, (_, i) => {
    const position = (i + 1) / 10
    // Squaring the position follows the stem's curve exactly, because the curve's control point is
    // straight above the foot at half the height. For `x` 90, `y` 610, `size` 330 and `lean` 70,
    // the middle pair is at 107.5 and 445. If the stem's path changes, this must change too, or
    // the leaves come off it.
    const leafX = x + lean * position * position
    const leafY = y - size * position
    // Leaves shrink towards the tip, here from about 92 to 37 pixels for a fern of size 330.
    const leafLength = size * 0.3 * (1 - position * 0.7)
    // The two paths mirror each other; each runs out to the leaf's tip and back to the stem.
    return (
      shape(
        `M${leafX} ${leafY}q${-leafLength * 0.6} ${-leafLength * 0.7} ${-leafLength} ${-leafLength * 0.1}q${leafLength * 0.5} ${leafLength * 0.3} ${leafLength} ${leafLength * 0.1}Z`,
        'url(#leaf)',
      ) +
      shape(
        `M${leafX} ${leafY}q${leafLength * 0.6} ${-leafLength * 0.7} ${leafLength} ${-leafLength * 0.1}q${-leafLength * 0.5} ${leafLength * 0.3} ${-leafLength} ${leafLength * 0.1}Z`,
        'url(#freshleaf)',
      )
    )
  })
  return stroke(`M${x} ${y}Q${x} ${y - size * 0.5} ${x + lean} ${y - size}`, '#2f8c4c', 5) + leaves.join('')
}

/**
 * The beam comes first, so that the shade covers its upper edge, and the glow comes last to lie
 * over both.
 */
const heatLamp = group(
  '',
  shape('M770 90L540 640H1130L890 90Z', 'url(#warmbeam)'),
  rect(822, 0, 16, 40, '#4a5868'),
  shape('M776 94C776 54 800 36 830 36S884 54 884 94Z', 'url(#dark)'),
  oval(830, 94, 46, 10, '#ffe28a'),
  disc(830, 100, 130, 'url(#sun)', 'opacity=".6"'),
)

/** A dry terrarium with a heat lamp, a flat stone below it, a branch and ferns. */
export const terrarium = createPicture(
  WIDTH,
  HEIGHT,
  rect(0, 0, WIDTH, HEIGHT, 'url(#terra)'),
  group(
    'opacity=".35"',
    ...[120, 330, 560, 1010, 1150].map((x, i) => drawGrassTuft(x, 600, 300 + (i % 2) * 90, ['#7fae6a', '#6ba063'])),
  ),
  heatLamp,
  shape(`M0 560C200 520 420 556 640 548S1020 520 ${WIDTH} 548V${HEIGHT}H0Z`, 'url(#soil)'),
  shape(`M0 590C240 560 460 600 700 584S1040 566 ${WIDTH} 586V${HEIGHT}H0Z`, 'url(#sand)'),
  drawPebbles(60, WIDTH, 606, 80),
  drawFern(90, 610, 330, 70),
  drawFern(150, 616, 260, 130),
  drawFern(60, 616, 240, -60),
  stroke('M170 600C300 500 420 470 560 380M400 480C430 420 430 370 410 320', 'url(#bark)', 34),
  stroke('M190 588C300 498 420 458 550 376', '#ffffff33', 6),
  drawShadow(860, 640, 230, 34),
  shape(
    'M642 628C650 576 720 540 800 536S960 520 1020 566S1090 620 1066 636S700 664 662 648Q640 644 642 628Z',
    'url(#stone)',
  ),
  shape('M700 580C740 552 800 548 860 544S970 546 1000 572C920 560 800 566 700 580Z', '#ffffff44'),
  oval(1096, 640, 54, 28, 'url(#palestone)'),
  drawGrassTuft(1150, 624, 220, ['url(#deepleaf)', 'url(#leaf)']),
  drawGrassBlade(590, 650, 70, -16, 'url(#freshleaf)', 10),
  drawGrassBlade(602, 650, 90, 16, 'url(#leaf)', 10),
  rect(0, 0, WIDTH, 16, '#ffffff55'),
)
