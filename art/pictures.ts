import { coats } from './coats'
import * as device from './devices'
import {
  crop,
  disc,
  figure,
  floating,
  group,
  icon,
  inset,
  over,
  picture,
  pot,
  rect,
  shade,
  shape,
  standing,
  type Picture,
} from './draw'
import { appIcon, fullBleedIcon, welcome } from './logo'
import { goods, offer } from './goods'
import { species } from './species'
import { guideCovers } from './species/at-home'
import { moments } from './moments'
import { balcony } from './scenes/balcony'
import { bloomingDay, meadow, quietMorning, springPond, summerPond } from './scenes/garden'
import { firstDevices, firstHome, firstPets } from './scenes/first'
import { friends, onlookers, opening } from './scenes/opening'
import { birdCage, cage, catCorner, livingRoom } from './scenes/room'
import { plantedTank, tank } from './scenes/tank'
import { terrarium } from './scenes/terrarium'

const BRAND = '#51b459'
const IDLE = '#94a3b8'

/*
 * Pictures have the size in which a phone with three pixels to a point draws them: 1.8 pixels for each unit of the
 * designs.
 */

/** One figure with nothing behind it. */
const cutout = (name: string, size = 324) => picture(size, size, figure(name, size / 2, size / 2, size))

/** A device in a row or on a tab. */
const badge = (device: Picture) => crop(device, 240, 240)

/** A line icon for buttons and tabs. */
const line = (name: string, colour = BRAND, size = 96) => picture(size, size, icon(name, colour, size))

/** A figure on a soft round light, filling a square: it can be cut to a circle. */
const portrait = (name: string, ground: string, size = 240) =>
  picture(
    size,
    size,
    rect(0, 0, size, size, ground),
    disc(size / 2, size * 0.4, size * 0.52, 'url(#spark)', 'opacity=".6"'),
    figure(name, size / 2, size / 2, Math.round(size * 0.74)),
  )

/** A pet right before the camera, its home behind it: to be known in a small circle. */
const selfie = (home: Picture, name: string, size = 330, focus?: Parameters<typeof crop>[3]) =>
  over(crop(home, 360, 360, focus), rect(0, 0, 360, 360, '#fff', 0, 'opacity=".2"'), figure(name, 180, 196, size))

/** What is done one after the other, for a guide. */
const steps = (...things: (Picture | string)[]) =>
  picture(
    1080,
    400,
    rect(0, 0, 1080, 400, '#e8f4e6', 40),
    ...things.flatMap((thing, place) => {
      const x = 40 + place * 345
      return [
        rect(x, 50, 300, 300, '#ffffff', 36),
        typeof thing === 'string' ? figure(thing, x + 150, 200, 190) : inset(thing, x + 40, 90, 220),
        place ? icon('arrow-right-s-fill', BRAND, 60, x - 53, 170) : '',
      ]
    }),
  )

/** Drawings for empty pages stand on a tint that suits light and dark. */
const empty = (...layers: string[]) =>
  picture(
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

const openBox = (x: number, y: number, peeking: string) =>
  shade(x, y + 150, 170, 20) +
  shape(`M${x - 120} ${y}L${x + 120} ${y}L${x + 104} ${y + 40}H${x - 104}Z`, '#8a5a38') +
  figure(peeking, x, y - 52, 170) +
  shape(
    `M${x - 120} ${y}H${x + 120}L${x + 112} ${y + 140}Q${x + 110} ${y + 152} ${x + 98} ${y + 152}H${x - 98}Q${x - 110} ${y + 152} ${x - 112} ${y + 140}Z`,
    'url(#palewood)',
  ) +
  shape(`M${x - 120} ${y}L${x - 180} ${y + 44}L${x - 64} ${y + 52}L${x - 30} ${y}Z`, '#e2b681') +
  shape(`M${x + 120} ${y}L${x + 180} ${y + 44}L${x + 64} ${y + 52}L${x + 30} ${y}Z`, '#e2b681') +
  rect(x - 24, y + 100, 48, 30, '#ffffff77', 8)

const person = () =>
  picture(
    240,
    240,
    rect(0, 0, 240, 240, '#dfeee0'),
    disc(120, 96, 44, '#a9c9ae'),
    shape('M32 240C32 180 70 156 120 156S208 180 208 240Z', '#a9c9ae'),
  )

const home = picture(
  480,
  480,
  figure('house-with-garden', 240, 220, 400),
  standing('dog', 330, 460, 150),
  standing('cat', 150, 464, 150, { flip: true }),
)

/** A cat that hops while a picture is being made. */
const hopping = Array.from({ length: 12 }, (_, frame) =>
  picture(
    160,
    160,
    rect(0, 0, 160, 160, '#e4f4e6'),
    figure('cat', 80, 76 - Math.round(Math.abs(Math.sin((frame / 12) * Math.PI)) * 8), 96),
    ...[0, 1, 2].map((i) =>
      disc(56 + i * 24, 138, 5 + 2.5 * Math.max(0, Math.sin(((frame - i * 2) / 12) * 2 * Math.PI)), BRAND),
    ),
  ),
)

/** In place of emoji, which every phone draws in its own way and some browsers not at all: by the character's number. */
const characters = Object.fromEntries(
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
  }).map(([character, name]) => [`emoji/${character.codePointAt(0)!.toString(16)}.png`, cutout(name, 240)]),
)

/**
 * Every picture that the app ships: its path under `public/static/` and what it shows. They are drawn in this order when
 * the app is new on a machine.
 */
export const pictures: Record<string, Picture | Picture[]> = {
  // Seen first
  'opening/friends.png': friends,
  'opening/onlookers.png': onlookers,
  'tabbar-icons/home.png': line('home-5-line', IDLE),
  'tabbar-icons/home-active.png': line('home-5-fill'),
  'tabbar-icons/profile.png': line('user-3-line', IDLE),
  'tabbar-icons/profile-active.png': line('user-3-fill'),
  'first/home.jpg': firstHome,
  'first/pets.png': firstPets,
  'first/devices.png': firstDevices,

  // The app itself
  'app/icon-192.png': appIcon(192),
  'app/icon-512.png': appIcon(512),
  'app/icon-maskable-512.png': fullBleedIcon(512),
  'app/apple-touch-icon.png': fullBleedIcon(180),
  'logo.png': appIcon(116),
  'bg/app480x720.png': crop(opening, 480, 720),
  'bg/app720x1242.png': crop(opening, 720, 1242),
  'bg/app1080x1882.png': crop(opening, 1080, 1882),
  'openimg/8.png': crop(summerPond, 780, 1690),

  // Sign-in
  'login/beijin.png': quietMorning,
  'login/logo.png': appIcon(100),
  'login/top.png': welcome,
  'login/ip.png': home,

  // Home
  'index/hometop.png': crop(home, 360, 360),
  'index/Magnifier.png': line('book-open-line'),
  'index/Picture.png': line('image-line'),
  'index/ai.png': line('magic-line'),
  'index/u.png': empty(inset(device.smartTank, 206, 84, 260), figure('electric-plug', 176, 316, 120, { turn: -40 })),

  // Mine
  'mine/sprig.png': cutout('herb', 180),
  'mine/heart.png': cutout('growing-heart', 64),
  'mine/dog.png': cutout('dog'),
  'mine/cat.png': cutout('cat'),
  'mine/devices.png': badge(device.smartTank),
  'mine/spaces.png': cutout('house-with-garden', 240),

  // Friends
  'friends/day.jpg': bloomingDay,

  // Points
  'points/gift.png': cutout('wrapped-gift', 400),
  'points/coin.png': cutout('coin', 160),

  // People and pets without a picture of their own
  'user.png': person(),
  'default-avatar.png': person(),
  'default.png': picture(480, 480, rect(0, 0, 480, 480, '#e4efe4'), icon('image-line', '#a9c9ae', 160, 160, 160)),
  'cat/1.png': portrait('cat-face', '#ffe3c2'),
  // Faces that look over the composer of a chat.
  'chat/cat.png': cutout('cat-face'),
  'chat/dog.png': cutout('dog-face'),
  'chat/rabbit.png': cutout('rabbit-face'),
  'chat/hamster.png': cutout('hamster'),
  'chat/bird.png': cutout('front-facing-baby-chick'),
  'chat/fish.png': cutout('tropical-fish'),
  'chat/shrimp.png': cutout('shrimp'),
  'chat/turtle.png': cutout('turtle'),
  'chat/lizard.png': cutout('lizard'),
  'chat/plant.png': cutout('potted-plant'),
  'cat/1.jpg': portrait('cat-face', '#ffe3c2'),
  'cat/2.png': over(livingRoom, standing('cat', 640, 640, 250)),
  'cat/3.png': portrait('dog-face', '#d8ecf7'),
  'cat/4.png': portrait('rabbit-face', '#fbdce6'),
  'cat/5.png': portrait('hamster', '#fff0bf'),
  'cat/6.png': portrait('parrot', '#d9f2dc'),
  'cat/bumu.png': cutout('cat', 200),
  'cat/buou.png': cutout('grinning-cat-with-smiling-eyes', 200),
  'cat/cat2.png': cutout('black-cat', 200),

  // Covers and backgrounds
  'banner/1.jpg': over(
    meadow,
    standing('dog', 560, 640, 240),
    standing('rabbit', 800, 636, 160, { flip: true }),
    figure('balloon', 960, 330, 150),
    figure('balloon', 1040, 260, 130, { turn: 12 }),
  ),
  'bg/17740657128557952.jpg': meadow,

  ...characters,

  // Nothing here yet
  'empty/01.png': empty(
    inset(device.socket, 390, 84, 130),
    figure('electric-plug', 400, 290, 130, { turn: 24 }),
    standing('cat', 236, 384, 230, { flip: true }),
  ),
  'empty/04.png': empty(
    shade(300, 370, 170, 20),
    figure('shopping-bags', 350, 246, 250),
    standing('rabbit', 196, 388, 150, { flip: true }),
  ),
  'empty/05.png': empty(figure('house-with-garden', 300, 236, 270), figure('round-pushpin', 446, 150, 120)),
  'empty/notices.png': empty(
    shade(300, 370, 170, 20),
    figure('bell', 320, 220, 240),
    standing('parrot', 170, 384, 150),
  ),
  'empty/07.png': empty(openBox(316, 216, 'cat-face')),
  'empty/08.png': empty(shade(300, 370, 190, 20), figure('package', 360, 240, 250), standing('dog', 200, 390, 180)),
  'empty/coupons.png': empty(
    shade(232, 362, 110, 14),
    figure('admission-tickets', 372, 214, 220, { turn: 8 }),
    figure('dog', 214, 274, 200, { flip: true }),
    figure('sparkles', 478, 110, 70),
  ),
  'empty/favourites.png': empty(
    shade(290, 366, 150, 15),
    figure('cat', 262, 256, 226),
    figure('sparkling-heart', 430, 160, 128, { turn: 10 }),
    figure('yarn', 424, 328, 82),
  ),
  'empty/points.png': empty(
    shade(306, 366, 160, 15),
    figure('rabbit', 230, 272, 196),
    figure('coin', 410, 292, 150),
    figure('coin', 452, 168, 84),
    figure('coin', 352, 128, 60),
  ),
  'empty/activities.png': empty(
    shade(310, 356, 200, 16),
    figure('circus-tent', 318, 206, 262),
    figure('poodle', 166, 300, 134, { flip: true }),
    figure('cat', 452, 306, 122),
    figure('balloon', 500, 140, 100),
  ),
  'empty/empty.png': empty(
    shade(310, 370, 160, 20),
    figure('wrapped-gift', 310, 250, 240),
    figure('sparkles', 450, 120, 90),
  ),
  'empty/camera-off-line.svg': line('camera-off-line', '#ffffff', 48),

  // Devices and goods without a picture of their own
  'shebei/yugang.png': badge(device.smartTank),
  'shebei/msp.png': offer(device.litterBox),
  'device/device-default.png': badge(device.sensor),
  'product/1.png': offer('shopping-bags'),
  'lvluo/1.jpg': offer('potted-plant'),

  // Pet, plant and device pages
  ...Object.fromEntries(
    ['herb', 'hibiscus', 'cactus', 'seedling', 'sheaf-of-rice', 'lotus'].map((name) => [
      `plant/${name}.png`,
      cutout(name, 180),
    ]),
  ),
  'plant/corner.jpg': over(balcony, standing('potted-plant', 330, 650, 210), standing('potted-plant', 900, 650, 170)),
  'pet/img.png': line('image-line'),
  'pet/can.png': line('camera-line'),
  'pet/del.png': line('delete-bin-line', '#ef4444'),
  'pet/ld1.png': line('sun-line', IDLE),
  'pet/ld2.png': line('sun-fill', IDLE),
  'pet/jrkj.png': cutout('house', 144),
  'pet/czgj.png': cutout('seedling', 144),
  'pet/hyxc.png': cutout('framed-picture', 144),
  'pet/ycbd.png': cutout('open-book', 144),
  'pet/pencil.png': cutout('pencil', 224),
  'pet/sparkles.png': cutout('sparkles', 130),
  'load.gif': hopping,
  'video/bofang.png': picture(160, 160, disc(80, 80, 78, '#10231a77'), icon('play-fill', '#ffffff', 88, 40, 36)),

  // Icons to choose from
  'icon/shop.png': line('store-2-line'),
  'icon/profile.png': line('user-3-line'),
  'icon/search.png': line('search-line'),
  'icon/search-black.png': line('search-line', '#1f2937'),
  'icon/device.png': line('device-line'),
  'icon/notification.png': line('notification-3-line'),
  'icon/home.png': line('home-5-line'),
  'top/shop.png': cutout('shopping-cart', 144),
  'top/pet.png': cutout('dog-face', 144),
  'top/reminder.png': cutout('alarm-clock', 144),
  'top/plant-knowledge.png': cutout('herb', 144),
  'yuan/intimacy.png': cutout('two-hearts', 144),
  'yuan/mood.png': cutout('smiling-face-with-smiling-eyes', 144),
  'yuan/appetite.png': cutout('fork-and-knife-with-plate', 144),

  // What the local backend shows, some of it only on pages that are still to come. Spaces
  'sample/cover/tank.jpg': tank,
  'sample/cover/planted-tank.jpg': plantedTank,
  'sample/cover/terrarium.jpg': terrarium,
  'sample/cover/cage.jpg': cage,
  'sample/cover/bird-cage.jpg': birdCage,
  'sample/cover/balcony.jpg': balcony,
  'sample/cover/cat-corner.jpg': catCorner,
  'sample/cover/living-room.jpg': livingRoom,
  'sample/cover/garden.jpg': meadow,

  // Animals and plants, cut out
  ...cutouts('pet', {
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
  // Saved pets of earlier versions still name these.
  ...coats,
  ...species,
  ...guideCovers,
  ...cutouts('plant', {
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

  // People
  'sample/person/woman.png': portrait('woman', '#ffe9c9'),
  'sample/person/man.png': portrait('man', '#d8ecf7'),
  'sample/person/girl.png': portrait('girl', '#fbdce6'),
  'sample/person/boy.png': portrait('boy', '#d9f2dc'),
  'sample/person/woman-red-hair.png': portrait('woman-red-hair', '#d8f1ee'),
  'sample/person/woman-curly-hair.png': portrait('woman-curly-hair', '#e7e1f7'),
  'sample/person/man-beard.png': portrait('man-beard', '#ffe3c2'),
  'sample/person/old-woman.png': portrait('old-woman', '#e4f4e6'),
  'sample/person/old-man.png': portrait('old-man', '#fff0bf'),
  'sample/person/gardener.png': portrait('farmer', '#e4f4e6'),
  'sample/person/vet.png': portrait('health-worker', '#d8ecf7'),

  // Devices
  'sample/device/tank.png': badge(device.smartTank),
  'sample/device/light.png': badge(device.light),
  'sample/device/pump.png': badge(device.pump),
  'sample/device/filter.png': badge(device.filter),
  'sample/device/feeder.png': badge(device.feeder),
  'sample/device/heater.png': badge(device.heater),
  'sample/device/sensor.png': badge(device.sensor),
  'sample/device/wavemaker.png': badge(device.wavemaker),
  'sample/device/camera.png': badge(device.camera),
  'sample/device/litter-box.png': badge(device.litterBox),
  'sample/device/fountain.png': badge(device.fountain),
  'sample/device/socket.png': badge(device.socket),
  'sample/care/filter.png': steps('electric-plug', device.filter, 'sponge'),

  'sample/selfie/cat.jpg': selfie(livingRoom, 'cat-face', 290, 'xMin'),
  'sample/selfie/dog.jpg': selfie(meadow, 'dog-face', 290),
  'sample/selfie/lizard.jpg': selfie(terrarium, 'lizard', 300),
  'sample/selfie/angelfish.jpg': selfie(tank, 'tropical-fish', 270),
  'sample/selfie/gourami.jpg': selfie(plantedTank, 'fish', 270),

  // Photos for albums, posts and the growth record
  'sample/photo/cat-on-the-sofa.jpg': crop(over(livingRoom, standing('cat', 330, 500, 260)), 900, 900, 'xMin'),
  'sample/photo/cat-playing.jpg': crop(over(catCorner, standing('black-cat', 470, 610, 260, { flip: true })), 900, 675),
  'sample/photo/cat-on-the-tower.jpg': crop(over(catCorner, standing('cat', 868, 236, 200)), 900, 900, 'xMax'),
  'sample/photo/cat-in-the-meadow.jpg': crop(
    over(meadow, standing('cat', 690, 640, 360), figure('butterfly', 930, 330, 90, { turn: 14 })),
    1100,
    620,
  ),
  'sample/photo/dog-in-the-park.jpg': crop(
    over(meadow, standing('dog', 640, 640, 320), figure('soccer-ball', 400, 606, 80)),
    900,
    675,
  ),
  'sample/photo/dogs-meeting.jpg': crop(
    over(meadow, standing('dog', 500, 640, 290), standing('poodle', 800, 640, 260)),
    900,
    675,
  ),
  'sample/photo/rabbit-in-the-garden.jpg': crop(
    over(meadow, standing('rabbit', 620, 640, 280), figure('carrot', 420, 600, 100)),
    900,
    900,
  ),
  'sample/photo/hamster-at-home.jpg': crop(over(cage, standing('hamster', 620, 620, 220)), 900, 675),
  'sample/photo/parrot-on-the-perch.jpg': crop(over(birdCage, figure('parrot', 600, 216, 240)), 900, 900),
  'sample/photo/parrot-at-home.jpg': crop(over(birdCage, figure('parrot', 600, 216, 240)), 900, 540),
  'sample/photo/fish-in-the-morning.jpg': crop(
    over(tank, floating('tropical-fish', 560, 380, 250), floating('blowfish', 860, 210, 140)),
    900,
    675,
  ),
  'sample/photo/fish-and-shrimp.jpg': crop(
    over(plantedTank, floating('fish', 560, 260, 200), floating('shrimp', 800, 560, 120)),
    900,
    675,
  ),
  'sample/photo/tank-in-bloom.jpg': crop(
    over(
      plantedTank,
      floating('tropical-fish', 540, 330, 210),
      floating('tropical-fish', 740, 220, 150),
      floating('fish', 300, 190, 96, { flip: true }),
      floating('fish', 390, 140, 74, { flip: true }),
      floating('fish', 400, 226, 80, { flip: true }),
      floating('shrimp', 440, 590, 90),
      standing('snail', 820, 668, 84),
    ),
    1000,
    750,
  ),
  'sample/photo/fish-side-by-side.jpg': crop(
    over(plantedTank, floating('tropical-fish', 470, 300, 250), floating('tropical-fish', 690, 410, 240)),
    900,
    675,
  ),
  'sample/photo/snail-on-the-grass.jpg': crop(
    over(plantedTank, standing('snail', 560, 668, 230), floating('shrimp', 820, 470, 130)),
    900,
    675,
  ),
  'sample/photo/lizard-basking.jpg': crop(
    over(terrarium, floating('lizard', 850, 500, 220, { turn: 60 })),
    900,
    675,
    'xMax',
  ),
  'sample/photo/turtle-on-the-stone.jpg': crop(over(terrarium, standing('turtle', 860, 570, 230)), 900, 900, 'xMax'),
  'sample/photo/balcony-in-bloom.jpg': crop(
    over(
      balcony,
      figure('sunflower', 560, 420, 230),
      pot(560, 640, 150),
      figure('rose', 720, 480, 170),
      pot(720, 640, 116, 'url(#whitepot)'),
    ),
    900,
    675,
  ),

  // Albums and growth records
  ...moments,

  // Goods
  ...goods,

  // Adverts and activities
  'sample/advert/spring.jpg': springPond,
  'sample/activity/plant-swap.jpg': over(balcony, standing('potted-plant', 600, 650, 250)),
  'sample/activity/adoption-day.jpg': over(
    meadow,
    standing('black-cat', 520, 640, 220, { flip: true }),
    standing('dog', 750, 644, 250),
    figure('red-heart', 640, 350, 90),
  ),
  'sample/activity/aquarium-evening.jpg': over(
    plantedTank,
    floating('tropical-fish', 480, 250, 180),
    floating('jellyfish', 760, 230, 170),
  ),
}

function cutouts(folder: string, names: Record<string, string>) {
  return Object.fromEntries(
    Object.entries(names).map(([name, emoji]) => [`sample/${folder}/${name}.png`, cutout(emoji)]),
  )
}
