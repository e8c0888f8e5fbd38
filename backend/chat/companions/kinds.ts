import { CATEGORY } from '../../../app/data/general/codes'
import { findBreed } from '../../pets/categories'
import type { Pet } from '../../spaces/space-access'
import type { LinesByTopic } from './line-picker'
import {
  BIRD_LINES,
  FISH_LINES,
  GECKO_LINES,
  LIZARD_LINES,
  SHRIMP_LINES,
  SNAIL_LINES,
  TURTLE_LINES,
} from './texts/other-animals'
import { CAT_LINES, DOG_LINES, HAMSTER_LINES, RABBIT_LINES } from './texts/furry'
import { FLOWER_LINES, HERB_LINES, LEAF_LINES, LOTUS_LINES, SUCCULENT_LINES } from './texts/plants'

/** What each kind of companion says, by topic. */
export const LINES_BY_KIND = {
  cat: CAT_LINES,
  dog: DOG_LINES,
  rabbit: RABBIT_LINES,
  hamster: HAMSTER_LINES,
  bird: BIRD_LINES,
  turtle: TURTLE_LINES,
  gecko: GECKO_LINES,
  lizard: LIZARD_LINES,
  fish: FISH_LINES,
  shrimp: SHRIMP_LINES,
  snail: SNAIL_LINES,
  leaf: LEAF_LINES,
  succulent: SUCCULENT_LINES,
  flower: FLOWER_LINES,
  herb: HERB_LINES,
  lotus: LOTUS_LINES,
} satisfies Record<string, LinesByTopic>

/**
 * Companions of one kind speak in the same way and get the same advice. Most kinds are one category of pets or plants,
 * such as cats. Geckos and snails are kinds of their own within a category.
 */
export type CompanionKind = keyof typeof LINES_BY_KIND

/** The kind of companion for each category of pets and plants. */
const KIND_BY_CATEGORY: Record<number, CompanionKind> = {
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

const PLANT_KINDS: CompanionKind[] = ['leaf', 'succulent', 'flower', 'herb', 'lotus']
export const isPlant = (kind: CompanionKind) => PLANT_KINDS.includes(kind)

export function getCompanionKind({ catatoryId, varietyId }: Pick<Pet, 'catatoryId' | 'varietyId'>): CompanionKind {
  const kind = KIND_BY_CATEGORY[catatoryId] ?? 'cat'
  const breed = findBreed(varietyId)?.name ?? ''
  if (kind === 'lizard' && breed.includes('守宫')) return 'gecko'
  return kind === 'shrimp' && breed.includes('螺') ? 'snail' : kind
}

/** Words with which users mention a companion without its name, by kind. */
export const KIND_PATTERNS: Record<CompanionKind, RegExp> = {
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

/**
 * Whether a message mentions a companion of these kinds: by its name (which was replaced by ＿), by its kind or as
 * "it".
 */
export const mentionsCompanion = (text: string, kinds: CompanionKind[]) =>
  /[它＿]/.test(text) || kinds.some((kind) => KIND_PATTERNS[kind].test(text))

const OTHER_ANIMAL_PATTERN =
  /(?:^|[我家里只条的，。 ])[小大老]?(猫|狗|兔|仓鼠|鸟|鹦鹉|乌龟|守宫|鱼|虾)(?!的?[粮砂窝笼盆片饼药头缸油刺钩罐毛])/
/**
 * Finds another kind of animal that a message is about. Ignores messages such as "the dog bit it", because there the
 * companion needs help and not the other animal.
 */
export function findOtherAnimal(text = '', kinds: CompanionKind[]): CompanionKind | undefined {
  const [, animal] = (!/[你＿咬抓挠扑追]/.test(text) && OTHER_ANIMAL_PATTERN.exec(text)) || []
  if (!animal || kinds.some((kind) => KIND_PATTERNS[kind].test(animal))) return undefined
  return (Object.keys(KIND_PATTERNS) as CompanionKind[]).find((kind) => KIND_PATTERNS[kind].test(animal))
}

const TANK_PATTERN = /鱼缸|水泵|气泵|过滤|滤[材棉]|加热棒|水草/
const PLANT_PATTERN = /花盆|盆[栽里]|绿[植萝]|多肉|芦荟|吊兰|叶子|的花/
/**
 * Returns `fish` for a message about a fish tank and `leaf` for one about a plant. Returns undefined if somebody has
 * eaten of it or fallen into it, because then the message is about them.
 */
export function findTankOrPlant(text: string): CompanionKind | undefined {
  if (/[它＿吃喝啃咬嚼舔吞]|[掉跳]进/.test(text)) return undefined
  return TANK_PATTERN.test(text) ? 'fish' : PLANT_PATTERN.test(text) ? 'leaf' : undefined
}
