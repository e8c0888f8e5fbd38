import { colorVariants } from './color-variants'
import * as device from './devices'
import {
  cropPicture,
  disc,
  drawEmoji,
  drawFloatingEmoji,
  group,
  drawIcon,
  placePicture,
  addLayers,
  createPicture,
  drawFlowerPot,
  rect,
  drawShadow,
  shape,
  drawStandingEmoji,
  type Picture,
} from './draw'
import { createAppIcon, createMaskableIcon, signInPicture } from './logo'
import { productPhotos, createProductPhoto } from './product-photos'
import { breedPortraits } from './species'
import { guideCovers } from './species/guide-covers'
import { samplePhotosAndIcons } from './sample-photos'
import { balcony } from './scenes/balcony'
import { bloomingDay, meadow, quietMorning, springPond, summerPond } from './scenes/garden'
import { emptyDevicesPicture, emptyHomePicture, emptyPetsPicture } from './scenes/first'
import { hillFriends, consentDialogPets, startPicture } from './scenes/opening'
import { birdCage, cage, catCorner, livingRoom } from './scenes/room'
import { plantedTank, tank } from './scenes/tank'
import { terrarium } from './scenes/terrarium'

const BRAND = '#51b459'
const INACTIVE = '#94a3b8'

/*
 * The app's styles use the unit `rpx`, which is 1/750 of the screen's width. Each picture has 1.8 pixels per `rpx`, so
 * that it is sharp on screens with up to 1350 pixels in width.
 */

/** Creates a picture of an emoji on a transparent background. */
const createEmojiPicture = (emojiName: string, size = 324) =>
  createPicture(size, size, drawEmoji(emojiName, size / 2, size / 2, size))

/** Creates a small picture of a device, for lists and tabs. */
const createDeviceIcon = (device: Picture) => cropPicture(device, 240, 240)

/** Creates a picture of a line icon, for buttons and tabs. */
const createLineIcon = (iconName: string, color = BRAND, size = 96) =>
  createPicture(size, size, drawIcon(iconName, color, size))

/** Creates a square picture of an emoji on a coloured background, for example for avatars. */
const createEmojiPortrait = (emojiName: string, background: string, size = 240) =>
  createPicture(
    size,
    size,
    rect(0, 0, size, size, background),
    disc(size / 2, size * 0.4, size * 0.52, 'url(#spark)', 'opacity=".6"'),
    drawEmoji(emojiName, size / 2, size / 2, Math.round(size * 0.74)),
  )

/**
 * Creates a square picture with a large emoji of a pet in front of a scene, so that the pet can be recognised in a
 * small round avatar. `size` is the emoji's width, `focus` the part of the scene to show.
 */
const createSelfie = (scene: Picture, emojiName: string, size = 330, focus?: Parameters<typeof cropPicture>[3]) =>
  addLayers(
    cropPicture(scene, 360, 360, focus),
    rect(0, 0, 360, 360, '#fff', 0, 'opacity=".2"'),
    drawEmoji(emojiName, 180, 196, size),
  )

/** Creates a picture with the steps of a guide: three objects with arrows between them. */
const createGuideStepsPicture = (...steps: (Picture | string)[]) =>
  createPicture(
    1080,
    400,
    rect(0, 0, 1080, 400, '#e8f4e6', 40),
    ...steps.flatMap((step, index) => {
      const x = 40 + index * 345
      return [
        rect(x, 50, 300, 300, '#ffffff', 36),
        typeof step === 'string' ? drawEmoji(step, x + 150, 200, 190) : placePicture(step, x + 40, 90, 220),
        index ? drawIcon('arrow-right-s-fill', BRAND, 60, x - 53, 170) : '',
      ]
    }),
  )

/** Creates a picture for a page without content. Its background is transparent enough for light and dark mode. */
const createEmptyPagePicture = (...layers: string[]) =>
  createPicture(
    600,
    440,
    group(
      'opacity=".16"',
      shape('M90 250C50 120 190 40 310 60S560 120 540 260S420 390 300 390S120 370 90 250Z', BRAND),
    ),
    group(
      'opacity=".5"',
      disc(96, 110, 9, '#ffd65c'),
      disc(520, 84, 12, '#8ed07a'),
      disc(556, 300, 7, '#7fd0e6'),
      disc(60, 300, 6, '#ffb3c8'),
    ),
    ...layers,
  )

/** Draws an open cardboard box with an animal that looks out of it. */
const drawOpenBox = (x: number, y: number, emojiName: string) =>
  drawShadow(x, y + 150, 170, 20) +
  shape(`M${x - 120} ${y}L${x + 120} ${y}L${x + 104} ${y + 40}H${x - 104}Z`, '#8a5a38') +
  drawEmoji(emojiName, x, y - 52, 170) +
  shape(
    `M${x - 120} ${y}H${x + 120}L${x + 112} ${y + 140}Q${x + 110} ${y + 152} ${x + 98} ${y + 152}H${x - 98}Q${x - 110} ${y + 152} ${x - 112} ${y + 140}Z`,
    'url(#palewood)',
  ) +
  shape(`M${x - 120} ${y}L${x - 180} ${y + 44}L${x - 64} ${y + 52}L${x - 30} ${y}Z`, '#e2b681') +
  shape(`M${x + 120} ${y}L${x + 180} ${y + 44}L${x + 64} ${y + 52}L${x + 30} ${y}Z`, '#e2b681') +
  rect(x - 24, y + 100, 48, 30, '#ffffff77', 8)

/** Creates the avatar of users who have no photo. */
const createPersonPlaceholder = () =>
  createPicture(
    240,
    240,
    rect(0, 0, 240, 240, '#dfeee0'),
    disc(120, 96, 44, '#a9c9ae'),
    shape('M32 240C32 180 70 156 120 156S208 180 208 240Z', '#a9c9ae'),
  )

const houseWithPets = createPicture(
  480,
  480,
  drawEmoji('house-with-garden', 240, 220, 400),
  drawStandingEmoji('dog', 330, 460, 150),
  drawStandingEmoji('cat', 150, 464, 150, { flip: true }),
)

/** An animation of a jumping cat. The app shows it while the backend draws the cartoon of a pet. */
const hoppingCatFrames = Array.from({ length: 12 }, (_, frame) =>
  createPicture(
    160,
    160,
    rect(0, 0, 160, 160, '#e4f4e6'),
    drawEmoji('cat', 80, 76 - Math.round(Math.abs(Math.sin((frame / 12) * Math.PI)) * 8), 96),
    ...[0, 1, 2].map((i) =>
      disc(56 + i * 24, 138, 5 + 2.5 * Math.max(0, Math.sin(((frame - i * 2) / 12) * 2 * Math.PI)), BRAND),
    ),
  ),
)

/**
 * Pictures that the app shows instead of emoji characters, because these look different on each phone and are missing
 * in some browsers. The file name is the character's code, such as `emoji/1f43e.png`.
 */
const emojiFiles = Object.fromEntries(
  Object.entries({
    '🐾': 'paw-prints',
    '📷': 'camera',
    '🔄': 'counterclockwise-arrows-button',
    '✨': 'sparkles',
    '🎉': 'party-popper',
    '💡': 'light-bulb',
    '📥': 'inbox-tray',
    '✅': 'check-mark-button',
    '❌': 'cross-mark',
    '⏳': 'hourglass-not-done',
    '💾': 'floppy-disk',
    '📱': 'mobile-phone',
    '🌐': 'globe-with-meridians',
    '🎨': 'artist-palette',
    '❤️': 'red-heart',
    '⚡': 'high-voltage',
    '📄': 'page-facing-up',
    '📊': 'bar-chart',
    '🌟': 'glowing-star',
    '🐇': 'rabbit',
    '🐈': 'cat',
    '🐕': 'dog',
    '🐢': 'turtle',
    '🐸': 'frog',
    '🐹': 'hamster',
    '🐼': 'panda',
    '🦉': 'owl',
    '🦊': 'fox',
    '🦔': 'hedgehog',
    '🦜': 'parrot',
    '🦦': 'otter',
  }).map(([character, name]) => [`emoji/${character.codePointAt(0)!.toString(16)}.png`, createEmojiPicture(name, 240)]),
)

/**
 * All pictures of the app and of the sample content, by their path below `public/static/`. Missing files are created in
 * this order, so the pictures that are needed first are at the top. Several pictures in a list are an animation.
 */
export const pictures: Record<string, Picture | Picture[]> = {
  // Pictures on the first pages after the installation
  'opening/friends.png': hillFriends,
  'opening/onlookers.png': consentDialogPets,
  'tabbar-icons/home.png': createLineIcon('home-5-line', INACTIVE),
  'tabbar-icons/home-active.png': createLineIcon('home-5-fill'),
  'tabbar-icons/profile.png': createLineIcon('user-3-line', INACTIVE),
  'tabbar-icons/profile-active.png': createLineIcon('user-3-fill'),
  'first/home.jpg': emptyHomePicture,
  'first/pets.png': emptyPetsPicture,
  'first/devices.png': emptyDevicesPicture,

  // App icons and start pictures
  'app/icon-192.png': createAppIcon(192),
  'app/icon-512.png': createAppIcon(512),
  'app/icon-maskable-512.png': createMaskableIcon(512),
  'app/apple-touch-icon.png': createMaskableIcon(180),
  'logo.png': createAppIcon(116),
  'bg/app480x720.png': cropPicture(startPicture, 480, 720),
  'bg/app720x1242.png': cropPicture(startPicture, 720, 1242),
  'bg/app1080x1882.png': cropPicture(startPicture, 1080, 1882),
  'openimg/8.png': cropPicture(summerPond, 780, 1690),

  // Sign-in page
  'login/beijin.png': quietMorning,
  'login/logo.png': createAppIcon(100),
  'login/top.png': signInPicture,
  'login/ip.png': houseWithPets,

  // Home page
  'index/hometop.png': cropPicture(houseWithPets, 360, 360),
  'index/Magnifier.png': createLineIcon('book-open-line'),
  'index/Picture.png': createLineIcon('image-line'),
  'index/ai.png': createLineIcon('magic-line'),
  'index/u.png': createEmptyPagePicture(
    placePicture(device.smartTank, 206, 84, 260),
    drawEmoji('electric-plug', 176, 316, 120, { degrees: -40 }),
  ),

  // Profile page
  'mine/sprig.png': createEmojiPicture('herb', 180),
  'mine/heart.png': createEmojiPicture('growing-heart', 64),
  'mine/dog.png': createEmojiPicture('dog'),
  'mine/cat.png': createEmojiPicture('cat'),
  'mine/devices.png': createDeviceIcon(device.smartTank),
  'mine/spaces.png': createEmojiPicture('house-with-garden', 240),

  // Friends page
  'friends/day.jpg': bloomingDay,

  // Bonus points
  'points/gift.png': createEmojiPicture('wrapped-gift', 400),
  'points/coin.png': createEmojiPicture('coin', 160),

  // Placeholders for users, pets and spaces without a photo
  'user.png': createPersonPlaceholder(),
  'default-avatar.png': createPersonPlaceholder(),
  'default.png': createPicture(
    480,
    480,
    rect(0, 0, 480, 480, '#e4efe4'),
    drawIcon('image-line', '#a9c9ae', 160, 160, 160),
  ),
  'cat/1.png': createEmojiPortrait('cat-face', '#ffe3c2'),
  // Animals and plants that look over the text field of a chat
  'chat/cat.png': createEmojiPicture('cat-face'),
  'chat/dog.png': createEmojiPicture('dog-face'),
  'chat/rabbit.png': createEmojiPicture('rabbit-face'),
  'chat/hamster.png': createEmojiPicture('hamster'),
  'chat/bird.png': createEmojiPicture('front-facing-baby-chick'),
  'chat/fish.png': createEmojiPicture('tropical-fish'),
  'chat/shrimp.png': createEmojiPicture('shrimp'),
  'chat/turtle.png': createEmojiPicture('turtle'),
  'chat/lizard.png': createEmojiPicture('lizard'),
  'chat/plant.png': createEmojiPicture('potted-plant'),
  'cat/1.jpg': createEmojiPortrait('cat-face', '#ffe3c2'),
  'cat/2.png': addLayers(livingRoom, drawStandingEmoji('cat', 640, 640, 250)),
  'cat/3.png': createEmojiPortrait('dog-face', '#d8ecf7'),
  'cat/4.png': createEmojiPortrait('rabbit-face', '#fbdce6'),
  'cat/5.png': createEmojiPortrait('hamster', '#fff0bf'),
  'cat/6.png': createEmojiPortrait('parrot', '#d9f2dc'),
  'cat/bumu.png': createEmojiPicture('cat', 200),
  'cat/buou.png': createEmojiPicture('grinning-cat-with-smiling-eyes', 200),
  'cat/cat2.png': createEmojiPicture('black-cat', 200),

  // Large pictures at the top of pages
  'banner/1.jpg': addLayers(
    meadow,
    drawStandingEmoji('dog', 560, 640, 240),
    drawStandingEmoji('rabbit', 800, 636, 160, { flip: true }),
    drawEmoji('balloon', 960, 330, 150),
    drawEmoji('balloon', 1040, 260, 130, { degrees: 12 }),
  ),
  'bg/17740657128557952.jpg': meadow,

  ...emojiFiles,

  // Pages without content, and error pages
  'empty/01.png': createEmptyPagePicture(
    placePicture(device.socket, 390, 84, 130),
    drawEmoji('electric-plug', 400, 290, 130, { degrees: 24 }),
    drawStandingEmoji('cat', 236, 384, 230, { flip: true }),
  ),
  'empty/04.png': createEmptyPagePicture(
    drawShadow(300, 370, 170, 20),
    drawEmoji('shopping-bags', 350, 246, 250),
    drawStandingEmoji('rabbit', 196, 388, 150, { flip: true }),
  ),
  'empty/05.png': createEmptyPagePicture(
    drawEmoji('house-with-garden', 300, 236, 270),
    drawEmoji('round-pushpin', 446, 150, 120),
  ),
  'empty/notices.png': createEmptyPagePicture(
    drawShadow(300, 370, 170, 20),
    drawEmoji('bell', 320, 220, 240),
    drawStandingEmoji('parrot', 170, 384, 150),
  ),
  'empty/07.png': createEmptyPagePicture(drawOpenBox(316, 216, 'cat-face')),
  'empty/08.png': createEmptyPagePicture(
    drawShadow(300, 370, 190, 20),
    drawEmoji('package', 360, 240, 250),
    drawStandingEmoji('dog', 200, 390, 180),
  ),
  'empty/coupons.png': createEmptyPagePicture(
    drawShadow(232, 362, 110, 14),
    drawEmoji('admission-tickets', 372, 214, 220, { degrees: 8 }),
    drawEmoji('dog', 214, 274, 200, { flip: true }),
    drawEmoji('sparkles', 478, 110, 70),
  ),
  'empty/favourites.png': createEmptyPagePicture(
    drawShadow(290, 366, 150, 15),
    drawEmoji('cat', 262, 256, 226),
    drawEmoji('sparkling-heart', 430, 160, 128, { degrees: 10 }),
    drawEmoji('yarn', 424, 328, 82),
  ),
  'empty/points.png': createEmptyPagePicture(
    drawShadow(306, 366, 160, 15),
    drawEmoji('rabbit', 230, 272, 196),
    drawEmoji('coin', 410, 292, 150),
    drawEmoji('coin', 452, 168, 84),
    drawEmoji('coin', 352, 128, 60),
  ),
  'empty/activities.png': createEmptyPagePicture(
    drawShadow(310, 356, 200, 16),
    drawEmoji('circus-tent', 318, 206, 262),
    drawEmoji('poodle', 166, 300, 134, { flip: true }),
    drawEmoji('cat', 452, 306, 122),
    drawEmoji('balloon', 500, 140, 100),
  ),
  'empty/empty.png': createEmptyPagePicture(
    drawShadow(310, 370, 160, 20),
    drawEmoji('wrapped-gift', 310, 250, 240),
    drawEmoji('sparkles', 450, 120, 90),
  ),
  'empty/camera-off-line.svg': createLineIcon('camera-off-line', '#ffffff', 48),

  // Placeholders for devices and products without a photo
  'shebei/yugang.png': createDeviceIcon(device.smartTank),
  'shebei/msp.png': createProductPhoto(device.litterBox),
  'device/device-default.png': createDeviceIcon(device.sensor),
  'product/1.png': createProductPhoto('shopping-bags'),
  'lvluo/1.jpg': createProductPhoto('potted-plant'),

  // Pages of pets, plants and devices
  ...Object.fromEntries(
    ['herb', 'hibiscus', 'cactus', 'seedling', 'sheaf-of-rice', 'lotus'].map((name) => [
      `plant/${name}.png`,
      createEmojiPicture(name, 180),
    ]),
  ),
  'plant/corner.jpg': addLayers(
    balcony,
    drawStandingEmoji('potted-plant', 330, 650, 210),
    drawStandingEmoji('potted-plant', 900, 650, 170),
  ),
  'pet/img.png': createLineIcon('image-line'),
  'pet/can.png': createLineIcon('camera-line'),
  'pet/del.png': createLineIcon('delete-bin-line', '#ef4444'),
  'pet/ld1.png': createLineIcon('sun-line', INACTIVE),
  'pet/ld2.png': createLineIcon('sun-fill', INACTIVE),
  'pet/jrkj.png': createEmojiPicture('house', 144),
  'pet/czgj.png': createEmojiPicture('seedling', 144),
  'pet/hyxc.png': createEmojiPicture('framed-picture', 144),
  'pet/ycbd.png': createEmojiPicture('open-book', 144),
  'pet/pencil.png': createEmojiPicture('pencil', 224),
  'pet/sparkles.png': createEmojiPicture('sparkles', 130),
  'load.gif': hoppingCatFrames,
  'video/bofang.png': createPicture(
    160,
    160,
    disc(80, 80, 78, '#10231a77'),
    drawIcon('play-fill', '#ffffff', 88, 40, 36),
  ),

  // Pictures that users can choose in the icon editor
  'icon/shop.png': createLineIcon('store-2-line'),
  'icon/profile.png': createLineIcon('user-3-line'),
  'icon/search.png': createLineIcon('search-line'),
  'icon/search-black.png': createLineIcon('search-line', '#1f2937'),
  'icon/device.png': createLineIcon('device-line'),
  'icon/notification.png': createLineIcon('notification-3-line'),
  'icon/home.png': createLineIcon('home-5-line'),
  'top/shop.png': createEmojiPicture('shopping-cart', 144),
  'top/pet.png': createEmojiPicture('dog-face', 144),
  'top/reminder.png': createEmojiPicture('alarm-clock', 144),
  'top/plant-knowledge.png': createEmojiPicture('herb', 144),
  'yuan/intimacy.png': createEmojiPicture('two-hearts', 144),
  'yuan/mood.png': createEmojiPicture('smiling-face-with-smiling-eyes', 144),
  'yuan/appetite.png': createEmojiPicture('fork-and-knife-with-plate', 144),

  // Sample covers of spaces. From here on, all pictures belong to the sample content of the local backend.
  'sample/cover/tank.jpg': tank,
  'sample/cover/planted-tank.jpg': plantedTank,
  'sample/cover/terrarium.jpg': terrarium,
  'sample/cover/cage.jpg': cage,
  'sample/cover/bird-cage.jpg': birdCage,
  'sample/cover/balcony.jpg': balcony,
  'sample/cover/cat-corner.jpg': catCorner,
  'sample/cover/living-room.jpg': livingRoom,
  'sample/cover/garden.jpg': meadow,

  // Sample pets and plants on a transparent background
  ...createEmojiPictures('pet', {
    cat: 'cat',
    'black-cat': 'black-cat',
    dog: 'dog',
    poodle: 'poodle',
    rabbit: 'rabbit',
    hamster: 'hamster',
    hedgehog: 'hedgehog',
    parrot: 'parrot',
    chick: 'front-facing-baby-chick',
    angelfish: 'tropical-fish',
    pufferfish: 'blowfish',
    'blue-fish': 'fish',
    shrimp: 'shrimp',
    snail: 'snail',
    turtle: 'turtle',
    lizard: 'lizard',
    snake: 'snake',
    frog: 'frog',
  }),
  // The next pictures are no longer offered, but pets that were saved by earlier versions still use them.
  ...colorVariants,
  ...breedPortraits,
  ...guideCovers,
  ...createEmojiPictures('plant', {
    'money-tree': 'potted-plant',
    cactus: 'cactus',
    sunflower: 'sunflower',
    tulip: 'tulip',
    rose: 'rose',
    hibiscus: 'hibiscus',
    hyacinth: 'hyacinth',
    lotus: 'lotus',
    clover: 'four-leaf-clover',
    herb: 'herb',
    seedling: 'seedling',
    blossom: 'blossom',
    'cherry-blossom': 'cherry-blossom',
    palm: 'palm-tree',
    'leafy-green': 'leafy-green',
    grass: 'sheaf-of-rice',
  }),

  // Sample users
  'sample/person/woman.png': createEmojiPortrait('woman', '#ffe9c9'),
  'sample/person/man.png': createEmojiPortrait('man', '#d8ecf7'),
  'sample/person/girl.png': createEmojiPortrait('girl', '#fbdce6'),
  'sample/person/boy.png': createEmojiPortrait('boy', '#d9f2dc'),
  'sample/person/woman-red-hair.png': createEmojiPortrait('woman-red-hair', '#d8f1ee'),
  'sample/person/woman-curly-hair.png': createEmojiPortrait('woman-curly-hair', '#e7e1f7'),
  'sample/person/man-beard.png': createEmojiPortrait('man-beard', '#ffe3c2'),
  'sample/person/old-woman.png': createEmojiPortrait('old-woman', '#e4f4e6'),
  'sample/person/old-man.png': createEmojiPortrait('old-man', '#fff0bf'),
  'sample/person/gardener.png': createEmojiPortrait('farmer', '#e4f4e6'),
  'sample/person/vet.png': createEmojiPortrait('health-worker', '#d8ecf7'),

  // Sample devices
  'sample/device/tank.png': createDeviceIcon(device.smartTank),
  'sample/device/light.png': createDeviceIcon(device.light),
  'sample/device/pump.png': createDeviceIcon(device.pump),
  'sample/device/filter.png': createDeviceIcon(device.filter),
  'sample/device/feeder.png': createDeviceIcon(device.feeder),
  'sample/device/heater.png': createDeviceIcon(device.heater),
  'sample/device/sensor.png': createDeviceIcon(device.sensor),
  'sample/device/wavemaker.png': createDeviceIcon(device.wavemaker),
  'sample/device/camera.png': createDeviceIcon(device.camera),
  'sample/device/litter-box.png': createDeviceIcon(device.litterBox),
  'sample/device/fountain.png': createDeviceIcon(device.fountain),
  'sample/device/socket.png': createDeviceIcon(device.socket),
  'sample/care/filter.png': createGuideStepsPicture('electric-plug', device.filter, 'sponge'),

  'sample/selfie/cat.jpg': createSelfie(livingRoom, 'cat-face', 290, 'xMin'),
  'sample/selfie/dog.jpg': createSelfie(meadow, 'dog-face', 290),
  'sample/selfie/lizard.jpg': createSelfie(terrarium, 'lizard', 300),
  'sample/selfie/angelfish.jpg': createSelfie(tank, 'tropical-fish', 270),
  'sample/selfie/gourami.jpg': createSelfie(plantedTank, 'fish', 270),

  // Sample photos for albums, posts and growth records
  'sample/photo/cat-on-the-sofa.jpg': cropPicture(
    addLayers(livingRoom, drawStandingEmoji('cat', 330, 500, 260)),
    900,
    900,
    'xMin',
  ),
  'sample/photo/cat-playing.jpg': cropPicture(
    addLayers(catCorner, drawStandingEmoji('black-cat', 470, 610, 260, { flip: true })),
    900,
    675,
  ),
  'sample/photo/cat-on-the-tower.jpg': cropPicture(
    addLayers(catCorner, drawStandingEmoji('cat', 868, 236, 200)),
    900,
    900,
    'xMax',
  ),
  'sample/photo/cat-in-the-meadow.jpg': cropPicture(
    addLayers(meadow, drawStandingEmoji('cat', 690, 640, 360), drawEmoji('butterfly', 930, 330, 90, { degrees: 14 })),
    1100,
    620,
  ),
  'sample/photo/dog-in-the-park.jpg': cropPicture(
    addLayers(meadow, drawStandingEmoji('dog', 640, 640, 320), drawEmoji('soccer-ball', 400, 606, 80)),
    900,
    675,
  ),
  'sample/photo/dogs-meeting.jpg': cropPicture(
    addLayers(meadow, drawStandingEmoji('dog', 500, 640, 290), drawStandingEmoji('poodle', 800, 640, 260)),
    900,
    675,
  ),
  'sample/photo/rabbit-in-the-garden.jpg': cropPicture(
    addLayers(meadow, drawStandingEmoji('rabbit', 620, 640, 280), drawEmoji('carrot', 420, 600, 100)),
    900,
    900,
  ),
  'sample/photo/hamster-at-home.jpg': cropPicture(
    addLayers(cage, drawStandingEmoji('hamster', 620, 620, 220)),
    900,
    675,
  ),
  'sample/photo/parrot-on-the-perch.jpg': cropPicture(
    addLayers(birdCage, drawEmoji('parrot', 600, 216, 240)),
    900,
    900,
  ),
  'sample/photo/parrot-at-home.jpg': cropPicture(addLayers(birdCage, drawEmoji('parrot', 600, 216, 240)), 900, 540),
  'sample/photo/fish-in-the-morning.jpg': cropPicture(
    addLayers(tank, drawFloatingEmoji('tropical-fish', 560, 380, 250), drawFloatingEmoji('blowfish', 860, 210, 140)),
    900,
    675,
  ),
  'sample/photo/fish-and-shrimp.jpg': cropPicture(
    addLayers(plantedTank, drawFloatingEmoji('fish', 560, 260, 200), drawFloatingEmoji('shrimp', 800, 560, 120)),
    900,
    675,
  ),
  'sample/photo/tank-in-bloom.jpg': cropPicture(
    addLayers(
      plantedTank,
      drawFloatingEmoji('tropical-fish', 540, 330, 210),
      drawFloatingEmoji('tropical-fish', 740, 220, 150),
      drawFloatingEmoji('fish', 300, 190, 96, { flip: true }),
      drawFloatingEmoji('fish', 390, 140, 74, { flip: true }),
      drawFloatingEmoji('fish', 400, 226, 80, { flip: true }),
      drawFloatingEmoji('shrimp', 440, 590, 90),
      drawStandingEmoji('snail', 820, 668, 84),
    ),
    1000,
    750,
  ),
  'sample/photo/fish-side-by-side.jpg': cropPicture(
    addLayers(
      plantedTank,
      drawFloatingEmoji('tropical-fish', 470, 300, 250),
      drawFloatingEmoji('tropical-fish', 690, 410, 240),
    ),
    900,
    675,
  ),
  'sample/photo/snail-on-the-grass.jpg': cropPicture(
    addLayers(plantedTank, drawStandingEmoji('snail', 560, 668, 230), drawFloatingEmoji('shrimp', 820, 470, 130)),
    900,
    675,
  ),
  'sample/photo/lizard-basking.jpg': cropPicture(
    addLayers(terrarium, drawFloatingEmoji('lizard', 850, 500, 220, { degrees: 60 })),
    900,
    675,
    'xMax',
  ),
  'sample/photo/turtle-on-the-stone.jpg': cropPicture(
    addLayers(terrarium, drawStandingEmoji('turtle', 860, 570, 230)),
    900,
    900,
    'xMax',
  ),
  'sample/photo/balcony-in-bloom.jpg': cropPicture(
    addLayers(
      balcony,
      drawEmoji('sunflower', 560, 420, 230),
      drawFlowerPot(560, 640, 150),
      drawEmoji('rose', 720, 480, 170),
      drawFlowerPot(720, 640, 116, 'url(#whitepot)'),
    ),
    900,
    675,
  ),

  // More sample photos, and icons for growth records
  ...samplePhotosAndIcons,

  // Product photos of the shop
  ...productPhotos,

  // Adverts and events
  'sample/advert/spring.jpg': springPond,
  'sample/activity/plant-swap.jpg': addLayers(balcony, drawStandingEmoji('potted-plant', 600, 650, 250)),
  'sample/activity/adoption-day.jpg': addLayers(
    meadow,
    drawStandingEmoji('black-cat', 520, 640, 220, { flip: true }),
    drawStandingEmoji('dog', 750, 644, 250),
    drawEmoji('red-heart', 640, 350, 90),
  ),
  'sample/activity/aquarium-evening.jpg': addLayers(
    plantedTank,
    drawFloatingEmoji('tropical-fish', 480, 250, 180),
    drawFloatingEmoji('jellyfish', 760, 230, 170),
  ),
}

/** Returns pictures of emoji as sample files, by path. `emojiNames` maps file names to emoji names. */
function createEmojiPictures(folder: string, emojiNames: Record<string, string>) {
  return Object.fromEntries(
    Object.entries(emojiNames).map(([name, emojiName]) => [
      `sample/${folder}/${name}.png`,
      createEmojiPicture(emojiName),
    ]),
  )
}
