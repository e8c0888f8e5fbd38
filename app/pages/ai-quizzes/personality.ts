import type { SurveyOption, SurveyQuestion } from '../../data/ai/survey'

/** The names of the fifteen dimensions: three for each of five models. */
export const PERSONALITY_DIMENSION_NAMES: Record<string, string | undefined> = {
  S1: '自尊自信',
  S2: '自我清晰度',
  S3: '核心价值',
  E1: '依恋安全感',
  E2: '情感投入度',
  E3: '边界与依赖',
  A1: '世界观倾向',
  A2: '规则与灵活度',
  A3: '人生意义感',
  Ac1: '动机导向',
  Ac2: '决策风格',
  Ac3: '执行模式',
  So1: '社交主动性',
  So2: '人际边界感',
  So3: '表达与真实度',
}

// The service that asks and judges has changed its words over time; all of them are understood.

type Loose = Record<string, unknown>

/** The members of a record, none of anything else. */
const membersOf = (value: unknown): Loose => (value && typeof value === 'object' ? (value as Loose) : {})
/** The first value that says something, as a text. */
const firstText = (...values: unknown[]): string => String(values.find(Boolean) ?? '')
/** The first of these that is neither null nor absent. */
export const firstDefined = (...values: unknown[]): unknown =>
  values.find((value) => value !== null && value !== undefined)

const optionLabel = (place: number) => String.fromCharCode(65 + place)

export function normalizeQuestion(
  asked: Partial<SurveyQuestion> & { question?: string; options?: unknown },
): SurveyQuestion {
  const options = (asked.children || asked.options || []) as (Partial<SurveyOption> & { text?: string })[]
  return {
    ...asked,
    id: asked.id!,
    type: asked.type || 'Radio',
    title: firstText(asked.title, asked.question),
    children: options.map((option, place) => ({
      ...option,
      id: option.id || `${asked.id}_${place}`,
      title: firstText(option.title, option.text),
      letter: option.letter || optionLabel(place),
    })),
  }
}

export interface PersonalityResult {
  petName: string
  /** A short text that is shown large, as a rule an emoji. */
  petIcon: string
  nickname: string
  score: unknown
  reason: string
  tags: unknown
  /** By code, or a list. */
  dimensions: Loose
  dimensionScores: Loose
  dimensionNames: Loose
  tendencies: Loose
}

export function normalizeResult(told: unknown): PersonalityResult {
  const data = typeof told === 'string' ? { adviceText: told } : membersOf(told)
  const advice = Array.isArray(data.advice) ? data.advice[0] : undefined
  const pet = membersOf(data.pet || data.result || data.match || advice)
  const score = firstDefined(pet.score, pet.matchScore, data.matchScore, data.score)
  return {
    petName: firstText(pet.petName, pet.name, pet.title, data.petName, '专属性格宠物'),
    petIcon: firstText(pet.petIcon, data.petIcon),
    nickname: firstText(pet.nickname, pet.matchNote, data.nickname, '灵魂匹配已完成'),
    score: score === undefined || score === '' ? '—' : score,
    reason: firstText(pet.reason, pet.description, data.description, data.reason, data.adviceText),
    tags: pet.tags || data.tags || [],
    dimensions: membersOf(data.dimensions || pet.dimensions),
    dimensionScores: membersOf(data.dimensionScores || pet.dimensionScores || data.scores),
    dimensionNames: membersOf(data.dimensionNames),
    tendencies: membersOf(data.tendencies || pet.tendencies),
  }
}

/** How strongly somebody leans one way, and how that is called. */
const LEANINGS = {
  positive: { level: 'high', text: '高倾向' },
  negative: { level: 'low', text: '低倾向' },
  neutral: { level: 'medium', text: '中立' },
} as const
type Tendency = keyof typeof LEANINGS

export interface DimensionItem {
  key: string
  name: string
  score: unknown
  scoreText: string
  level: (typeof LEANINGS)[Tendency]['level']
  statusText: string
}

function tendencyFromLevel(level: unknown): Tendency {
  if (['H', 'HIGH', 'positive'].includes(level as string)) return 'positive'
  return ['L', 'LOW', 'negative'].includes(level as string) ? 'negative' : 'neutral'
}

function tendencyFromScore(score: unknown): Tendency {
  const value = Number(score)
  if (!Number.isFinite(value)) return 'neutral'
  if (value >= 7) return 'positive'
  return value <= 5 ? 'negative' : 'neutral'
}

function itemOf(key: string, name: string, score: unknown, tendency: unknown, description?: unknown): DimensionItem {
  const { level, text } = LEANINGS[tendency as Tendency] ?? LEANINGS.neutral
  const hasScore = firstDefined(score) !== undefined
  return {
    key,
    name,
    score,
    scoreText: hasScore ? `${score}分` : text,
    level,
    statusText: firstText(description, text),
  }
}

/** What the result says of each dimension, in the order in which it came. */
export function dimensionItemsOf({ dimensions, dimensionScores, dimensionNames, tendencies }: PersonalityResult) {
  const described = Object.entries(dimensions).map(([key, value]) => {
    const { dimensionCode, dimensionName, level, score, description } = membersOf(value)
    const code = firstText(dimensionCode, key)
    const knownName = PERSONALITY_DIMENSION_NAMES[key] ?? PERSONALITY_DIMENSION_NAMES[code]
    return itemOf(code, firstText(dimensionName, knownName, key), score, tendencyFromLevel(level), description)
  })
  if (described.length) return described

  const scored = Object.keys(dimensionScores)
  return (scored.length ? scored : Object.keys(tendencies)).map((key) => {
    const score = dimensionScores[key]
    const name = firstText(dimensionNames[key], PERSONALITY_DIMENSION_NAMES[key], key)
    return itemOf(key, name, score, tendencies[key] || tendencyFromScore(score))
  })
}
