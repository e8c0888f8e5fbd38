import { cloud, disc, figure, group, oval, picture, rect, scatter, shape, stroke, type Picture } from './draw'

/** Where a round cartoon of the pet goes: its middle, its width and how far it leans. */
interface Place {
  x: number
  y: number
  size: number
  turn?: number
  /** Looks the other way. */
  flip?: boolean
}

/** The local backend lays the pet between the two pictures. */
interface Sticker {
  title: string
  /** What goes with it where there is room for a line. */
  text: string
  pets: Place[]
  back: Picture
  front: Picture
}

const SIDE = 600
const INK = '#4a2c1e'
const outline = `stroke="${INK}" stroke-width="7" stroke-linejoin="round" stroke-linecap="round"`

const back = (ground: string, ...layers: string[]) => picture(SIDE, SIDE, rect(0, 0, SIDE, SIDE, ground), ...layers)

/** Round letters with a thick white edge, one after the other on a soft arc. */
function caption(text: string, colour: string, y = 552) {
  const letters = [...text]
  const size = letters.length > 3 ? 100 : 118
  const write = (more: string) =>
    letters
      .map((letter, place) => {
        const off = place - (letters.length - 1) / 2
        const at = `translate(${300 + off * size * 1.02} ${y + off * off * 5}) rotate(${off * 4})`
        return `<text transform="${at}" text-anchor="middle" font-family="ZCOOL KuaiLe" font-size="${size}" ${more}>${letter}</text>`
      })
      .join('')
  return (
    write('fill="#fff" stroke="#fff" stroke-width="30" stroke-linejoin="round"') +
    write(`fill="${colour}" stroke="${colour}" stroke-width="3"`)
  )
}

/** Light in stripes from one point. */
const rays = (x: number, y: number, count: number, colour: string) =>
  Array.from({ length: count }, (_, i) => {
    const [from, to] = [i, i + 0.5].map((part) => (part / count) * 2 * Math.PI)
    const at = (angle: number) => `${x + Math.cos(angle) * 900} ${y + Math.sin(angle) * 900}`
    return shape(`M${x} ${y}L${at(from!)}L${at(to!)}Z`, colour)
  }).join('')

const petals = (x: number, y: number, radius: number) =>
  Array.from({ length: 14 }, (_, i) =>
    group(
      `transform="translate(${x} ${y}) rotate(${(i / 14) * 360})"`,
      shape(
        `M-42 ${-radius + 14}Q-30 ${-radius - 66} 0 ${-radius - 72}Q30 ${-radius - 66} 42 ${-radius + 14}Z`,
        '#ffa928',
        outline,
      ),
    ),
  ).join('')

const heart = (x: number, y: number, size: number, fill: string, more = '') =>
  shape(
    `M0 30C-60 -8 -46 -50 -20 -50C-6 -50 0 -38 0 -32C0 -38 6 -50 20 -50C46 -50 60 -8 0 30Z`,
    fill,
    `transform="translate(${x} ${y}) scale(${size / 80})" ${more}`,
  )

/** A paw that holds on to something from behind it. */
const paw = (x: number, y: number, turn: number) =>
  group(
    `transform="translate(${x} ${y}) rotate(${turn})"`,
    oval(0, 0, 42, 34, '#fff4e3', outline),
    stroke('M-12 12V26M12 12V26', INK, 6),
  )

const confetti = scatter(60, 9, (random, i) => {
  const [x, y, turn] = [random() * SIDE, random() * 470, random() * 360]
  const colour = ['#ff7d92', '#ffd24d', '#6ecb7a', '#6cb8f0', '#b58cf0'][i % 5]!
  return rect(-6, -12, 12, 24, colour, 4, `transform="translate(${x} ${y}) rotate(${turn})"`)
})

const stars = scatter(40, 21, (random) => disc(random() * SIDE, random() * 380, 2 + random() * 4, '#ffffffcc'))

const stickers: Sticker[] = [
  {
    title: '早安',
    text: '太阳都起床了，你怎么还没起？',
    pets: [{ x: 300, y: 250, size: 322 }],
    back: back('#ffe08a', rays(300, 250, 16, '#fff1bf'), petals(300, 250, 160)),
    front: picture(SIDE, SIDE, cloud(120, 452, 120, 1), cloud(500, 430, 130, 1), caption('早安', '#b4510b')),
  },
  {
    title: '开饭啦',
    text: '闻到香味就跑来了，一秒都不能等。',
    pets: [{ x: 300, y: 222, size: 384 }],
    back: back(
      '#c9ecc0',
      scatter(26, 5, (random) => disc(random() * SIDE, random() * 420, 8 + random() * 12, '#ffffff88')),
    ),
    front: picture(
      SIDE,
      SIDE,
      rect(-10, 408, 620, 220, '#f5bd84', 0, outline),
      rect(0, 414, 600, 18, '#ffffff55'),
      figure('pot-of-food', 478, 376, 190),
      figure('fork-and-knife', 108, 372, 130, { turn: -12 }),
      caption('开饭啦', '#1f6b35'),
    ),
  },
  {
    title: '贴贴',
    text: '靠近一点，再靠近一点。',
    pets: [
      { x: 182, y: 270, size: 296, turn: 8 },
      { x: 418, y: 270, size: 296, turn: -8, flip: true },
    ],
    back: back(
      '#ffd3dc',
      ...[
        [80, 70, 70],
        [520, 60, 60],
        [60, 470, 60],
        [548, 480, 80],
        [300, 60, 50],
      ].map(([x, y, size]) => heart(x!, y!, size!, '#ffffff99')),
    ),
    front: picture(SIDE, SIDE, heart(300, 150, 130, '#ff5f7c', outline), caption('贴贴', '#bd2350')),
  },
  {
    title: '晚安',
    text: '被子盖好了，梦里见。',
    pets: [{ x: 286, y: 222, size: 336, turn: -8 }],
    back: back(
      '#34447c',
      stars,
      figure('crescent-moon', 82, 96, 120, { flip: true }),
      rect(56, 190, 480, 260, '#fff6e6', 60, outline),
    ),
    front: picture(
      SIDE,
      SIDE,
      shape('M-10 386Q150 330 300 374T610 352V620H-10Z', '#7ea6ee', outline),
      shape('M-10 386Q150 330 300 374T610 352V392Q450 420 300 412T-10 428Z', '#d6e4ff', outline),
      scatter(16, 13, (random) => disc(random() * SIDE, 446 + random() * 140, 9 + random() * 8, '#a9c5f8')),
      ...[
        [456, 150, 72],
        [512, 104, 54],
        [556, 66, 40],
      ].map(
        ([x, y, size]) =>
          `<text x="${x}" y="${y}" font-family="ZCOOL KuaiLe" font-size="${size}" fill="#fff" stroke="${INK}" stroke-width="2">Z</text>`,
      ),
      caption('晚安', '#2b3a72'),
    ),
  },
  {
    title: '收到',
    text: '保证完成任务，先吃个零食。',
    pets: [{ x: 300, y: 242, size: 372 }],
    back: back(
      '#bfe2fa',
      group(
        'transform="rotate(24 300 300)"',
        ...[-200, 0, 200, 400, 600].map((x) => rect(x, -200, 90, 1000, '#ffffff66')),
      ),
    ),
    front: picture(
      SIDE,
      SIDE,
      disc(468, 112, 72, '#2f8442', `stroke="#fff" stroke-width="14"`),
      stroke('M436 114L460 138L502 90', '#fff', 19),
      paw(150, 404, 14),
      paw(450, 404, -14),
      caption('收到', '#1d5c94'),
    ),
  },
  {
    title: '冲鸭',
    text: '听见开罐头的声音，全速前进！',
    pets: [{ x: 322, y: 268, size: 250, turn: 6 }],
    back: back(
      '#ffc39a',
      ...[70, 150, 350, 430].map((y, i) => rect(-20 + i * 20, y, 190, 16, '#ffffffaa', 8)),
      group(
        'transform="rotate(38 322 268)"',
        shape('M240 420Q322 560 404 420Z', '#ff9d2e', outline),
        shape('M276 420Q322 500 368 420Z', '#ffe27a'),
        shape('M196 300Q120 350 130 440L232 410Z', '#e8503e', outline),
        shape('M448 300Q524 350 514 440L412 410Z', '#e8503e', outline),
        shape('M322 -26Q476 110 470 300Q466 380 426 428H218Q178 380 174 300Q168 110 322 -26Z', '#fffaf2', outline),
        shape('M322 -26Q404 44 440 126H204Q240 44 322 -26Z', '#e8503e', outline),
      ),
    ),
    front: picture(SIDE, SIDE, caption('冲鸭', '#b03a12')),
  },
  {
    title: '生日快乐',
    text: '又长大一岁，依旧可爱。',
    pets: [{ x: 300, y: 282, size: 318 }],
    back: back('#fff0c9', confetti),
    front: picture(
      SIDE,
      SIDE,
      group(
        'transform="rotate(-10 300 130)"',
        shape('M300 14L372 160Q300 190 228 160Z', '#ff7d92', outline),
        stroke('M262 96L346 118M244 132L362 152', '#ffe27a', 12),
        disc(300, 18, 24, '#ffd24d', outline),
      ),
      figure('birthday-cake', 506, 396, 166),
      figure('balloon', 92, 330, 170, { turn: -8 }),
      caption('生日快乐', '#b3306b'),
    ),
  },
  {
    title: '笑翻了',
    text: '哈哈哈哈哈，停不下来。',
    pets: [{ x: 300, y: 246, size: 352, turn: 24 }],
    back: back('#ffe45c', rays(300, 246, 12, '#ffee99')),
    front: picture(
      SIDE,
      SIDE,
      ...[
        [92, 130, -24, 78],
        [66, 236, -12, 60],
        [508, 116, 20, 78],
        [540, 226, 12, 60],
      ].map(
        ([x, y, turn, size]) =>
          `<text transform="translate(${x} ${y}) rotate(${turn})" text-anchor="middle" font-family="ZCOOL KuaiLe" font-size="${size}" fill="#fff" stroke="${INK}" stroke-width="3">哈</text>`,
      ),
      figure('droplet', 118, 372, 84, { turn: 40 }),
      figure('droplet', 486, 372, 84, { turn: -40 }),
      caption('笑翻了', '#8a5a00'),
    ),
  },
  {
    title: '谢谢',
    text: '小小心意，请你收下。',
    pets: [{ x: 284, y: 236, size: 372 }],
    back: back(
      '#d9f1df',
      ...[90, 210, 330, 450].flatMap((y, row) =>
        [60, 220, 380, 540].map((x) => heart(x + (row % 2) * 80 - 40, y, 34, '#ffffffaa')),
      ),
    ),
    front: picture(
      SIDE,
      SIDE,
      figure('bouquet', 492, 340, 206, { turn: 12 }),
      paw(462, 412, -24),
      paw(146, 396, 20),
      caption('谢谢', '#24703a'),
    ),
  },
]

/** Their layers, by file. */
export const stickerLayers: Record<string, Picture> = Object.fromEntries(
  stickers.flatMap(({ back, front }, place) => [
    [`sample/sticker/${place}-back.png`, back],
    [`sample/sticker/${place}-front.png`, front],
  ]),
)

/** What the backend has to know to put them together. */
export const stickerPlan = () => JSON.stringify(stickers.map(({ title, text, pets }) => ({ title, text, pets })))
