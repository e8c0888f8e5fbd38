import * as device from './devices'
import {
  crop,
  disc,
  figure,
  floating,
  inset,
  over,
  picture,
  rect,
  scatter,
  shade,
  shape,
  standing,
  stroke,
  type Picture,
} from './draw'
import { balcony } from './scenes/balcony'
import { meadow } from './scenes/garden'
import { catCorner, livingRoom } from './scenes/room'

/** Moments in the life of one cat, as its owner would photograph them. */

const photo = (scene: Picture, focus?: 'xMin' | 'xMid' | 'xMax') => crop(scene, 600, 600, focus)

const corner = (wall: string) =>
  picture(
    900,
    900,
    rect(0, 0, 900, 900, wall),
    rect(0, 660, 900, 240, 'url(#floor)'),
    rect(0, 648, 900, 16, '#ffffffaa'),
    ...[716, 780, 850].map((y) => rect(0, y, 900, 4, '#8a5a3822')),
  )

const cardboardBox = [
  shade(450, 845, 323, 41),
  shape('M229 590L671 590L637 665H263Z', '#8a5a38'),
  figure('cat', 460, 502, 425, { flip: true }),
  shape('M229 590H671L654 845H246Z', 'url(#palewood)'),
  shape('M229 590L117 675L331 689L399 590Z', '#e2b681'),
  shape('M671 590L783 675L569 689L501 590Z', '#e2b681'),
]

const nightWindow = picture(
  900,
  900,
  rect(0, 0, 900, 900, '#38425f'),
  rect(130, 90, 640, 520, '#f3e7d2', 30),
  rect(154, 114, 592, 472, '#1f2b52', 16),
  disc(600, 230, 150, 'url(#sun)', 'opacity=".5"'),
  disc(600, 230, 52, '#fff3c9'),
  scatter(26, 11, (random) => disc(170 + random() * 560, 130 + random() * 330, 2 + random() * 3, '#ffffffcc')),
  shape('M154 500Q320 420 480 480T746 460V586H154Z', '#2f4a5c'),
  rect(440, 114, 18, 472, '#f3e7d2'),
  rect(90, 600, 720, 40, '#fff7ea', 20),
  rect(0, 740, 900, 160, '#56608a'),
)

const firstSnow = picture(
  900,
  900,
  rect(0, 0, 900, 900, '#cfe6f3'),
  disc(640, 200, 260, 'url(#sun)', 'opacity=".7"'),
  shape('M0 480Q240 360 500 450T900 400V900H0Z', '#e6f2f8'),
  shape('M0 600Q300 520 600 590T900 560V900H0Z', '#f7fbfd'),
  figure('evergreen-tree', 150, 430, 300),
  figure('evergreen-tree', 790, 440, 220),
  scatter(46, 5, (random) => disc(random() * 900, random() * 640, 4 + random() * 6, '#ffffff')),
)

const bathtub = picture(
  900,
  900,
  rect(0, 0, 900, 900, '#d6eef2'),
  ...[1, 2, 3, 4, 5, 6, 7, 8].map((column) => rect(column * 110 - 4, 0, 5, 640, '#ffffff88')),
  ...[0, 1, 2, 3, 4, 5].map((row) => rect(0, row * 110 + 40, 900, 5, '#ffffff88')),
  rect(0, 660, 900, 240, '#b8dbe0'),
  figure('cat', 440, 410, 470),
  shape('M130 500H770Q760 780 600 790H300Q140 780 130 500Z', 'url(#shell)'),
  rect(100, 480, 700, 50, '#ffffff', 25),
  scatter(30, 17, (random) => disc(170 + random() * 560, 450 + random() * 50, 22 + random() * 30, '#ffffffee')),
  floating('bubbles', 720, 250, 150),
  figure('soap', 770, 690, 110),
)

const table = [
  rect(330, 600, 560, 40, 'url(#palewood)', 10),
  rect(380, 640, 30, 190, 'url(#wood)'),
  rect(810, 640, 30, 190, 'url(#wood)'),
]

const photos: Record<string, Picture> = {
  sofa: photo(over(livingRoom, standing('cat', 330, 500, 260)), 'xMin'),
  tower: photo(over(catCorner, standing('cat', 1046, 380, 210)), 'xMax'),
  yarn: photo(over(catCorner, standing('cat', 500, 612, 280), figure('yarn', 690, 600, 110))),
  spring: photo(
    over(meadow, standing('cat', 520, 640, 300, { flip: true }), figure('butterfly', 720, 360, 100, { turn: 14 })),
  ),
  cherry: photo(over(meadow, standing('cat', 360, 630, 240)), 'xMin'),
  balcony: photo(over(balcony, standing('cat', 600, 650, 300, { flip: true }), figure('sunflower', 800, 480, 190))),
  box: photo(over(corner('url(#mintwall)'), ...cardboardBox)),
  night: photo(over(nightWindow, standing('cat', 400, 612, 330))),
  snow: photo(
    over(firstSnow, standing('cat', 380, 800, 380, { flip: true }), standing('snowman-without-snow', 690, 780, 280)),
  ),
  bath: photo(bathtub),
  birthday: photo(
    over(
      corner('url(#cushion)'),
      ...['#fff', '#ffd65c', '#8ed07a', '#7fd0e6'].map((colour, place) =>
        disc(110 + place * 220, 130 + (place % 2) * 60, 18, colour),
      ),
      figure('balloon', 150, 270, 210),
      figure('balloon', 770, 230, 190, { turn: 10 }),
      standing('cat', 330, 820, 420, { flip: true }),
      standing('birthday-cake', 680, 830, 270),
    ),
  ),
  tank: photo(
    over(
      corner('url(#wall)'),
      ...table,
      inset(device.smartTank, 370, 170, 470),
      standing('cat', 210, 830, 340, { flip: true }),
    ),
  ),
  dinner: photo(
    over(corner('url(#mintwall)'), inset(device.feeder, 470, 380, 400), standing('cat', 260, 820, 400, { flip: true })),
  ),
  closeup: photo(
    over(
      crop(meadow, 900, 900),
      figure('tulip', 130, 720, 330, { turn: -8 }),
      figure('cat', 640, 640, 900),
      figure('butterfly', 250, 300, 150, { turn: -14 }),
    ),
  ),
}

/** What a pet does, in a small circle. */
const kind = (name: string) => picture(160, 160, figure(name, 80, 80, 160))

const scales = picture(
  160,
  160,
  rect(14, 20, 132, 120, '#4fb0a5', 28),
  rect(22, 28, 116, 104, '#7ccbc1', 22),
  shape('M44 84Q80 30 116 84Z', '#ffffff'),
  stroke('M80 80L92 58', '#ef4444', 6),
  rect(34, 104, 30, 12, '#4fb0a5', 6),
  rect(96, 104, 30, 12, '#4fb0a5', 6),
)

const kinds: Record<string, Picture> = {
  weight: scales,
  food: kind('bowl-with-spoon'),
  play: kind('yarn'),
  outdoor: kind('deciduous-tree'),
  rest: kind('sleeping-face'),
  bath: kind('bubbles'),
  doctor: kind('stethoscope'),
  vaccine: kind('syringe'),
  shed: kind('snake'),
  egg: kind('egg'),
  size: kind('straight-ruler'),
  water: kind('droplet'),
  leaf: kind('seedling'),
  moment: kind('sparkles'),
}

const below = (folder: string, drawn: Record<string, Picture>, ending: string) =>
  Object.fromEntries(Object.entries(drawn).map(([name, one]) => [`sample/${folder}/${name}.${ending}`, one]))

export const moments = { ...below('moment', photos, 'jpg'), ...below('growth', kinds, 'png') }
