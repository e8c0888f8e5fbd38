import type { CategoryRecord, VarietyRecord } from '../app/data/pet'
import type { SpaceTemplate } from '../app/data/space'
import { API_ENDPOINTS } from '../app/services/endpoints'
import { type Area, ok, pageOf, sameId } from './area'
import type { Id } from './store'

const { PET } = API_ENDPOINTS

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
  varieties: string[]
}

const sample = (path: string) => `/static/sample/${path}`

const CATEGORIES: Category[] = [
  {
    id: 1,
    name: '观赏鱼',
    type: 1,
    outline: 1,
    imgUrl: sample('pet/angelfish.png'),
    cover: sample('cover/tank.jpg'),
    templates: [
      { id: 11, name: '热带鱼缸模板' },
      { id: 12, name: '水草造景缸模板', cover: sample('cover/planted-tank.jpg') },
      { id: 13, name: '冷水鱼缸模板' },
    ],
    varieties: [
      '神仙鱼',
      '孔雀鱼',
      '红绿灯鱼',
      '斗鱼',
      '蓝曼龙',
      '小丑鱼',
      '鹦鹉鱼',
      '七彩神仙',
      '宝莲灯',
      '米老鼠鱼',
      '金鱼',
      '锦鲤',
      '鼠鱼',
    ],
  },
  {
    id: 2,
    name: '观赏虾螺',
    type: 1,
    outline: 1,
    imgUrl: sample('pet/shrimp.png'),
    cover: sample('cover/planted-tank.jpg'),
    // They live with the fish.
    templates: [],
    varieties: ['樱花虾', '水晶虾', '黑壳虾', '大和藻虾', '斑马螺'],
  },
  {
    id: 3,
    name: '龟',
    type: 1,
    outline: 2,
    imgUrl: sample('pet/turtle.png'),
    cover: sample('cover/terrarium.jpg'),
    templates: [{ id: 31, name: '水陆缸模板' }],
    varieties: ['中华草龟', '黄缘闭壳龟', '麝香龟', '地图龟', '赫曼陆龟'],
  },
  {
    id: 4,
    name: '蜥蜴守宫',
    type: 1,
    outline: 2,
    imgUrl: sample('pet/lizard.png'),
    cover: sample('cover/terrarium.jpg'),
    templates: [{ id: 41, name: '雨林缸模板' }],
    varieties: ['豹纹守宫', '睫角守宫', '鬃狮蜥', '绿鬣蜥', '蓝舌石龙子'],
  },
  {
    id: 5,
    name: '猫',
    type: 1,
    outline: 3,
    imgUrl: sample('pet/cat.png'),
    cover: sample('cover/cat-corner.jpg'),
    templates: [{ id: 51, name: '猫咪乐园模板' }],
    varieties: [
      '中华田园猫',
      '英国短毛猫',
      '美国短毛猫',
      '布偶猫',
      '暹罗猫',
      '缅因猫',
      '金渐层',
      '银渐层',
      '无毛猫',
      '挪威森林猫',
      '狸花猫',
    ],
  },
  {
    id: 6,
    name: '狗',
    type: 1,
    outline: 3,
    imgUrl: sample('pet/dog.png'),
    cover: sample('cover/living-room.jpg'),
    templates: [{ id: 61, name: '狗狗之家模板' }],
    varieties: [
      '中华田园犬',
      '柴犬',
      '柯基',
      '贵宾犬',
      '金毛寻回犬',
      '拉布拉多',
      '边境牧羊犬',
      '萨摩耶',
      '哈士奇',
      '比熊',
      '法国斗牛犬',
    ],
  },
  {
    id: 7,
    name: '兔子',
    type: 1,
    outline: 3,
    imgUrl: sample('pet/rabbit.png'),
    cover: sample('cover/cage.jpg'),
    templates: [{ id: 71, name: '兔子笼舍模板' }],
    varieties: ['垂耳兔', '侏儒兔', '狮子兔', '道奇兔', '安哥拉兔'],
  },
  {
    id: 8,
    name: '仓鼠',
    type: 1,
    outline: 3,
    imgUrl: sample('pet/hamster.png'),
    cover: sample('cover/cage.jpg'),
    templates: [{ id: 81, name: '仓鼠笼模板' }],
    varieties: ['金丝熊', '三线仓鼠', '银狐仓鼠', '布丁仓鼠', '罗伯罗夫斯基仓鼠'],
  },
  {
    id: 9,
    name: '鸟',
    type: 1,
    outline: 4,
    imgUrl: sample('pet/parrot.png'),
    cover: sample('cover/bird-cage.jpg'),
    templates: [{ id: 91, name: '鸟笼模板' }],
    varieties: ['虎皮鹦鹉', '玄凤鹦鹉', '牡丹鹦鹉', '文鸟', '金丝雀'],
  },
  {
    id: 10,
    name: '观叶植物',
    type: 2,
    outline: 5,
    imgUrl: sample('plant/money-tree.png'),
    cover: sample('cover/balcony.jpg'),
    templates: [{ id: 101, name: '阳台花园模板' }],
    varieties: ['发财树', '绿萝', '龟背竹', '琴叶榕', '虎尾兰', '吊兰', '散尾葵', '橡皮树', '文竹', '合果芋', '铜钱草'],
  },
  {
    id: 11,
    name: '多肉植物',
    type: 2,
    outline: 5,
    imgUrl: sample('plant/cactus.png'),
    cover: sample('cover/balcony.jpg'),
    templates: [{ id: 111, name: '多肉花架模板' }],
    varieties: ['金琥', '熊童子', '玉露', '生石花', '桃蛋', '虹之玉'],
  },
  {
    id: 12,
    name: '开花植物',
    type: 2,
    outline: 5,
    imgUrl: sample('plant/rose.png'),
    cover: sample('cover/garden.jpg'),
    templates: [
      { id: 121, name: '庭院花圃模板' },
      { id: 122, name: '窗台花箱模板', cover: sample('cover/balcony.jpg') },
      { id: 123, name: '水培花瓶模板', cover: sample('cover/living-room.jpg') },
    ],
    varieties: ['月季', '向日葵', '郁金香', '风信子', '朱槿', '绣球', '茉莉', '栀子', '蝴蝶兰'],
  },
]

const VARIETIES: VarietyRecord[] = CATEGORIES.flatMap(({ id, name, imgUrl, varieties }) =>
  varieties.map((variety, index) => ({
    id: id * 100 + index + 1,
    name: variety,
    catatoryId: id,
    catatoryName: name,
    imgUrl,
  })),
)
const TEMPLATES = CATEGORIES.flatMap((category) => category.templates.map((template) => ({ ...template, category })))

type Maybe = Id | null | undefined
export const categoryOf = (id: Maybe) => CATEGORIES.find((one) => sameId(one.id, id))
export const varietyOf = (id: Maybe) => VARIETIES.find((one) => sameId(one.id, id))
/** With the category whose spaces are made from it. */
export const templateOf = (id: Maybe) => TEMPLATES.find((one) => sameId(one.id, id))

export const templatesFor = (categoryIds: Id[]): SpaceTemplate[] =>
  TEMPLATES.filter(({ category }) => categoryIds.some((id) => sameId(id, category.id))).map(({ id, name }) => ({
    id,
    name,
  }))

const listed = ({ id, name, type, imgUrl }: Category): CategoryRecord => ({ id, name, type, imgUrl })

/** Kinds of animals and plants, their breeds, and what spaces can be made for them: the same for everybody. */
export const categories: Area = ({ api }) => {
  api.get(PET.CATEGORY_PAGE, ({ input }) => {
    const template = input.text('spaceTemplateId')
    const found = CATEGORIES.filter(
      (one) => input.takes('type', one.type) && (!template || one === templateOf(template)?.category),
    )
    return ok(pageOf(found.map(listed), input))
  })

  api.get(PET.CATEGORY_SPACE_TEMPLATES, ({ input }) => ok(templatesFor([input.text('petCategoryId')])))

  api.get(PET.CATEGORY_WITH_KNOWLEDGE, () => {
    const groups: Record<number, CategoryRecord[]> = {}
    for (const category of CATEGORIES) (groups[category.outline] ??= []).push(listed(category))
    return ok(groups)
  })

  api.get(PET.VARIETY_PAGE, ({ input }) => {
    const found = VARIETIES.filter(
      (one) => input.takes('catatoryId', one.catatoryId) && one.name.includes(input.text('name')),
    )
    return ok(pageOf(found, input))
  })
}
