import { CATEGORY } from '../../../app/data/general/codes'
import { varietyOf } from '../../pets/categories'
import type { Pet } from '../../spaces/space-access'
import type { Lines } from './lines'
import { BIRD, FISH, GECKO, LIZARD, SHRIMP, SNAIL, TURTLE } from './texts/cool'
import { CAT, DOG, HAMSTER, RABBIT } from './texts/furry'
import { FLOWER, HERB, LEAF, LOTUS, SUCCULENT } from './texts/plants'

/** How an animal or plant talks. */
export const VOICES = {
  cat: CAT,
  dog: DOG,
  rabbit: RABBIT,
  hamster: HAMSTER,
  bird: BIRD,
  turtle: TURTLE,
  gecko: GECKO,
  lizard: LIZARD,
  fish: FISH,
  shrimp: SHRIMP,
  snail: SNAIL,
  leaf: LEAF,
  succulent: SUCCULENT,
  flower: FLOWER,
  herb: HERB,
  lotus: LOTUS,
} satisfies Record<string, Lines>

export type Kind = keyof typeof VOICES

/** By category. */
const KINDS: Record<number, Kind> = {
  [CATEGORY.FISH]: 'fish',
  [CATEGORY.SHRIMPS]: 'shrimp',
  [CATEGORY.TURTLES]: 'turtle',
  [CATEGORY.LIZARDS]: 'lizard',
  [CATEGORY.CATS]: 'cat',
  [CATEGORY.DOGS]: 'dog',
  [CATEGORY.RABBITS]: 'rabbit',
  [CATEGORY.HAMSTERS]: 'hamster',
  [CATEGORY.BIRDS]: 'bird',
  [CATEGORY.FOLIAGE]: 'leaf',
  [CATEGORY.SUCCULENTS]: 'succulent',
  [CATEGORY.FLOWERS]: 'flower',
  [CATEGORY.SHADE_PLANTS]: 'leaf',
  [CATEGORY.HERBS]: 'herb',
  [CATEGORY.WATER_PLANTS]: 'lotus',
}

const PLANTS: Kind[] = ['leaf', 'succulent', 'flower', 'herb', 'lotus']
export const isPlant = (kind: Kind) => PLANTS.includes(kind)

export function kindOf({ catatoryId, varietyId }: Pick<Pet, 'catatoryId' | 'varietyId'>): Kind {
  const kind = KINDS[catatoryId] ?? 'cat'
  const breed = varietyOf(varietyId)?.name ?? ''
  if (kind === 'lizard' && breed.includes('守宫')) return 'gecko'
  return kind === 'shrimp' && breed.includes('螺') ? 'snail' : kind
}

/** What people call them when they give no name. */
export const CALLED: Record<Kind, RegExp> = {
  cat: /(?<![龙熊])猫(?!头鹰)|咪/,
  dog: /狗|犬|汪/,
  rabbit: /兔/,
  hamster: /仓鼠|(?<![松袋灭毒捕])鼠(?![标药疫])/,
  bird: /鸟|鹦鹉/,
  turtle: /龟/,
  gecko: /守宫|壁虎|蜥蜴/,
  lizard: /蜥/,
  fish: /鱼(?!干)|缸|水温|水质/,
  shrimp: /虾/,
  snail: /螺/,
  leaf: /绿植|盆栽|叶子/,
  succulent: /多肉|仙人/,
  flower: /花(?!钱|了|时间)/,
  herb: /香草|薄荷/,
  lotus: /荷|莲/,
}

/** Whether it is an animal or plant that a message tells of: by name, which has become ＿, or as "it". */
export const isOfKind = (text: string, kinds: Kind[]) =>
  /[它＿]/.test(text) || kinds.some((kind) => CALLED[kind].test(text))

const ANOTHER =
  /(?:^|[我家里只条的，。 ])[小大老]?(猫|狗|兔|仓鼠|鸟|鹦鹉|乌龟|守宫|鱼|虾)(?!的?[粮砂窝笼盆片饼药头缸油刺钩罐毛])/
/** The kind of another animal that a message tells of. Who bites is not the one that needs help. */
export function anotherIn(text = '', kinds: Kind[]): Kind | undefined {
  const [, animal] = (!/[你＿咬抓挠扑追]/.test(text) && ANOTHER.exec(text)) || []
  if (!animal || kinds.some((kind) => CALLED[kind].test(animal))) return undefined
  return (Object.keys(CALLED) as Kind[]).find((kind) => CALLED[kind].test(animal))
}

const TANK = /鱼缸|水泵|气泵|过滤|滤[材棉]|加热棒|水草/
const PLANT = /花盆|盆[栽里]|绿[植萝]|多肉|芦荟|吊兰|叶子|的花/
/** Whether a message may be about the fish tank or a plant, and not about who has eaten of it or has fallen in. */
export function tendedIn(text: string): Kind | undefined {
  if (/[它＿吃喝啃咬嚼舔吞]|[掉跳]进/.test(text)) return undefined
  return TANK.test(text) ? 'fish' : PLANT.test(text) ? 'leaf' : undefined
}
