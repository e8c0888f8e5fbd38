import { CATEGORY } from '../../app/data/general/codes'
import type { GrowthMetricDef } from '../../app/data/pets/growth-fields'
import type { BehaviorType, SentMetricValue } from '../../app/data/pets/growth'

/** A type of growth record, such as weight, with the pet categories that can have it. */
interface GrowthType extends BehaviorType {
  metrics: GrowthMetricDef[]
  categories: number[]
}

const { FISH, SHRIMPS, TURTLES, LIZARDS, CATS, DOGS, RABBITS, HAMSTERS, BIRDS } = CATEGORY
const WATER_ANIMALS = [FISH, SHRIMPS]
const REPTILES = [TURTLES, LIZARDS]
const FURRY_ANIMALS = [CATS, DOGS, RABBITS, HAMSTERS]
const ANIMALS: number[] = [...WATER_ANIMALS, ...REPTILES, ...FURRY_ANIMALS, BIRDS]
const PLANTS = Object.values(CATEGORY).filter((id) => !ANIMALS.includes(id))
/** Animals that are weighed in grams. */
const LIGHT_ANIMALS: number[] = [...WATER_ANIMALS, ...REPTILES, HAMSTERS, BIRDS]

type Rule = Record<string, unknown>
type Metric = Omit<GrowthMetricDef, 'metricCode' | 'sortOrder'>

const createMetric = (
  metricName: string,
  dataType: string,
  rule: Rule = {},
  otherFields: Partial<Metric> = {},
): Metric => ({
  metricName,
  dataType,
  validationRule: JSON.stringify(rule),
  ...otherFields,
})
const createNumberMetric = (name: string, unit: string, max: number, otherFields?: Partial<Metric>) =>
  createMetric(name, 'NUMBER', { max }, { unit, ...otherFields })
const REQUIRED = { isRequired: 1 } as const

const ALL_EATEN = '全部吃完'

const createGrowthType = (
  code: string,
  name: string,
  categories: number[],
  metrics: Record<string, Metric>,
): GrowthType => ({
  code,
  name,
  icon: `/static/sample/growth/${code}.png`,
  categories,
  metrics: Object.entries(metrics).map(([metricCode, definition], index) => ({
    ...definition,
    metricCode,
    sortOrder: index + 1,
  })),
})

const GROWTH_TYPES: GrowthType[] = [
  createGrowthType('weight', '体重', [CATS, DOGS, RABBITS], {
    weight: createNumberMetric('体重', 'kg', 200, REQUIRED),
  }),
  createGrowthType('weight', '体重', LIGHT_ANIMALS, { weight: createNumberMetric('体重', 'g', 99_999, REQUIRED) }),
  createGrowthType('food', '饮食', ANIMALS, {
    food: createMetric(
      '食物',
      'JSON',
      { options: ['主粮', '罐头', '冻干', '鲜肉', '蔬果', '活饵', '其他'] },
      { isRequired: true },
    ),
    amount: createNumberMetric('分量', 'g', 5000),
    finished: createMetric('吃得怎样', 'JSON', { options: [ALL_EATEN, '剩了一些', '几乎没吃'] }),
  }),
  createGrowthType('play', '玩耍', [...FURRY_ANIMALS, BIRDS], {
    minutes: createNumberMetric('活动时长', '分钟', 600, REQUIRED),
    toy: createMetric('玩具', 'JSON', { options: ['毛线球', '逗猫棒', '飞盘', '其他'] }),
  }),
  createGrowthType('outdoor', '外出', [CATS, DOGS], {
    minutes: createNumberMetric('活动时长', '分钟', 600, REQUIRED),
    distance: createNumberMetric('路程', 'km', 50),
    left: createMetric('出门时间', 'TIME'),
  }),
  createGrowthType('rest', '睡眠', FURRY_ANIMALS, {
    hours: createNumberMetric('睡眠时长', '小时', 24, REQUIRED),
    place: createMetric('睡在哪里', 'STRING', { maxLength: 20 }),
  }),
  createGrowthType('bath', '洗护', [CATS, DOGS], {
    care: createMetric(
      '项目',
      'GROUP',
      { multi: true, options: ['洗澡', '梳毛', '剪指甲', '清耳朵', '刷牙', '其他'] },
      { isRequired: '1' },
    ),
  }),
  createGrowthType('doctor', '看医生', ANIMALS, {
    reason: createMetric('原因', 'STRING', { maxLength: 50, required: true }),
    advice: createMetric('医嘱', 'STRING', { maxLength: 200 }),
    cost: createNumberMetric('花费', '元', 99999),
    next: createMetric('下次复诊', 'DATETIME'),
  }),
  createGrowthType('vaccine', '疫苗驱虫', [CATS, DOGS, RABBITS], {
    kind: createMetric('项目', 'GROUP', { multi: true, options: ['疫苗', '体内驱虫', '体外驱虫', '其他'] }, REQUIRED),
    next: createMetric('下次日期', 'DATE'),
  }),
  createGrowthType('shed', '蜕皮', REPTILES, {
    whole: createMetric('蜕得完整', 'BOOLEAN', {}, REQUIRED),
    days: createNumberMetric('用了几天', '天', 60),
  }),
  createGrowthType('egg', '产蛋', [...REPTILES, BIRDS], { count: createNumberMetric('数量', '枚', 200, REQUIRED) }),
  createGrowthType('size', '体长', [...WATER_ANIMALS, ...REPTILES], {
    length: createNumberMetric('长度', 'cm', 999, REQUIRED),
  }),
  createGrowthType('size', '株高', PLANTS, { length: createNumberMetric('高度', 'cm', 999, REQUIRED) }),
  createGrowthType('water', '换水', WATER_ANIMALS, { share: createNumberMetric('换水量', '%', 100, REQUIRED) }),
  createGrowthType('leaf', '新芽', PLANTS, { count: createNumberMetric('数量', '片', 200, REQUIRED) }),
  createGrowthType('moment', '美好瞬间', [...ANIMALS, ...PLANTS], {
    words: createMetric('想说的话', 'STRING', {}, REQUIRED),
  }),
]

/** Returns a type as it is defined for the category, or for the first category that has it. */
export const findGrowthType = (code: string, category?: number) => {
  const matchingTypes = GROWTH_TYPES.filter((type) => type.code === code)
  return matchingTypes.find(({ categories }) => categories.includes(category!)) ?? matchingTypes[0]
}

/** Returns the types that a category can have. Without a category, returns each type once. */
export const getGrowthTypes = (category?: number) =>
  GROWTH_TYPES.filter((type) => (category ? type.categories.includes(category) : type === findGrowthType(type.code)))

/**
 * Converts values from early versions of the app. They sent the weight of light animals in kilograms, and asked only
 * whether a pet had finished its meal.
 */
export const convertOldMetricValues = (values: SentMetricValue[], category: unknown): SentMetricValue[] =>
  values.map((value) => {
    const { metricCode, unit, stringValue } = value
    if (metricCode === 'finished' && String(stringValue) === 'true')
      return { ...value, metricName: '吃得怎样', dataType: 'JSON', stringValue: ALL_EATEN }
    if (metricCode !== 'weight' || unit !== 'kg' || !LIGHT_ANIMALS.includes(Number(category))) return value
    return { ...value, unit: 'g', stringValue: `${Number((Number(stringValue) * 1000).toFixed(2))}` }
  })
