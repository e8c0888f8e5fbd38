/*
 * Composes a balcony with a view over a town, stacked from back to front: sky, houses, hill,
 * railing, floor and finally the plants at both sides. The helpers return pieces of SVG markup,
 * and the hanging pots call the helper for the shoots.
 */
import {
  drawCloud,
  disc,
  drawEmoji,
  group,
  drawHouseplant,
  createPicture,
  drawFlowerPot,
  rect,
  shape,
  stroke,
} from '../draw'

/**
 * Many positions are fixed numbers that assume this width. The 21 railing posts, for example,
 * stand 60 apart and end at 1196, so a wider picture needs more of them.
 */
const WIDTH = 1200
const HEIGHT = 690

/**
 * Each entry holds left edge, top and width. The houses are 400 high, so they end below y = 580,
 * where the hill and the floor cover them.
 */
const townSkyline = group(
  'opacity=".55"',
  ...[
    [30, 300, 110],
    [160, 240, 90],
    [270, 330, 130],
    [760, 280, 100],
    [880, 220, 120],
    [1020, 310, 150],
  ].map(([x, y, w]) => rect(x!, y!, w!, 400, '#b9dfe0', 12)),
)

/** Draws four plant shoots that hang down from `x`, `y`. */
const drawTrailingShoots = (x: number, y: number, length: number) =>
  [-1, -0.4, 0.3, 1]
    .map((side, i) => {
      // Neighbouring shoots differ in length: for 130 they measure 91, 143, 91 and 143.
      const shootLength = length * (0.7 + (i % 2) * 0.4)
      const end = x + side * length * 0.5
      // The control point is directly above the end, so the shoot bends over the rim and then
      // hangs straight down.
      return (
        stroke(`M${x} ${y}Q${end} ${y - 20} ${end} ${y + shootLength}`, '#3fa35c', 5) +
        Array.from({ length: 5 }, (_, k) => {
          const leafY = y + 10 + (shootLength * (k + 0.5)) / 5
          const leafLength = k % 2 ? 30 : -30
          // Both curves are relative and add up to zero, which closes the leaf at the shoot. A
          // negative `leafLength` mirrors it to the left.
          return shape(
            `M${end} ${leafY}q${leafLength * 0.1} -22 ${leafLength} -12q${-leafLength * 0.2} 28 ${-leafLength} 12Z`,
            k % 2 ? 'url(#leaf)' : 'url(#freshleaf)',
          )
        }).join('')
      )
    })
    .join('')

/** Draws a plant pot that hangs from the top of the picture. `x` is its middle, `y` its upper edge. */
const drawHangingPot = (x: number, y: number) =>
  stroke(`M${x - 50} ${y}L${x} 0L${x + 50} ${y}`, '#c99b69', 4) +
  drawTrailingShoots(x, y, 130) +
  shape(`M${x - 62} ${y}H${x + 62}Q${x + 58} ${y + 74} ${x} ${y + 76}T${x - 62} ${y}Z`, 'url(#whitepot)')

/** A sunny balcony. The middle is free, so that plants can be placed there. */
export const balcony = createPicture(
  WIDTH,
  HEIGHT,
  rect(0, 0, WIDTH, HEIGHT, 'url(#sky)'),
  disc(620, 150, 230, 'url(#sun)'),
  drawCloud(360, 130, 90),
  drawCloud(880, 100, 70),
  townSkyline,
  shape(`M0 470Q220 380 460 440T900 420T${WIDTH} 430V${HEIGHT}H0Z`, 'url(#hill)'),
  group('', ...Array.from({ length: 21 }, (_, i) => rect(i * 60 - 4, 400, 10, 190, '#ffffffdd', 5))),
  rect(0, 384, WIDTH, 26, '#ffffff', 13),
  rect(0, 580, WIDTH, 110, 'url(#floor)'),
  rect(0, 574, WIDTH, 12, '#ffffffcc'),
  rect(0, 636, WIDTH, 3, '#8a5a3822'),
  drawHangingPot(150, 130),
  drawHangingPot(1060, 100),
  drawHouseplant(110, 640, 150, 250),
  drawEmoji('hibiscus', 290, 494, 130),
  drawEmoji('herb', 240, 510, 100, { degrees: -30 }),
  drawFlowerPot(280, 640, 116, 'url(#whitepot)'),
  drawEmoji('tulip', 900, 500, 120, { degrees: -10 }),
  drawEmoji('tulip', 966, 494, 130, { degrees: 8 }),
  drawFlowerPot(934, 640, 120),
  drawHouseplant(1094, 644, 160, 270, 'url(#whitepot)'),
)
