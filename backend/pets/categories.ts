import { CATEGORY, LIFE } from '../../app/data/general/codes'
import type { CategoryRecord, KnowledgeCategory, VarietyRecord } from '../../app/data/pets/pet'
import type { SpaceTemplate } from '../../app/data/spaces/new-space'
import { PET } from '../../app/services/endpoints/pets'
import { type RouteModule, ok, paginate, isSameId } from '../core/routes'
import { BREEDS, buildPortraitPath } from './breeds'
import { getPetForm } from './pet-forms'
import type { Id } from '../core/store'

interface CategoryTemplate extends SpaceTemplate {
  /** Cover of spaces that use this template. Without it they get the cover of the category. */
  cover?: string
}

interface Category extends CategoryRecord {
  /** Group in the knowledge base, a value of the dictionary `pet_catatory_outline`. */
  outline: number
  /** Cover of spaces for this category. */
  cover: string
  templates: CategoryTemplate[]
  /** Another category that can live in the same spaces. */
  livesWith?: number
}

const buildSampleUrl = (path: string) => `/static/sample/${path}`

const CATEGORIES: Category[] = [
  {
    id: CATEGORY.FISH,
    name: '观赏鱼',
    type: LIFE.ANIMAL,
    outline: 1,
    imgUrl: buildSampleUrl('pet/angelfish.png'),
    cover: buildSampleUrl('cover/tank.jpg'),
    templates: [
      { id: 11, name: '热带鱼缸模板' },
      { id: 12, name: '水草造景缸模板', cover: buildSampleUrl('cover/planted-tank.jpg') },
      { id: 13, name: '冷水鱼缸模板' },
    ],
    livesWith: CATEGORY.SHRIMPS,
  },
  {
    id: CATEGORY.SHRIMPS,
    name: '观赏虾螺',
    type: LIFE.ANIMAL,
    outline: 1,
    imgUrl: buildSampleUrl('pet/shrimp.png'),
    cover: buildSampleUrl('cover/planted-tank.jpg'),
    templates: [{ id: 21, name: '虾螺缸模板' }],
    livesWith: CATEGORY.FISH,
  },
  {
    id: CATEGORY.TURTLES,
    name: '龟',
    type: LIFE.ANIMAL,
    outline: 2,
    imgUrl: buildSampleUrl('pet/turtle.png'),
    cover: buildSampleUrl('cover/terrarium.jpg'),
    templates: [{ id: 31, name: '水陆缸模板' }],
  },
  {
    id: CATEGORY.LIZARDS,
    name: '蜥蜴守宫',
    type: LIFE.ANIMAL,
    outline: 2,
    imgUrl: buildSampleUrl('pet/lizard.png'),
    cover: buildSampleUrl('cover/terrarium.jpg'),
    templates: [{ id: 41, name: '雨林缸模板' }],
  },
  {
    id: CATEGORY.CATS,
    name: '猫',
    type: LIFE.ANIMAL,
    outline: 3,
    imgUrl: buildSampleUrl('pet/cat.png'),
    cover: buildSampleUrl('cover/cat-corner.jpg'),
    templates: [{ id: 51, name: '猫咪乐园模板' }],
  },
  {
    id: CATEGORY.DOGS,
    name: '狗',
    type: LIFE.ANIMAL,
    outline: 3,
    imgUrl: buildSampleUrl('pet/dog.png'),
    cover: buildSampleUrl('cover/living-room.jpg'),
    templates: [{ id: 61, name: '狗狗之家模板' }],
  },
  {
    id: CATEGORY.RABBITS,
    name: '兔子',
    type: LIFE.ANIMAL,
    outline: 3,
    imgUrl: buildSampleUrl('pet/rabbit.png'),
    cover: buildSampleUrl('cover/cage.jpg'),
    templates: [{ id: 71, name: '兔子笼舍模板' }],
  },
  {
    id: CATEGORY.HAMSTERS,
    name: '仓鼠',
    type: LIFE.ANIMAL,
    outline: 3,
    imgUrl: buildSampleUrl('pet/hamster.png'),
    cover: buildSampleUrl('cover/cage.jpg'),
    templates: [{ id: 81, name: '仓鼠笼模板' }],
  },
  {
    id: CATEGORY.BIRDS,
    name: '鸟',
    type: LIFE.ANIMAL,
    outline: 4,
    imgUrl: buildSampleUrl('pet/parrot.png'),
    cover: buildSampleUrl('cover/bird-cage.jpg'),
    templates: [{ id: 91, name: '鸟笼模板' }],
  },
  {
    id: CATEGORY.FOLIAGE,
    name: '观叶植物',
    type: LIFE.PLANT,
    outline: 5,
    imgUrl: buildSampleUrl('plant/money-tree.png'),
    cover: buildSampleUrl('cover/balcony.jpg'),
    templates: [{ id: 101, name: '阳台花园模板' }],
  },
  {
    id: CATEGORY.SUCCULENTS,
    name: '多肉植物',
    type: LIFE.PLANT,
    outline: 5,
    imgUrl: buildSampleUrl('plant/cactus.png'),
    cover: buildSampleUrl('cover/balcony.jpg'),
    templates: [{ id: 111, name: '多肉花架模板' }],
  },
  {
    id: CATEGORY.FLOWERS,
    name: '观花植物',
    type: LIFE.PLANT,
    outline: 5,
    imgUrl: buildSampleUrl('plant/rose.png'),
    cover: buildSampleUrl('cover/garden.jpg'),
    templates: [
      { id: 121, name: '庭院花圃模板' },
      { id: 122, name: '窗台花箱模板', cover: buildSampleUrl('cover/balcony.jpg') },
      { id: 123, name: '水培花瓶模板', cover: buildSampleUrl('cover/living-room.jpg') },
    ],
  },
  {
    id: CATEGORY.SHADE_PLANTS,
    name: '耐阴植物',
    type: LIFE.PLANT,
    outline: 5,
    imgUrl: buildSampleUrl('plant/clover.png'),
    cover: buildSampleUrl('cover/living-room.jpg'),
    templates: [{ id: 131, name: '室内绿植角模板' }],
  },
  {
    id: CATEGORY.HERBS,
    name: '驱蚊植物',
    type: LIFE.PLANT,
    outline: 5,
    imgUrl: buildSampleUrl('plant/herb.png'),
    cover: buildSampleUrl('cover/balcony.jpg'),
    templates: [{ id: 141, name: '香草窗台模板' }],
  },
  {
    id: CATEGORY.WATER_PLANTS,
    name: '水生植物',
    type: LIFE.PLANT,
    outline: 5,
    imgUrl: buildSampleUrl('plant/lotus.png'),
    cover: buildSampleUrl('cover/garden.jpg'),
    templates: [{ id: 151, name: '小水池模板' }],
  },
]

const BREED_RECORDS: VarietyRecord[] = BREEDS.map(({ category, ...breed }) => ({
  ...breed,
  py: breed.pinyin.replace(/(\w)\w* ?/g, '$1'),
  catatoryId: category,
  catatoryName: CATEGORIES.find(({ id }) => id === category)!.name,
  imgUrl: `/static/${buildPortraitPath(breed.enName)}`,
}))
const TEMPLATES = CATEGORIES.flatMap((category) => category.templates.map((template) => ({ ...template, category })))

type OptionalId = Id | null | undefined
export const findPetCategory = (id: OptionalId) => CATEGORIES.find((category) => isSameId(category.id, id))
export const findBreed = (id: OptionalId) => BREED_RECORDS.find((breed) => isSameId(breed.id, id))
export const getBreedsOfCategory = (categoryId: Id) =>
  BREED_RECORDS.filter((breed) => isSameId(breed.catatoryId, categoryId))
/**
 * Finds breeds with the text in one of their names or its pinyin, and all breeds of a category whose name begins with
 * the text.
 */
export function searchBreeds(searchText: string) {
  const normalizeText = (text = '') => text.toLowerCase().replaceAll(' ', '')
  return BREED_RECORDS.filter(
    ({ name, alias, enName, pinyin, py, catatoryName }) =>
      normalizeText(catatoryName).startsWith(normalizeText(searchText)) ||
      [name, alias, enName, pinyin, py].some((text) => normalizeText(text).includes(normalizeText(searchText))),
  )
}
/**
 * Returns the portrait of a breed, or the picture of a category if there is no breed. It is shown for pets and plants
 * without a photo.
 */
export const getPortraitUrl = ({ varietyId, catatoryId }: { varietyId?: Id; catatoryId: Id }): string =>
  findBreed(varietyId)?.imgUrl ?? findPetCategory(catatoryId)!.imgUrl
/** If several categories have a breed with this name, returns the first one. */
export const findBreedByName = (name: string) => BREED_RECORDS.find((breed) => breed.name === name)
/** Returns a template together with its category. */
export const findSpaceTemplate = (id: OptionalId) => TEMPLATES.find((template) => isSameId(template.id, id))

export const getSpaceTemplates = (categoryIds: Id[]): SpaceTemplate[] =>
  TEMPLATES.filter(({ category }) => categoryIds.some((id) => isSameId(id, category.id))).map(({ id, name }) => ({
    id,
    name,
  }))

/** Whether a pet can live in a space that was made for another category. Without a pet category it returns true. */
export function isSpaceSuitable(spaceCategory: Id, petCategory: Id) {
  return (
    !petCategory || [petCategory, findPetCategory(petCategory)?.livesWith].some((id) => isSameId(id, spaceCategory))
  )
}

/** Returns the name of the knowledge base that describes a category. */
const getKnowledgeType = ({ type }: Category) => (type === LIFE.ANIMAL ? 'animal_knowledge' : 'plant_knowledge')

const toCategoryRecord = ({ id, name, type, imgUrl }: Category): CategoryRecord => ({ id, name, type, imgUrl })

/** Routes for the categories of animals and plants, and for the templates of their spaces. */
export const categories: RouteModule = ({ api }) => {
  api.get(PET.CATEGORY_PAGE, ({ input }) => {
    const templateId = input.text('spaceTemplateId')
    const spaceCategory = findSpaceTemplate(templateId)?.category
    const found = CATEGORIES.filter(
      (category) =>
        input.matchesFilter('type', category.type) &&
        (!templateId || (spaceCategory && isSpaceSuitable(spaceCategory.id, category.id))),
    )
    return ok(paginate(found.map(toCategoryRecord), input))
  })

  api.get(PET.CATEGORY_SPACE_TEMPLATES, ({ input }) => ok(getSpaceTemplates([input.text('petCategoryId')])))

  api.get(PET.CATEGORY_WITH_KNOWLEDGE, () => {
    const groups: Record<number, KnowledgeCategory[]> = {}
    for (const category of CATEGORIES)
      (groups[category.outline] ??= []).push({ ...toCategoryRecord(category), knowledge: getKnowledgeType(category) })
    return ok(groups)
  })

  api.get(PET.FORM_FIELD, ({ input }) => ok(getPetForm(String(input.number('catatoryId')))))
}
