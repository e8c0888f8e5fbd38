/*
 * Composes sample photos of a cat and small record icons, and exports them as one object with file
 * paths as keys. Scenes, furniture and emoji are stacked in scene coordinates, where later layers
 * cover earlier ones, and the finished stack is cropped to a square. All this happens when the
 * module loads and yields only markup; turning it into pixels is left to a renderer such as
 * `renderPicture`.
 */
import * as device from './devices'
import {
  cropPicture,
  disc,
  drawEmoji,
  drawFloatingEmoji,
  placePicture,
  addLayers,
  createPicture,
  rect,
  repeatRandomly,
  drawShadow,
  shape,
  drawStandingEmoji,
  stroke,
  type Picture,
} from './draw'
import { balcony } from './scenes/balcony'
import { meadow } from './scenes/garden'
import { catCorner, livingRoom } from './scenes/room'

// Sample photos from the life of a cat, and icons for the growth records of pets.

/** Cuts a scene to a square photo. `focus` is the part of a wide scene that stays visible. */
const createSquarePhoto = (scene: Picture, focus?: 'xMin' | 'xMid' | 'xMax') => cropPicture(scene, 600, 600, focus)

/** Creates an empty room with a wooden floor. */
const createRoomCorner = (wallColor: string) =>
  createPicture(
    900,
    900,
    rect(0, 0, 900, 900, wallColor),
    rect(0, 660, 900, 240, 'url(#floor)'),
    rect(0, 648, 900, 16, '#ffffffaa'),
    ...[716, 780, 850].map((y) => rect(0, y, 900, 4, '#8a5a3822')),
  )

/**
 * The order puts the cat inside the box: the dark opening lies behind it, the front wall and both
 * flaps in front. The cat is centred at y = 502 with a size of 425, so it reaches down to about
 * 714, and the wall hides what is below 590.
 */
const cardboardBox = [
  drawShadow(450, 845, 323, 41),
  shape('M229 590L671 590L637 665H263Z', '#8a5a38'),
  drawEmoji('cat', 460, 502, 425, { flip: true }),
  shape('M229 590H671L654 845H246Z', 'url(#palewood)'),
  shape('M229 590L117 675L331 689L399 590Z', '#e2b681'),
  shape('M671 590L783 675L569 689L501 590Z', '#e2b681'),
]

/**
 * Star centres lie between 170 and 730 across and 130 and 460 down, with radii below 5, so no star
 * touches the frame around the pane (154 to 746, 114 to 586). The hill and the window bar follow
 * because they must cover stars.
 */
const nightWindow = createPicture(
  900,
  900,
  rect(0, 0, 900, 900, '#38425f'),
  rect(130, 90, 640, 520, '#f3e7d2', 30),
  rect(154, 114, 592, 472, '#1f2b52', 16),
  disc(600, 230, 150, 'url(#sun)', 'opacity=".5"'),
  disc(600, 230, 52, '#fff3c9'),
  repeatRandomly(26, 11, (random) => disc(170 + random() * 560, 130 + random() * 330, 2 + random() * 3, '#ffffffcc')),
  shape('M154 500Q320 420 480 480T746 460V586H154Z', '#2f4a5c'),
  rect(440, 114, 18, 472, '#f3e7d2'),
  rect(90, 600, 720, 40, '#fff7ea', 20),
  rect(0, 740, 900, 160, '#56608a'),
)

/**
 * The flakes come after the trees and so fall in front of them, but animals added to the finished
 * scene cover the flakes.
 */
const firstSnow = createPicture(
  900,
  900,
  rect(0, 0, 900, 900, '#cfe6f3'),
  disc(640, 200, 260, 'url(#sun)', 'opacity=".7"'),
  shape('M0 480Q240 360 500 450T900 400V900H0Z', '#e6f2f8'),
  shape('M0 600Q300 520 600 590T900 560V900H0Z', '#f7fbfd'),
  drawEmoji('evergreen-tree', 150, 430, 300),
  drawEmoji('evergreen-tree', 790, 440, 220),
  repeatRandomly(46, 5, (random) => disc(random() * 900, random() * 640, 4 + random() * 6, '#ffffff')),
)

/**
 * The cat is already part of this scene, so the `bath` photo adds no layers. It must come before
 * the tub, whose rim hides it from y = 480 down, and the foam must come after the rim to spill
 * over it.
 */
const bathtub = createPicture(
  900,
  900,
  rect(0, 0, 900, 900, '#d6eef2'),
  ...[1, 2, 3, 4, 5, 6, 7, 8].map((column) => rect(column * 110 - 4, 0, 5, 640, '#ffffff88')),
  ...[0, 1, 2, 3, 4, 5].map((row) => rect(0, row * 110 + 40, 900, 5, '#ffffff88')),
  rect(0, 660, 900, 240, '#b8dbe0'),
  drawEmoji('cat', 440, 410, 470),
  shape('M130 500H770Q760 780 600 790H300Q140 780 130 500Z', 'url(#shell)'),
  rect(100, 480, 700, 50, '#ffffff', 25),
  repeatRandomly(30, 17, (random) => disc(170 + random() * 560, 450 + random() * 50, 22 + random() * 30, '#ffffffee')),
  drawFloatingEmoji('bubbles', 720, 250, 150),
  drawEmoji('soap', 770, 690, 110),
)

/**
 * Fits the tank photo: the device starts at x = 370 and is 470 wide, so it ends at 840, within the
 * table top from 330 to 890. If one moves, the other must follow.
 */
const table = [
  rect(330, 600, 560, 40, 'url(#palewood)', 10),
  rect(380, 640, 30, 190, 'url(#wood)'),
  rect(810, 640, 30, 190, 'url(#wood)'),
]

/**
 * Positions refer to the scene before the final crop, and `focus` must keep the cat in view.
 * `meadow` is 1200 by 690, so a square shows 690 units of its width: with `xMin` those from 0 to
 * 690, which include the cherry tree at 170 and the cat at 360. Scenes of 900 by 900 are square
 * already and need no focus. `closeup` crops the meadow first, so its emoji are placed in an area
 * of 900 by 900.
 */
const photosByName: Record<string, Picture> = {
  sofa: createSquarePhoto(addLayers(livingRoom, drawStandingEmoji('cat', 330, 500, 260)), 'xMin'),
  tower: createSquarePhoto(addLayers(catCorner, drawStandingEmoji('cat', 1046, 380, 210)), 'xMax'),
  yarn: createSquarePhoto(
    addLayers(catCorner, drawStandingEmoji('cat', 500, 612, 280), drawEmoji('yarn', 690, 600, 110)),
  ),
  spring: createSquarePhoto(
    addLayers(
      meadow,
      drawStandingEmoji('cat', 520, 640, 300, { flip: true }),
      drawEmoji('butterfly', 720, 360, 100, { degrees: 14 }),
    ),
  ),
  cherry: createSquarePhoto(addLayers(meadow, drawStandingEmoji('cat', 360, 630, 240)), 'xMin'),
  balcony: createSquarePhoto(
    addLayers(balcony, drawStandingEmoji('cat', 600, 650, 300, { flip: true }), drawEmoji('sunflower', 800, 480, 190)),
  ),
  box: createSquarePhoto(addLayers(createRoomCorner('url(#mintwall)'), ...cardboardBox)),
  night: createSquarePhoto(addLayers(nightWindow, drawStandingEmoji('cat', 400, 612, 330))),
  snow: createSquarePhoto(
    addLayers(
      firstSnow,
      drawStandingEmoji('cat', 380, 800, 380, { flip: true }),
      drawStandingEmoji('snowman-without-snow', 690, 780, 280),
    ),
  ),
  bath: createSquarePhoto(bathtub),
  birthday: createSquarePhoto(
    addLayers(
      createRoomCorner('url(#cushion)'),
      ...['#fff', '#ffd65c', '#8ed07a', '#7fd0e6'].map((color, index) =>
        disc(110 + index * 220, 130 + (index % 2) * 60, 18, color),
      ),
      drawEmoji('balloon', 150, 270, 210),
      drawEmoji('balloon', 770, 230, 190, { degrees: 10 }),
      drawStandingEmoji('cat', 330, 820, 420, { flip: true }),
      drawStandingEmoji('birthday-cake', 680, 830, 270),
    ),
  ),
  tank: createSquarePhoto(
    addLayers(
      createRoomCorner('url(#wall)'),
      ...table,
      placePicture(device.smartTank, 370, 170, 470),
      drawStandingEmoji('cat', 210, 830, 340, { flip: true }),
    ),
  ),
  dinner: createSquarePhoto(
    addLayers(
      createRoomCorner('url(#mintwall)'),
      placePicture(device.feeder, 470, 380, 400),
      drawStandingEmoji('cat', 260, 820, 400, { flip: true }),
    ),
  ),
  closeup: createSquarePhoto(
    addLayers(
      cropPicture(meadow, 900, 900),
      drawEmoji('tulip', 130, 720, 330, { degrees: -8 }),
      drawEmoji('cat', 640, 640, 900),
      drawEmoji('butterfly', 250, 300, 150, { degrees: -14 }),
    ),
  ),
}

/** Creates the icon for a type of growth record, such as "food" or "vaccine". */
const createGrowthRecordIcon = (emojiName: string) => createPicture(160, 160, drawEmoji(emojiName, 80, 80, 160))

const scalesIcon = createPicture(
  160,
  160,
  rect(14, 20, 132, 120, '#4fb0a5', 28),
  rect(22, 28, 116, 104, '#7ccbc1', 22),
  shape('M44 84Q80 30 116 84Z', '#ffffff'),
  stroke('M80 80L92 58', '#ef4444', 6),
  rect(34, 104, 30, 12, '#4fb0a5', 6),
  rect(96, 104, 30, 12, '#4fb0a5', 6),
)

/**
 * The key, not the emoji name, goes into the path: `rest` shows `sleeping-face` but becomes
 * `rest.png`. An emoji can therefore be exchanged without changing a path.
 */
const recordIcons: Record<string, Picture> = {
  weight: scalesIcon,
  food: createGrowthRecordIcon('bowl-with-spoon'),
  play: createGrowthRecordIcon('yarn'),
  outdoor: createGrowthRecordIcon('deciduous-tree'),
  rest: createGrowthRecordIcon('sleeping-face'),
  bath: createGrowthRecordIcon('bubbles'),
  doctor: createGrowthRecordIcon('stethoscope'),
  vaccine: createGrowthRecordIcon('syringe'),
  shed: createGrowthRecordIcon('snake'),
  egg: createGrowthRecordIcon('egg'),
  size: createGrowthRecordIcon('straight-ruler'),
  water: createGrowthRecordIcon('droplet'),
  leaf: createGrowthRecordIcon('seedling'),
  moment: createGrowthRecordIcon('sparkles'),
}

/** Replaces the names of sample pictures by their file paths. */
const replaceNamesByPaths = (folder: string, picturesByName: Record<string, Picture>, extension: string) =>
  Object.fromEntries(
    Object.entries(picturesByName).map(([name, picture]) => [`sample/${folder}/${name}.${extension}`, picture]),
  )

/**
 * `bath` occurs in both records, but folder and extension keep `sample/moment/bath.jpg` and
 * `sample/growth/bath.png` apart, so neither spread overwrites the other. PNG keeps the empty area
 * around an emoji transparent, while `renderPicture` fills it with white in a JPEG.
 */
export const samplePhotosAndIcons = {
  ...replaceNamesByPaths('moment', photosByName, 'jpg'),
  ...replaceNamesByPaths('growth', recordIcons, 'png'),
}
