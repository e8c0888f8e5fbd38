import { CATEGORY } from '../../app/data/general/codes'
import type { GrowthMetricDef } from '../../app/data/pets/growth-fields'
import type { BehaviorType, SentMetricValue } from '../../app/data/pets/growth'

/** A kind of record, and the pet categories that have it. */
interface GrowthType extends BehaviorType {
  metrics: GrowthMetricDef[]
  categories: number[]
}

const { FISH, SHRIMPS, TURTLES, LIZARDS, CATS, DOGS, RABBITS, HAMSTERS, BIRDS } = CATEGORY
const WATER = [FISH, SHRIMPS]
const REPTILES = [TURTLES, LIZARDS]
const FURRY = [CATS, DOGS, RABBITS, HAMSTERS]
const ANIMALS: number[] = [...WATER, ...REPTILES, ...FURRY, BIRDS]
const PLANTS = Object.values(CATEGORY).filter((id) => !ANIMALS.includes(id))
/** They weigh so little that they are weighed in grams. */
const LIGHT: number[] = [...WATER, ...REPTILES, HAMSTERS, BIRDS]

type Rule = Record<string, unknown>
type Metric = Omit<GrowthMetricDef, 'metricCode' | 'sortOrder'>

const metric = (metricName: string, dataType: string, rule: Rule = {}, more: Partial<Metric> = {}): Metric => ({
  metricName,
  dataType,
  validationRule: JSON.stringify(rule),
  ...more,
})
const number = (name: string, unit: string, max: number, more?: Partial<Metric>) =>
  metric(name, 'NUMBER', { max }, { unit, ...more })
const must = { isRequired: 1 } as const

const EATEN_UP = '全部吃完'

const type = (code: string, name: string, categories: number[], metrics: Record<string, Metric>): GrowthType => ({
  code,
  name,
  icon: `/static/sample/growth/${code}.png`,
  categories,
  metrics: Object.entries(metrics).map(([metricCode, one], place) => ({
    ...one,
    metricCode,
    sortOrder: place + 1,
  })),
})

const GROWTH_TYPES: GrowthType[] = [
  type('weight', '体重', [CATS, DOGS, RABBITS], { weight: number('体重', 'kg', 200, must) }),
  type('weight', '体重', LIGHT, { weight: number('体重', 'g', 99_999, must) }),
  type('food', '饮食', ANIMALS, {
    food: metric(
      '食物',
      'JSON',
      { options: ['主粮', '罐头', '冻干', '鲜肉', '蔬果', '活饵', '其他'] },
      { isRequired: true },
    ),
    amount: number('分量', 'g', 5000),
    finished: metric('吃得怎样', 'JSON', { options: [EATEN_UP, '剩了一些', '几乎没吃'] }),
  }),
  type('play', '玩耍', [...FURRY, BIRDS], {
    minutes: number('活动时长', '分钟', 600, must),
    toy: metric('玩具', 'JSON', { options: ['毛线球', '逗猫棒', '飞盘', '其他'] }),
  }),
  type('outdoor', '外出', [CATS, DOGS], {
    minutes: number('活动时长', '分钟', 600, must),
    distance: number('路程', 'km', 50),
    left: metric('出门时间', 'TIME'),
  }),
  type('rest', '睡眠', FURRY, {
    hours: number('睡眠时长', '小时', 24, must),
    place: metric('睡在哪里', 'STRING', { maxLength: 20 }),
  }),
  type('bath', '洗护', [CATS, DOGS], {
    care: metric(
      '项目',
      'GROUP',
      { multi: true, options: ['洗澡', '梳毛', '剪指甲', '清耳朵', '刷牙', '其他'] },
      { isRequired: '1' },
    ),
  }),
  type('doctor', '看医生', ANIMALS, {
    reason: metric('原因', 'STRING', { maxLength: 50, required: true }),
    advice: metric('医嘱', 'STRING', { maxLength: 200 }),
    cost: number('花费', '元', 99999),
    next: metric('下次复诊', 'DATETIME'),
  }),
  type('vaccine', '疫苗驱虫', [CATS, DOGS, RABBITS], {
    kind: metric('项目', 'GROUP', { multi: true, options: ['疫苗', '体内驱虫', '体外驱虫', '其他'] }, must),
    next: metric('下次日期', 'DATE'),
  }),
  type('shed', '蜕皮', REPTILES, {
    whole: metric('蜕得完整', 'BOOLEAN', {}, must),
    days: number('用了几天', '天', 60),
  }),
  type('egg', '产蛋', [...REPTILES, BIRDS], { count: number('数量', '枚', 200, must) }),
  type('size', '体长', [...WATER, ...REPTILES], { length: number('长度', 'cm', 999, must) }),
  type('size', '株高', PLANTS, { length: number('高度', 'cm', 999, must) }),
  type('water', '换水', WATER, { share: number('换水量', '%', 100, must) }),
  type('leaf', '新芽', PLANTS, { count: number('数量', '片', 200, must) }),
  type('moment', '美好瞬间', [...ANIMALS, ...PLANTS], { words: metric('想说的话', 'STRING', {}, must) }),
]

/** As the category has it, if it does. */
export const growthTypeOf = (code: string, category?: number) => {
  const found = GROWTH_TYPES.filter((one) => one.code === code)
  return found.find(({ categories }) => categories.includes(category!)) ?? found[0]
}

/** What a category can record; without one, each kind once. */
export const growthTypesFor = (category?: number) =>
  GROWTH_TYPES.filter((one) => (category ? one.categories.includes(category) : one === growthTypeOf(one.code)))

/**
 * Early records, and phones that still know the early forms, have kilograms of light animals too, and of a meal only
 * whether all of it was eaten.
 */
export const inTodaysForm = (values: SentMetricValue[], category: unknown): SentMetricValue[] =>
  values.map((value) => {
    const { metricCode, unit, stringValue } = value
    if (metricCode === 'finished' && String(stringValue) === 'true')
      return { ...value, metricName: '吃得怎样', dataType: 'JSON', stringValue: EATEN_UP }
    if (metricCode !== 'weight' || unit !== 'kg' || !LIGHT.includes(Number(category))) return value
    return { ...value, unit: 'g', stringValue: `${Number((Number(stringValue) * 1000).toFixed(2))}` }
  })
