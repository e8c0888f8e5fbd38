import {
  drawCloud,
  disc,
  drawEmoji,
  group,
  oval,
  createPicture,
  rect,
  repeatRandomly,
  shape,
  stroke,
  type Picture,
} from './draw'

/**
 * Where the round cartoon of a pet is placed on a sticker. `x`, `y` is its middle, `size` its width in pixels, `turn`
 * its clockwise rotation in degrees. The backend reads these fields from a file.
 */
interface PetPosition {
  x: number
  y: number
  size: number
  turn?: number
  /** Mirrors the cartoon, so that the pet looks to the other side. */
  flip?: boolean
}

/**
 * A sticker with a cartoon of the user's pet. The backend draws the cartoon on top of `back`, and `front` over both.
 */
interface Sticker {
  title: string
  /** A sentence that is shown next to the sticker if there is enough space. */
  text: string
  pets: PetPosition[]
  back: Picture
  front: Picture
}

const SIDE = 600
const INK = '#4a2c1e'
const OUTLINE = `stroke="${INK}" stroke-width="7" stroke-linejoin="round" stroke-linecap="round"`

const createStickerBackground = (color: string, ...layers: string[]) =>
  createPicture(SIDE, SIDE, rect(0, 0, SIDE, SIDE, color), ...layers)

/** Draws the title of a sticker as large letters with a white border. They are placed on a slight curve. */
function drawCaption(text: string, color: string, y = 552) {
  const letters = [...text]
  const size = letters.length > 3 ? 100 : 118
  const drawLetters = (attributes: string) =>
    letters
      .map((letter, index) => {
        const offset = index - (letters.length - 1) / 2
        const transform = `translate(${300 + offset * size * 1.02} ${y + offset * offset * 5}) rotate(${offset * 4})`
        return `<text transform="${transform}" text-anchor="middle" font-family="ZCOOL KuaiLe" font-size="${size}" ${attributes}>${letter}</text>`
      })
      .join('')
  return (
    drawLetters('fill="#fff" stroke="#fff" stroke-width="30" stroke-linejoin="round"') +
    drawLetters(`fill="${color}" stroke="${color}" stroke-width="3"`)
  )
}

/** Draws rays of light that spread from one point. */
const drawRays = (x: number, y: number, count: number, color: string) =>
  Array.from({ length: count }, (_, i) => {
    const [from, to] = [i, i + 0.5].map((part) => (part / count) * 2 * Math.PI)
    const getRayEnd = (angle: number) => `${x + Math.cos(angle) * 900} ${y + Math.sin(angle) * 900}`
    return shape(`M${x} ${y}L${getRayEnd(from!)}L${getRayEnd(to!)}Z`, color)
  }).join('')

const drawSunflowerPetals = (x: number, y: number, radius: number) =>
  Array.from({ length: 14 }, (_, i) =>
    group(
      `transform="translate(${x} ${y}) rotate(${(i / 14) * 360})"`,
      shape(
        `M-42 ${-radius + 14}Q-30 ${-radius - 66} 0 ${-radius - 72}Q30 ${-radius - 66} 42 ${-radius + 14}Z`,
        '#ffa928',
        OUTLINE,
      ),
    ),
  ).join('')

const drawHeart = (x: number, y: number, size: number, fill: string, attributes = '') =>
  shape(
    `M0 30C-60 -8 -46 -50 -20 -50C-6 -50 0 -38 0 -32C0 -38 6 -50 20 -50C46 -50 60 -8 0 30Z`,
    fill,
    `transform="translate(${x} ${y}) scale(${size / 80})" ${attributes}`,
  )

/** Draws a paw in front of the pet. The picture of the pet is round, and the paws cover part of its lower edge. */
const drawFrontPaw = (x: number, y: number, degrees: number) =>
  group(
    `transform="translate(${x} ${y}) rotate(${degrees})"`,
    oval(0, 0, 42, 34, '#fff4e3', OUTLINE),
    stroke('M-12 12V26M12 12V26', INK, 6),
  )

const confetti = repeatRandomly(60, 9, (random, i) => {
  const [x, y, degrees] = [random() * SIDE, random() * 470, random() * 360]
  const color = ['#ff7d92', '#ffd24d', '#6ecb7a', '#6cb8f0', '#b58cf0'][i % 5]!
  return rect(-6, -12, 12, 24, color, 4, `transform="translate(${x} ${y}) rotate(${degrees})"`)
})

const stars = repeatRandomly(40, 21, (random) => disc(random() * SIDE, random() * 380, 2 + random() * 4, '#ffffffcc'))

const stickers: Sticker[] = [
  {
    title: '早安',
    text: '太阳都起床了，你怎么还没起？',
    pets: [{ x: 300, y: 250, size: 322 }],
    back: createStickerBackground('#ffe08a', drawRays(300, 250, 16, '#fff1bf'), drawSunflowerPetals(300, 250, 160)),
    front: createPicture(
      SIDE,
      SIDE,
      drawCloud(120, 452, 120, 1),
      drawCloud(500, 430, 130, 1),
      drawCaption('早安', '#b4510b'),
    ),
  },
  {
    title: '开饭啦',
    text: '闻到香味就跑来了，一秒都不能等。',
    pets: [{ x: 300, y: 222, size: 384 }],
    back: createStickerBackground(
      '#c9ecc0',
      repeatRandomly(26, 5, (random) => disc(random() * SIDE, random() * 420, 8 + random() * 12, '#ffffff88')),
    ),
    front: createPicture(
      SIDE,
      SIDE,
      rect(-10, 408, 620, 220, '#f5bd84', 0, OUTLINE),
      rect(0, 414, 600, 18, '#ffffff55'),
      drawEmoji('pot-of-food', 478, 376, 190),
      drawEmoji('fork-and-knife', 108, 372, 130, { degrees: -12 }),
      drawCaption('开饭啦', '#1f6b35'),
    ),
  },
  {
    title: '贴贴',
    text: '靠近一点，再靠近一点。',
    pets: [
      { x: 182, y: 270, size: 296, turn: 8 },
      { x: 418, y: 270, size: 296, turn: -8, flip: true },
    ],
    back: createStickerBackground(
      '#ffd3dc',
      ...[
        [80, 70, 70],
        [520, 60, 60],
        [60, 470, 60],
        [548, 480, 80],
        [300, 60, 50],
      ].map(([x, y, size]) => drawHeart(x!, y!, size!, '#ffffff99')),
    ),
    front: createPicture(SIDE, SIDE, drawHeart(300, 150, 130, '#ff5f7c', OUTLINE), drawCaption('贴贴', '#bd2350')),
  },
  {
    title: '晚安',
    text: '被子盖好了，梦里见。',
    pets: [{ x: 286, y: 222, size: 336, turn: -8 }],
    back: createStickerBackground(
      '#34447c',
      stars,
      drawEmoji('crescent-moon', 82, 96, 120, { flip: true }),
      rect(56, 190, 480, 260, '#fff6e6', 60, OUTLINE),
    ),
    front: createPicture(
      SIDE,
      SIDE,
      shape('M-10 386Q150 330 300 374T610 352V620H-10Z', '#7ea6ee', OUTLINE),
      shape('M-10 386Q150 330 300 374T610 352V392Q450 420 300 412T-10 428Z', '#d6e4ff', OUTLINE),
      repeatRandomly(16, 13, (random) => disc(random() * SIDE, 446 + random() * 140, 9 + random() * 8, '#a9c5f8')),
      ...[
        [456, 150, 72],
        [512, 104, 54],
        [556, 66, 40],
      ].map(
        ([x, y, size]) =>
          `<text x="${x}" y="${y}" font-family="ZCOOL KuaiLe" font-size="${size}" fill="#fff" stroke="${INK}" stroke-width="2">Z</text>`,
      ),
      drawCaption('晚安', '#2b3a72'),
    ),
  },
  {
    title: '收到',
    text: '保证完成任务，先吃个零食。',
    pets: [{ x: 300, y: 242, size: 372 }],
    back: createStickerBackground(
      '#bfe2fa',
      group(
        'transform="rotate(24 300 300)"',
        ...[-200, 0, 200, 400, 600].map((x) => rect(x, -200, 90, 1000, '#ffffff66')),
      ),
    ),
    front: createPicture(
      SIDE,
      SIDE,
      disc(468, 112, 72, '#2f8442', `stroke="#fff" stroke-width="14"`),
      stroke('M436 114L460 138L502 90', '#fff', 19),
      drawFrontPaw(150, 404, 14),
      drawFrontPaw(450, 404, -14),
      drawCaption('收到', '#1d5c94'),
    ),
  },
  {
    title: '冲鸭',
    text: '听见开罐头的声音，全速前进！',
    pets: [{ x: 322, y: 268, size: 250, turn: 6 }],
    back: createStickerBackground(
      '#ffc39a',
      ...[70, 150, 350, 430].map((y, i) => rect(-20 + i * 20, y, 190, 16, '#ffffffaa', 8)),
      group(
        'transform="rotate(38 322 268)"',
        shape('M240 420Q322 560 404 420Z', '#ff9d2e', OUTLINE),
        shape('M276 420Q322 500 368 420Z', '#ffe27a'),
        shape('M196 300Q120 350 130 440L232 410Z', '#e8503e', OUTLINE),
        shape('M448 300Q524 350 514 440L412 410Z', '#e8503e', OUTLINE),
        shape('M322 -26Q476 110 470 300Q466 380 426 428H218Q178 380 174 300Q168 110 322 -26Z', '#fffaf2', OUTLINE),
        shape('M322 -26Q404 44 440 126H204Q240 44 322 -26Z', '#e8503e', OUTLINE),
      ),
    ),
    front: createPicture(SIDE, SIDE, drawCaption('冲鸭', '#b03a12')),
  },
  {
    title: '生日快乐',
    text: '又长大一岁，依旧可爱。',
    pets: [{ x: 300, y: 282, size: 318 }],
    back: createStickerBackground('#fff0c9', confetti),
    front: createPicture(
      SIDE,
      SIDE,
      group(
        'transform="rotate(-10 300 130)"',
        shape('M300 14L372 160Q300 190 228 160Z', '#ff7d92', OUTLINE),
        stroke('M262 96L346 118M244 132L362 152', '#ffe27a', 12),
        disc(300, 18, 24, '#ffd24d', OUTLINE),
      ),
      drawEmoji('birthday-cake', 506, 396, 166),
      drawEmoji('balloon', 92, 330, 170, { degrees: -8 }),
      drawCaption('生日快乐', '#b3306b'),
    ),
  },
  {
    title: '笑翻了',
    text: '哈哈哈哈哈，停不下来。',
    pets: [{ x: 300, y: 246, size: 352, turn: 24 }],
    back: createStickerBackground('#ffe45c', drawRays(300, 246, 12, '#ffee99')),
    front: createPicture(
      SIDE,
      SIDE,
      ...[
        [92, 130, -24, 78],
        [66, 236, -12, 60],
        [508, 116, 20, 78],
        [540, 226, 12, 60],
      ].map(
        ([x, y, degrees, size]) =>
          `<text transform="translate(${x} ${y}) rotate(${degrees})" text-anchor="middle" font-family="ZCOOL KuaiLe" font-size="${size}" fill="#fff" stroke="${INK}" stroke-width="3">哈</text>`,
      ),
      drawEmoji('droplet', 118, 372, 84, { degrees: 40 }),
      drawEmoji('droplet', 486, 372, 84, { degrees: -40 }),
      drawCaption('笑翻了', '#8a5a00'),
    ),
  },
  {
    title: '谢谢',
    text: '小小心意，请你收下。',
    pets: [{ x: 284, y: 236, size: 372 }],
    back: createStickerBackground(
      '#d9f1df',
      ...[90, 210, 330, 450].flatMap((y, row) =>
        [60, 220, 380, 540].map((x) => drawHeart(x + (row % 2) * 80 - 40, y, 34, '#ffffffaa')),
      ),
    ),
    front: createPicture(
      SIDE,
      SIDE,
      drawEmoji('bouquet', 492, 340, 206, { degrees: 12 }),
      drawFrontPaw(462, 412, -24),
      drawFrontPaw(146, 396, 20),
      drawCaption('谢谢', '#24703a'),
    ),
  },
]

/** The background and foreground of each sticker, by file path. */
export const stickerLayers: Record<string, Picture> = Object.fromEntries(
  stickers.flatMap(({ back, front }, index) => [
    [`sample/sticker/${index}-back.png`, back],
    [`sample/sticker/${index}-front.png`, front],
  ]),
)

/** Returns the JSON file from which the backend learns the texts of the stickers and where to place the pets. */
export const formatStickersAsJson = () =>
  JSON.stringify(stickers.map(({ title, text, pets }) => ({ title, text, pets })))
