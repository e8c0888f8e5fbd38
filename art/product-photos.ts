import * as device from './devices'
import {
  drawGrassBlade,
  cropPicture,
  disc,
  drawEmoji,
  drawFloatingEmoji,
  group,
  placePicture,
  oval,
  addLayers,
  createPicture,
  drawFlowerPot,
  rect,
  repeatRandomly,
  drawShadow,
  shape,
  stroke,
  type Picture,
} from './draw'
import { plantedTank } from './scenes/tank'

/** Creates a picture of a product without a background, 400 by 400 pixels. */
const createProductPicture = (...layers: string[]): Picture => createPicture(400, 400, ...layers)

/**
 * Creates a product photo for the shop: a product on a light table. `product` is a picture or the name of an emoji.
 * `size` is the width in pixels at which a picture is shown. The photo itself is 600 by 600 pixels.
 */
export const createProductPhoto = (
  product: Picture | string,
  background = '#e8f4e6',
  size = 400,
  ...layers: string[]
) =>
  createPicture(
    600,
    600,
    rect(0, 0, 600, 600, background),
    disc(300, 250, 270, 'url(#spark)'),
    rect(0, 470, 600, 130, '#ffffff66'),
    drawShadow(300, 494, 190, 24),
    typeof product === 'string'
      ? drawEmoji(product, 300, 310, 370)
      : placePicture(product, 300 - size / 2, 474 - size * 0.925, size),
    ...layers,
  )
/** Creates a product photo in which the product is slightly larger than usual, for jars and bags. */
const createPackagePhoto = (product: Picture, background: string, ...layers: string[]) =>
  createProductPhoto(product, background, 440, ...layers)

const GRAIN_COLORS = ['#c9653a', '#e08a4c', '#a9482f', '#d97742']
/** Draws round grains of pet food at random places in a rectangle. */
const drawFoodGrains = (count: number, seed: number, x: number, y: number, width: number, height: number, size = 9) =>
  repeatRandomly(count, seed, (random, i) =>
    disc(x + random() * width, y + random() * height, size * (0.8 + random() * 0.4), GRAIN_COLORS[i % 4]!),
  )

/** Draws a label without text. An emoji shows for which animal or plant the product is meant. */
const drawLabel = (
  emojiName: string,
  x: number,
  y: number,
  width: number,
  height: number,
  color: string,
  cornerRadius = 22,
) =>
  rect(x, y, width, height, '#ffffff', cornerRadius) +
  shape(
    `M${x} ${y + height - 44}H${x + width}V${y + height - cornerRadius}q0 ${cornerRadius} ${-cornerRadius} ${cornerRadius}H${x + cornerRadius}q${-cornerRadius} 0 ${-cornerRadius} ${-cornerRadius}Z`,
    color,
  ) +
  rect(x + width / 2 - 42, y + height - 28, 84, 10, '#ffffffcc', 5) +
  drawEmoji(emojiName, x + width / 2, y + (height - 44) / 2 + 2, Math.min(width, height) * 0.62)

// A jar, a bag and a bottle. The emoji on the label shows for which animal or plant they are meant.

const createJar = (emojiName: string, lidColor: string, bandColor: string) =>
  createProductPicture(
    rect(84, 96, 232, 274, '#f6fbfa', 44),
    rect(96, 128, 208, 230, '#b85a38', 34),
    drawFoodGrains(230, 9, 112, 138, 176, 208),
    rect(84, 96, 232, 274, 'none', 44, 'stroke="#ffffff" stroke-width="12"'),
    drawLabel(emojiName, 80, 162, 240, 154, bandColor, 10),
    rect(74, 40, 252, 74, lidColor, 26),
    ...Array.from({ length: 11 }, (_, i) => rect(94 + i * 20, 54, 6, 46, '#ffffff30', 3)),
  )

const createPouch = (emojiName: string, bagColor: string, bandColor: string) =>
  createProductPicture(
    shape('M92 40H308L322 340Q324 370 294 370H106Q76 370 78 340Z', bagColor),
    shape('M92 40H308L310 78H90Z', '#ffffff55'),
    stroke('M104 92H296', '#ffffff88', 5, 'stroke-dasharray="2 12"'),
    drawLabel(emojiName, 108, 126, 184, 176, bandColor),
    shape('M92 40L104 40L96 356Q84 352 78 340Z', '#ffffff44'),
  )

const createBottle = (emojiName: string, bottleColor: string, capColor: string, bandColor: string) =>
  createProductPicture(
    rect(162, 26, 76, 74, capColor, 16),
    ...[0, 1, 2, 3].map((i) => rect(174 + i * 16, 38, 5, 48, '#ffffff40', 2)),
    shape('M166 92H234V112Q290 128 290 186V334Q290 370 254 370H146Q110 370 110 334V186Q110 128 166 112Z', bottleColor),
    drawLabel(emojiName, 110, 186, 180, 140, bandColor),
    shape('M134 178Q136 146 166 134', 'none', 'stroke="#ffffffaa" stroke-width="10" stroke-linecap="round"'),
  )

const driftwood = createProductPicture(
  shape(
    'M30 356Q90 300 130 296Q120 220 70 170Q64 150 84 148Q140 180 164 250Q190 190 180 90Q186 66 206 84Q226 170 214 262Q270 220 300 150Q322 136 326 160Q310 240 262 296Q330 306 372 356Q200 388 30 356Z',
    'url(#bark)',
  ),
  stroke('M120 338Q180 300 190 240M226 336Q236 300 276 260', '#5e3b22', 6, 'opacity=".45"'),
  drawGrassBlade(96, 350, 90, -26, 'url(#leaf)'),
  drawGrassBlade(112, 352, 64, 12, 'url(#freshleaf)'),
  drawGrassBlade(300, 352, 76, 24, 'url(#deepleaf)'),
)

const net = createProductPicture(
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
  drawEmoji('tropical-fish', 168, 232, 96),
)

/** A dog's collar with a small GPS device. */
const smartCollar = createProductPicture(
  group(
    'transform="rotate(-8 200 210)"',
    oval(200, 210, 150, 116, 'none', 'stroke="#2563a8" stroke-width="46"'),
    oval(200, 210, 150, 116, 'none', 'stroke="#7fb8e6" stroke-width="5" stroke-dasharray="14 12"'),
    rect(40, 176, 38, 70, '#cdd5d3', 10),
    rect(50, 188, 18, 46, '#566476', 6),
  ),
  rect(146, 268, 116, 88, 'url(#dark)', 26),
  rect(158, 280, 92, 64, '#22313f', 18),
  drawEmoji('paw-prints', 204, 312, 46),
  disc(240, 288, 6, '#63e08a'),
)

const flowerPot = createProductPicture(drawFlowerPot(150, 356, 210), drawFlowerPot(286, 366, 130, 'url(#whitepot)'))

/** Draws a felt ball. */
const drawFeltBall = (x: number, y: number, radius: number, color: string) =>
  disc(x, y, radius, color) +
  stroke(
    `M${x - radius * 0.86} ${y - radius * 0.5}Q${x} ${y} ${x - radius * 0.5} ${y + radius * 0.86}` +
      `M${x + radius * 0.5} ${y - radius * 0.86}Q${x} ${y} ${x + radius * 0.86} ${y + radius * 0.5}`,
    '#ffffff',
    radius * 0.11,
  )
const balls = createProductPicture(
  drawFeltBall(142, 270, 100, '#b6d94c'),
  drawFeltBall(296, 308, 62, '#f0a35a'),
  drawFeltBall(266, 170, 46, '#7fb8e6'),
)

/** Creates a product picture that only shows an emoji. */
const createEmojiProduct = (emojiName: string, size = 330) => createProductPicture(drawEmoji(emojiName, 200, 206, size))
/** Creates a product picture of a plant emoji in a flower pot. */
const createPottedPlant = (emojiName: string, potColor?: string) =>
  createProductPicture(drawEmoji(emojiName, 200, 148, 250), drawFlowerPot(200, 368, 176, potColor))

const fishFood = createJar('tropical-fish', 'url(#brand)', '#2f8442')
const fishPouch = createPouch('tropical-fish', '#4fb06a', '#2f8442')

/** Creates a wide photo for a product description: products or animals in front of a scene. */
const createWidePhoto = (scene: Picture, ...layers: string[]) => cropPicture(addLayers(scene, ...layers), 1080, 640)

const drawGrainOnPlate = (random: () => number, i: number) => {
  const angle = random() * 6.283
  const distance = Math.sqrt(random())
  return disc(
    300 + Math.cos(angle) * distance * 176,
    340 + Math.sin(angle) * distance * 54 - (1 - distance) * 46,
    13 + random() * 4,
    GRAIN_COLORS[i % 4]!,
  )
}
const productPhotosByName: Record<string, Picture> = {
  // Products for several kinds of pets, and devices
  'cat-food': createProductPhoto('canned-food', '#ffe9d6'),
  'dog-treats': createProductPhoto('bone', '#fff0cf'),
  'yarn-ball': createProductPhoto('yarn', '#dfeefa'),
  bowl: createProductPhoto('bowl-with-spoon', '#e0f0fb'),
  shampoo: createProductPhoto('lotion-bottle', '#fbe4ea'),
  'plush-toy': createProductPhoto('teddy-bear', '#fdebd8'),
  'potted-plant': createProductPhoto('potted-plant'),
  cactus: createProductPhoto('cactus', '#fff0cf'),
  coral: createProductPhoto('coral', '#dff3f5'),
  'travel-bag': createProductPhoto('backpack', '#fbe4ea'),
  feeder: createProductPhoto(device.feeder),
  light: createProductPhoto(device.light, '#fff3d4'),
  filter: createProductPhoto(device.filter, '#dff3f5'),
  'litter-box': createProductPhoto(device.litterBox, '#e9ecf8'),
  fountain: createProductPhoto(device.fountain, '#e0f0fb'),
  'smart-tank': createProductPhoto(device.smartTank, '#dff3f5'),

  // Several photos of the same product: fish food
  'fish-food': createPackagePhoto(
    fishFood,
    '#dff3f5',
    ...[
      [446, 474],
      [466, 486],
      [488, 476],
      [508, 490],
      [430, 490],
    ].map(([x, y], i) => disc(x!, y!, 9, GRAIN_COLORS[i % 4]!)),
  ),
  'fish-food-grains': createPicture(
    600,
    600,
    rect(0, 0, 600, 600, '#dff3f5'),
    disc(300, 270, 280, 'url(#spark)'),
    drawShadow(300, 470, 240, 34),
    oval(300, 380, 236, 100, '#ffffff'),
    oval(300, 366, 206, 78, '#e6eff0'),
    group('', repeatRandomly(240, 13, drawGrainOnPlate)),
    drawEmoji('tropical-fish', 430, 160, 150),
  ),
  'fish-food-tank': cropPicture(
    addLayers(
      plantedTank,
      ...[
        ['tropical-fish', 470, 330, 190],
        ['tropical-fish', 730, 250, 130],
      ].map(([emojiName, x, y, size]) =>
        drawFloatingEmoji(emojiName as string, x as number, y as number, size as number),
      ),
      drawFoodGrains(26, 5, 340, 90, 460, 130, 7),
    ),
    600,
    600,
  ),
  'fish-food-pouch': createPackagePhoto(fishPouch, '#e8f4e6'),
  'fish-food-wide': createWidePhoto(
    plantedTank,
    drawFloatingEmoji('tropical-fish', 420, 330, 200),
    drawFloatingEmoji('tropical-fish', 700, 240, 130),
    drawFloatingEmoji('blowfish', 860, 380, 120),
    drawFoodGrains(34, 5, 300, 70, 520, 150, 7),
  ),

  // Products for aquariums
  'shrimp-food': createPackagePhoto(createJar('shrimp', '#f08f74', '#c2553a'), '#ffe9d6'),
  'turtle-food': createPackagePhoto(createPouch('turtle', '#f0b95a', '#a86514'), '#fff0cf'),
  'water-care': createPackagePhoto(createBottle('droplet', '#6cc3de', 'url(#shell)', '#1f7f9c'), '#e0f0fb'),
  'plant-care': createPackagePhoto(createBottle('herb', '#8fce7c', 'url(#dark)', '#2f8442'), '#e8f4e6'),
  heater: createProductPhoto(device.heater, '#ffe9d6'),
  wavemaker: createProductPhoto(device.wavemaker, '#e0f0fb'),
  driftwood: createProductPhoto(driftwood, '#f4ecdf', 480),
  net: createProductPhoto(net, '#dff3f5', 460),

  // Products for cats, dogs and other pets
  'cat-kibble': createPackagePhoto(createPouch('cat-face', '#f4a071', '#b4532a'), '#ffe9d6'),
  'dog-kibble': createPackagePhoto(createPouch('dog-face', '#7fb8e6', '#2563a8'), '#e0f0fb'),
  'cat-litter': createPackagePhoto(createPouch('cat', '#b9c7ee', '#4a5fa8'), '#e9ecf8'),
  hay: createPackagePhoto(createPouch('rabbit-face', '#d9c27c', '#8a6a1c'), '#fff0cf'),
  'hamster-food': createPackagePhoto(createJar('hamster', '#f0b95a', '#a86514'), '#fff0cf'),
  'bird-food': createPackagePhoto(createJar('parrot', 'url(#brand)', '#2f8442'), '#e8f4e6'),
  'dried-shrimp': createPackagePhoto(createPouch('cat-face', '#f2a0a0', '#b8485a'), '#fbe4ea'),
  'smart-collar': createProductPhoto(smartCollar, '#e0f0fb', 420),
  'flying-disc': createProductPhoto(createEmojiProduct('flying-disc'), '#fbe4ea'),
  ball: createProductPhoto(balls, '#e0f0fb'),
  feather: createProductPhoto(createEmojiProduct('feather'), '#fdebd8'),
  rope: createProductPhoto(createEmojiProduct('knot'), '#fff0cf'),
  sponge: createProductPhoto(createEmojiProduct('sponge', 300), '#e0f0fb'),

  // More devices
  pump: createProductPhoto(device.pump, '#dff3f5'),
  sensor: createProductPhoto(device.sensor, '#e8f4e6'),
  camera: createProductPhoto(device.camera, '#e9ecf8'),
  socket: createProductPhoto(device.socket, '#e8f4e6'),
  'test-tube': createProductPhoto(createEmojiProduct('test-tube'), '#dff3f5'),

  // Plants, and products for plants
  'flower-pot': createPackagePhoto(flowerPot, '#ffe9d6'),
  soil: createPackagePhoto(createPouch('seedling', '#a9825c', '#6b4a2c'), '#f4ecdf'),
  rose: createPackagePhoto(createPottedPlant('rose'), '#fbe4ea'),
  tulip: createPackagePhoto(createPottedPlant('tulip', 'url(#whitepot)'), '#fdebd8'),
  sunflower: createPackagePhoto(createPottedPlant('sunflower'), '#fff0cf'),
  hyacinth: createPackagePhoto(createPottedPlant('hyacinth', 'url(#whitepot)'), '#e9ecf8'),
  'four-leaf-clover': createPackagePhoto(createPottedPlant('four-leaf-clover'), '#e8f4e6'),
  herb: createPackagePhoto(createPottedPlant('herb', 'url(#whitepot)'), '#e8f4e6'),
  lotus: createProductPhoto(createEmojiProduct('lotus'), '#dff3f5', 420),
}

/** All product photos of the shop, by file path. */
export const productPhotos = Object.fromEntries(
  Object.entries(productPhotosByName).map(([name, picture]) => [`sample/product/${name}.jpg`, picture]),
)
