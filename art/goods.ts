import * as device from './devices'
import {
  blade,
  crop,
  disc,
  figure,
  floating,
  group,
  inset,
  oval,
  over,
  picture,
  pot,
  rect,
  scatter,
  shade,
  shape,
  stroke,
  type Picture,
} from './draw'
import { plantedTank } from './scenes/tank'

const thing = (...layers: string[]): Picture => picture(400, 400, ...layers)

/** A thing for sale on a light table. */
export const offer = (what: Picture | string, ground = '#e8f4e6', size = 400, ...more: string[]) =>
  picture(
    600,
    600,
    rect(0, 0, 600, 600, ground),
    disc(300, 250, 270, 'url(#spark)'),
    rect(0, 470, 600, 130, '#ffffff66'),
    shade(300, 494, 190, 24),
    typeof what === 'string' ? figure(what, 300, 310, 370) : inset(what, 300 - size / 2, 474 - size * 0.925, size),
    ...more,
  )
/** Packs stand a little closer. */
const pack = (what: Picture, ground: string, ...more: string[]) => offer(what, ground, 440, ...more)

const GRAINS = ['#c9653a', '#e08a4c', '#a9482f', '#d97742']
const grains = (count: number, seed: number, x: number, y: number, width: number, height: number, size = 9) =>
  scatter(count, seed, (r, i) => disc(x + r() * width, y + r() * height, size * (0.8 + r() * 0.4), GRAINS[i % 4]!))

/** What a label says without words: who it is for, and two lines. */
const label = (who: string, x: number, y: number, width: number, height: number, colour: string, round = 22) =>
  rect(x, y, width, height, '#ffffff', round) +
  shape(
    `M${x} ${y + height - 44}H${x + width}V${y + height - round}q0 ${round} ${-round} ${round}H${x + round}q${-round} 0 ${-round} ${-round}Z`,
    colour,
  ) +
  rect(x + width / 2 - 42, y + height - 28, 84, 10, '#ffffffcc', 5) +
  figure(who, x + width / 2, y + (height - 44) / 2 + 2, Math.min(width, height) * 0.62)

const jar = (who: string, lid: string, band: string) =>
  thing(
    rect(84, 96, 232, 274, '#f6fbfa', 44),
    rect(96, 128, 208, 230, '#b85a38', 34),
    grains(230, 9, 112, 138, 176, 208),
    rect(84, 96, 232, 274, 'none', 44, 'stroke="#ffffff" stroke-width="12"'),
    label(who, 80, 162, 240, 154, band, 10),
    rect(74, 40, 252, 74, lid, 26),
    ...Array.from({ length: 11 }, (_, i) => rect(94 + i * 20, 54, 6, 46, '#ffffff30', 3)),
  )

const pouch = (who: string, body: string, band: string) =>
  thing(
    shape('M92 40H308L322 340Q324 370 294 370H106Q76 370 78 340Z', body),
    shape('M92 40H308L310 78H90Z', '#ffffff55'),
    stroke('M104 92H296', '#ffffff88', 5, 'stroke-dasharray="2 12"'),
    label(who, 108, 126, 184, 176, band),
    shape('M92 40L104 40L96 356Q84 352 78 340Z', '#ffffff44'),
  )

const bottle = (who: string, body: string, cap: string, band: string) =>
  thing(
    rect(162, 26, 76, 74, cap, 16),
    ...[0, 1, 2, 3].map((i) => rect(174 + i * 16, 38, 5, 48, '#ffffff40', 2)),
    shape('M166 92H234V112Q290 128 290 186V334Q290 370 254 370H146Q110 370 110 334V186Q110 128 166 112Z', body),
    label(who, 110, 186, 180, 140, band),
    shape('M134 178Q136 146 166 134', 'none', 'stroke="#ffffffaa" stroke-width="10" stroke-linecap="round"'),
  )

const driftwood = thing(
  shape(
    'M30 356Q90 300 130 296Q120 220 70 170Q64 150 84 148Q140 180 164 250Q190 190 180 90Q186 66 206 84Q226 170 214 262Q270 220 300 150Q322 136 326 160Q310 240 262 296Q330 306 372 356Q200 388 30 356Z',
    'url(#bark)',
  ),
  stroke('M120 338Q180 300 190 240M226 336Q236 300 276 260', '#5e3b22', 6, 'opacity=".45"'),
  blade(96, 350, 90, -26, 'url(#leaf)'),
  blade(112, 352, 64, 12, 'url(#freshleaf)'),
  blade(300, 352, 76, 24, 'url(#deepleaf)'),
)

const net = thing(
  stroke('M262 214L352 366', 'url(#dark)', 20),
  shape('M74 120Q70 330 170 318Q270 300 262 150Z', '#7fd0e6', 'opacity=".35"'),
  group(
    'opacity=".8"',
    ...[0, 1, 2, 3, 4].map((i) => stroke(`M${92 + i * 36} 130Q${104 + i * 30} 250 ${132 + i * 16} 312`, '#ffffff', 4)),
    ...[0, 1, 2].map((i) =>
      stroke(`M${80 + i * 6} ${176 + i * 44}Q170 ${206 + i * 40} ${260 - i * 12} ${176 + i * 40}`, '#ffffff', 4),
    ),
  ),
  group('transform="rotate(8 168 134)"', oval(168, 134, 98, 40, 'none', 'stroke="#2f8442" stroke-width="16"')),
  figure('tropical-fish', 168, 232, 96),
)

/** A collar laid in a ring, with the little device that says where the dog is. */
const smartCollar = thing(
  group(
    'transform="rotate(-8 200 210)"',
    oval(200, 210, 150, 116, 'none', 'stroke="#2563a8" stroke-width="46"'),
    oval(200, 210, 150, 116, 'none', 'stroke="#7fb8e6" stroke-width="5" stroke-dasharray="14 12"'),
    rect(40, 176, 38, 70, '#cdd5d3', 10),
    rect(50, 188, 18, 46, '#566476', 6),
  ),
  rect(146, 268, 116, 88, 'url(#dark)', 26),
  rect(158, 280, 92, 64, '#22313f', 18),
  figure('paw-prints', 204, 312, 46),
  disc(240, 288, 6, '#63e08a'),
)

const flowerPot = thing(pot(150, 356, 210), pot(286, 366, 130, 'url(#whitepot)'))

/** Felt balls to throw. */
const ball = (x: number, y: number, radius: number, colour: string) =>
  disc(x, y, radius, colour) +
  stroke(
    `M${x - radius * 0.86} ${y - radius * 0.5}Q${x} ${y} ${x - radius * 0.5} ${y + radius * 0.86}` +
      `M${x + radius * 0.5} ${y - radius * 0.86}Q${x} ${y} ${x + radius * 0.86} ${y + radius * 0.5}`,
    '#ffffff',
    radius * 0.11,
  )
const balls = thing(ball(142, 270, 100, '#b6d94c'), ball(296, 308, 62, '#f0a35a'), ball(266, 170, 46, '#7fb8e6'))

/** A single thing as it is. */
const single = (name: string, size = 330) => thing(figure(name, 200, 206, size))
/** A plant in a pot that it is sold with. */
const potted = (name: string, fill?: string) => thing(figure(name, 200, 148, 250), pot(200, 368, 176, fill))

const fishFood = jar('tropical-fish', 'url(#brand)', '#2f8442')
const fishPouch = pouch('tropical-fish', '#4fb06a', '#2f8442')

const wide = (scene: Picture, ...layers: string[]) => crop(over(scene, ...layers), 1080, 640)

const goodsByName: Record<string, Picture> = {
  // Food, toys and care
  'cat-food': offer('canned-food', '#ffe9d6'),
  'dog-treats': offer('bone', '#fff0cf'),
  'yarn-ball': offer('yarn', '#dfeefa'),
  bowl: offer('bowl-with-spoon', '#e0f0fb'),
  shampoo: offer('lotion-bottle', '#fbe4ea'),
  'plush-toy': offer('teddy-bear', '#fdebd8'),
  'potted-plant': offer('potted-plant'),
  cactus: offer('cactus', '#fff0cf'),
  coral: offer('coral', '#dff3f5'),
  'travel-bag': offer('backpack', '#fbe4ea'),
  feeder: offer(device.feeder),
  light: offer(device.light, '#fff3d4'),
  filter: offer(device.filter, '#dff3f5'),
  'litter-box': offer(device.litterBox, '#e9ecf8'),
  fountain: offer(device.fountain, '#e0f0fb'),
  'smart-tank': offer(device.smartTank, '#dff3f5'),

  // One article with its gallery and the long picture of its description
  'fish-food': pack(
    fishFood,
    '#dff3f5',
    ...[
      [446, 474],
      [466, 486],
      [488, 476],
      [508, 490],
      [430, 490],
    ].map(([x, y], i) => disc(x!, y!, 9, GRAINS[i % 4]!)),
  ),
  'fish-food-grains': picture(
    600,
    600,
    rect(0, 0, 600, 600, '#dff3f5'),
    disc(300, 270, 280, 'url(#spark)'),
    shade(300, 470, 240, 34),
    oval(300, 380, 236, 100, '#ffffff'),
    oval(300, 366, 206, 78, '#e6eff0'),
    group(
      '',
      scatter(240, 13, (r, i) => {
        const a = r() * 6.283,
          d = Math.sqrt(r())
        return disc(
          300 + Math.cos(a) * d * 176,
          340 + Math.sin(a) * d * 54 - (1 - d) * 46,
          13 + r() * 4,
          GRAINS[i % 4]!,
        )
      }),
    ),
    figure('tropical-fish', 430, 160, 150),
  ),
  'fish-food-tank': crop(
    over(
      plantedTank,
      ...[
        ['tropical-fish', 470, 330, 190],
        ['tropical-fish', 730, 250, 130],
      ].map(([who, x, y, size]) => floating(who as string, x as number, y as number, size as number)),
      grains(26, 5, 340, 90, 460, 130, 7),
    ),
    600,
    600,
  ),
  'fish-food-pouch': pack(fishPouch, '#e8f4e6'),
  'fish-food-wide': wide(
    plantedTank,
    floating('tropical-fish', 420, 330, 200),
    floating('tropical-fish', 700, 240, 130),
    floating('blowfish', 860, 380, 120),
    grains(34, 5, 300, 70, 520, 150, 7),
  ),

  // More for the tank
  'shrimp-food': pack(jar('shrimp', '#f08f74', '#c2553a'), '#ffe9d6'),
  'turtle-food': pack(pouch('turtle', '#f0b95a', '#a86514'), '#fff0cf'),
  'water-care': pack(bottle('droplet', '#6cc3de', 'url(#shell)', '#1f7f9c'), '#e0f0fb'),
  'plant-care': pack(bottle('herb', '#8fce7c', 'url(#dark)', '#2f8442'), '#e8f4e6'),
  heater: offer(device.heater, '#ffe9d6'),
  wavemaker: offer(device.wavemaker, '#e0f0fb'),
  driftwood: offer(driftwood, '#f4ecdf', 480),
  net: offer(net, '#dff3f5', 460),

  // For cats and dogs
  'cat-kibble': pack(pouch('cat-face', '#f4a071', '#b4532a'), '#ffe9d6'),
  'dog-kibble': pack(pouch('dog-face', '#7fb8e6', '#2563a8'), '#e0f0fb'),
  'cat-litter': pack(pouch('cat', '#b9c7ee', '#4a5fa8'), '#e9ecf8'),
  hay: pack(pouch('rabbit-face', '#d9c27c', '#8a6a1c'), '#fff0cf'),
  'hamster-food': pack(jar('hamster', '#f0b95a', '#a86514'), '#fff0cf'),
  'bird-food': pack(jar('parrot', 'url(#brand)', '#2f8442'), '#e8f4e6'),
  'dried-shrimp': pack(pouch('cat-face', '#f2a0a0', '#b8485a'), '#fbe4ea'),
  'smart-collar': offer(smartCollar, '#e0f0fb', 420),
  'flying-disc': offer(single('flying-disc'), '#fbe4ea'),
  ball: offer(balls, '#e0f0fb'),
  feather: offer(single('feather'), '#fdebd8'),
  rope: offer(single('knot'), '#fff0cf'),
  sponge: offer(single('sponge', 300), '#e0f0fb'),

  // Devices that had no picture as goods
  pump: offer(device.pump, '#dff3f5'),
  sensor: offer(device.sensor, '#e8f4e6'),
  camera: offer(device.camera, '#e9ecf8'),
  socket: offer(device.socket, '#e8f4e6'),
  'test-tube': offer(single('test-tube'), '#dff3f5'),

  // For the window sill
  'flower-pot': pack(flowerPot, '#ffe9d6'),
  soil: pack(pouch('seedling', '#a9825c', '#6b4a2c'), '#f4ecdf'),
  rose: pack(potted('rose'), '#fbe4ea'),
  tulip: pack(potted('tulip', 'url(#whitepot)'), '#fdebd8'),
  sunflower: pack(potted('sunflower'), '#fff0cf'),
  hyacinth: pack(potted('hyacinth', 'url(#whitepot)'), '#e9ecf8'),
  'four-leaf-clover': pack(potted('four-leaf-clover'), '#e8f4e6'),
  herb: pack(potted('herb', 'url(#whitepot)'), '#e8f4e6'),
  lotus: offer(single('lotus'), '#dff3f5', 420),
}

export const goods = Object.fromEntries(
  Object.entries(goodsByName).map(([name, picture]) => [`sample/product/${name}.jpg`, picture]),
)
