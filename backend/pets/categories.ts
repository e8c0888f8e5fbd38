import { CATEGORY, LIFE } from '../../app/data/general/codes'
import type { CategoryRecord, KnowledgeCategory, VarietyRecord } from '../../app/data/pets/pet'
import type { SpaceTemplate } from '../../app/data/spaces/new-space'
import { PET } from '../../app/services/endpoints/pets'
import { type Area, ok, pageOf, sameId } from '../core/area'
import { BREEDS, portraitOf } from './breeds'
import { formOf } from './pet-forms'
import type { Id } from '../core/store'

interface Template extends SpaceTemplate {
  /** Cover of the spaces made from it, when it differs from the category's. */
  cover?: string
}

interface Category extends CategoryRecord {
  /** Group in the knowledge base, a value of the dictionary `pet_catatory_outline`. */
  outline: number
  /** Cover of the spaces made for it. */
  cover: string
  templates: Template[]
  /** Another category in whose spaces they can live as well. */
  livesWith?: number
}

const sample = (path: string) => `/static/sample/${path}`

const CATEGORIES: Category[] = [
  {
    id: CATEGORY.FISH,
    name: '观赏鱼',
    type: LIFE.ANIMAL,
    outline: 1,
    imgUrl: sample('pet/angelfish.png'),
    cover: sample('cover/tank.jpg'),
    templates: [
      { id: 11, name: '热带鱼缸模板' },
      { id: 12, name: '水草造景缸模板', cover: sample('cover/planted-tank.jpg') },
      { id: 13, name: '冷水鱼缸模板' },
    ],
    livesWith: CATEGORY.SHRIMPS,
  },
  {
    id: CATEGORY.SHRIMPS,
    name: '观赏虾螺',
    type: LIFE.ANIMAL,
    outline: 1,
    imgUrl: sample('pet/shrimp.png'),
    cover: sample('cover/planted-tank.jpg'),
    templates: [{ id: 21, name: '虾螺缸模板' }],
    livesWith: CATEGORY.FISH,
  },
  {
    id: CATEGORY.TURTLES,
    name: '龟',
    type: LIFE.ANIMAL,
    outline: 2,
    imgUrl: sample('pet/turtle.png'),
    cover: sample('cover/terrarium.jpg'),
    templates: [{ id: 31, name: '水陆缸模板' }],
  },
  {
    id: CATEGORY.LIZARDS,
    name: '蜥蜴守宫',
    type: LIFE.ANIMAL,
    outline: 2,
    imgUrl: sample('pet/lizard.png'),
    cover: sample('cover/terrarium.jpg'),
    templates: [{ id: 41, name: '雨林缸模板' }],
  },
  {
    id: CATEGORY.CATS,
    name: '猫',
    type: LIFE.ANIMAL,
    outline: 3,
    imgUrl: sample('pet/cat.png'),
    cover: sample('cover/cat-corner.jpg'),
    templates: [{ id: 51, name: '猫咪乐园模板' }],
  },
  {
    id: CATEGORY.DOGS,
    name: '狗',
    type: LIFE.ANIMAL,
    outline: 3,
    imgUrl: sample('pet/dog.png'),
    cover: sample('cover/living-room.jpg'),
    templates: [{ id: 61, name: '狗狗之家模板' }],
  },
  {
    id: CATEGORY.RABBITS,
    name: '兔子',
    type: LIFE.ANIMAL,
    outline: 3,
    imgUrl: sample('pet/rabbit.png'),
    cover: sample('cover/cage.jpg'),
    templates: [{ id: 71, name: '兔子笼舍模板' }],
  },
  {
    id: CATEGORY.HAMSTERS,
    name: '仓鼠',
    type: LIFE.ANIMAL,
    outline: 3,
    imgUrl: sample('pet/hamster.png'),
    cover: sample('cover/cage.jpg'),
    templates: [{ id: 81, name: '仓鼠笼模板' }],
  },
  {
    id: CATEGORY.BIRDS,
    name: '鸟',
    type: LIFE.ANIMAL,
    outline: 4,
    imgUrl: sample('pet/parrot.png'),
    cover: sample('cover/bird-cage.jpg'),
    templates: [{ id: 91, name: '鸟笼模板' }],
  },
  {
    id: CATEGORY.FOLIAGE,
    name: '观叶植物',
    type: LIFE.PLANT,
    outline: 5,
    imgUrl: sample('plant/money-tree.png'),
    cover: sample('cover/balcony.jpg'),
    templates: [{ id: 101, name: '阳台花园模板' }],
  },
  {
    id: CATEGORY.SUCCULENTS,
    name: '多肉植物',
    type: LIFE.PLANT,
    outline: 5,
    imgUrl: sample('plant/cactus.png'),
    cover: sample('cover/balcony.jpg'),
    templates: [{ id: 111, name: '多肉花架模板' }],
  },
  {
    id: CATEGORY.FLOWERS,
    name: '观花植物',
    type: LIFE.PLANT,
    outline: 5,
    imgUrl: sample('plant/rose.png'),
    cover: sample('cover/garden.jpg'),
    templates: [
      { id: 121, name: '庭院花圃模板' },
      { id: 122, name: '窗台花箱模板', cover: sample('cover/balcony.jpg') },
      { id: 123, name: '水培花瓶模板', cover: sample('cover/living-room.jpg') },
    ],
  },
  {
    id: CATEGORY.SHADE_PLANTS,
    name: '耐阴植物',
    type: LIFE.PLANT,
    outline: 5,
    imgUrl: sample('plant/clover.png'),
    cover: sample('cover/living-room.jpg'),
    templates: [{ id: 131, name: '室内绿植角模板' }],
  },
  {
    id: CATEGORY.HERBS,
    name: '驱蚊植物',
    type: LIFE.PLANT,
    outline: 5,
    imgUrl: sample('plant/herb.png'),
    cover: sample('cover/balcony.jpg'),
    templates: [{ id: 141, name: '香草窗台模板' }],
  },
  {
    id: CATEGORY.WATER_PLANTS,
    name: '水生植物',
    type: LIFE.PLANT,
    outline: 5,
    imgUrl: sample('plant/lotus.png'),
    cover: sample('cover/garden.jpg'),
    templates: [{ id: 151, name: '小水池模板' }],
  },
]

const VARIETIES: VarietyRecord[] = BREEDS.map(({ category, ...breed }) => ({
  ...breed,
  py: breed.pinyin.replace(/(\w)\w* ?/g, '$1'),
  catatoryId: category,
  catatoryName: CATEGORIES.find(({ id }) => id === category)!.name,
  imgUrl: `/static/${portraitOf(breed.enName)}`,
}))
const TEMPLATES = CATEGORIES.flatMap((category) => category.templates.map((template) => ({ ...template, category })))

type Maybe = Id | null | undefined
export const categoryOf = (id: Maybe) => CATEGORIES.find((one) => sameId(one.id, id))
export const varietyOf = (id: Maybe) => VARIETIES.find((one) => sameId(one.id, id))
export const varietiesOf = (category: Id) => VARIETIES.filter((one) => sameId(one.catatoryId, category))
/** Those with a word in one of their names, also in pinyin; and all of a category whose name begins with it. */
export function varietiesWith(word: string) {
  const plain = (text = '') => text.toLowerCase().replaceAll(' ', '')
  return VARIETIES.filter(
    ({ name, alias, enName, pinyin, py, catatoryName }) =>
      plain(catatoryName).startsWith(plain(word)) ||
      [name, alias, enName, pinyin, py].some((text) => plain(text).includes(plain(word))),
  )
}
/** The portrait of its breed: it stands for an animal or plant without a photo. */
export const likenessOf = ({ varietyId, catatoryId }: { varietyId?: Id; catatoryId: Id }): string =>
  varietyOf(varietyId)?.imgUrl ?? categoryOf(catatoryId)!.imgUrl
/** A name may stand in several categories; the first one counts. */
export const varietyCalled = (name: string) => VARIETIES.find((one) => one.name === name)
/** With the category whose spaces are made from it. */
export const templateOf = (id: Maybe) => TEMPLATES.find((one) => sameId(one.id, id))

export const templatesFor = (categoryIds: Id[]): SpaceTemplate[] =>
  TEMPLATES.filter(({ category }) => categoryIds.some((id) => sameId(id, category.id))).map(({ id, name }) => ({
    id,
    name,
  }))

/** Whether a space made for one category has room for another; no category means any. */
export function suits(spaceCategory: Id, wanted: Id) {
  return !wanted || [wanted, categoryOf(wanted)?.livesWith].some((id) => sameId(id, spaceCategory))
}

/** Where the breeds of an animal or plant are described. */
const knowledgeOf = ({ type }: Category) => (type === LIFE.ANIMAL ? 'animal_knowledge' : 'plant_knowledge')

const listed = ({ id, name, type, imgUrl }: Category): CategoryRecord => ({ id, name, type, imgUrl })

/** Kinds of animals and plants, and what spaces can be made for them: the same for everybody. */
export const categories: Area = ({ api }) => {
  api.get(PET.CATEGORY_PAGE, ({ input }) => {
    const template = input.text('spaceTemplateId')
    const home = templateOf(template)?.category
    const found = CATEGORIES.filter(
      (one) => input.takes('type', one.type) && (!template || (home && suits(home.id, one.id))),
    )
    return ok(pageOf(found.map(listed), input))
  })

  api.get(PET.CATEGORY_SPACE_TEMPLATES, ({ input }) => ok(templatesFor([input.text('petCategoryId')])))

  api.get(PET.CATEGORY_WITH_KNOWLEDGE, () => {
    const groups: Record<number, KnowledgeCategory[]> = {}
    for (const category of CATEGORIES)
      (groups[category.outline] ??= []).push({ ...listed(category), knowledge: knowledgeOf(category) })
    return ok(groups)
  })

  api.get(PET.FORM_FIELD, ({ input }) => ok(formOf(String(input.number('catatoryId')))))
}
