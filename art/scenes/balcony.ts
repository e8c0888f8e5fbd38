import { cloud, disc, figure, group, houseplant, picture, pot, rect, shape, stroke } from '../draw'

const W = 1200
const H = 690

const town = group(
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

const trailing = (x: number, y: number, reach: number) =>
  [-1, -0.4, 0.3, 1]
    .map((side, i) => {
      const length = reach * (0.7 + (i % 2) * 0.4)
      const end = x + side * reach * 0.5
      return (
        stroke(`M${x} ${y}Q${end} ${y - 20} ${end} ${y + length}`, '#3fa35c', 5) +
        Array.from({ length: 5 }, (_, k) => {
          const py = y + 10 + (length * (k + 0.5)) / 5
          const out = k % 2 ? 30 : -30
          return shape(
            `M${end} ${py}q${out * 0.1} -22 ${out} -12q${-out * 0.2} 28 ${-out} 12Z`,
            k % 2 ? 'url(#leaf)' : 'url(#freshleaf)',
          )
        }).join('')
      )
    })
    .join('')

const hanging = (x: number, y: number) =>
  stroke(`M${x - 50} ${y}L${x} 0L${x + 50} ${y}`, '#c99b69', 4) +
  trailing(x, y, 130) +
  shape(`M${x - 62} ${y}H${x + 62}Q${x + 58} ${y + 74} ${x} ${y + 76}T${x - 62} ${y}Z`, 'url(#whitepot)')

/** A sunny balcony; its middle is free for the user's own plants. */
export const balcony = picture(
  W,
  H,
  rect(0, 0, W, H, 'url(#sky)'),
  disc(620, 150, 230, 'url(#sun)'),
  cloud(360, 130, 90),
  cloud(880, 100, 70),
  town,
  shape(`M0 470Q220 380 460 440T900 420T${W} 430V${H}H0Z`, 'url(#hill)'),
  group('', ...Array.from({ length: 21 }, (_, i) => rect(i * 60 - 4, 400, 10, 190, '#ffffffdd', 5))),
  rect(0, 384, W, 26, '#ffffff', 13),
  rect(0, 580, W, 110, 'url(#floor)'),
  rect(0, 574, W, 12, '#ffffffcc'),
  rect(0, 636, W, 3, '#8a5a3822'),
  hanging(150, 130),
  hanging(1060, 100),
  houseplant(110, 640, 150, 250),
  figure('hibiscus', 290, 494, 130),
  figure('herb', 240, 510, 100, { turn: -30 }),
  pot(280, 640, 116, 'url(#whitepot)'),
  figure('tulip', 900, 500, 120, { turn: -10 }),
  figure('tulip', 966, 494, 130, { turn: 8 }),
  pot(934, 640, 120),
  houseplant(1094, 644, 160, 270, 'url(#whitepot)'),
)
