import type { SurveyOption, SurveyQuestion } from '../../data/ai/survey'

/** Names of the fifteen personality dimensions by their code. There are five models with three dimensions each. */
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

// The backend has used different names for the same fields over time. The functions below understand all of them.

type UnknownRecord = Record<string, unknown>

/** Returns an object unchanged, and an empty one for any other value. */
const toRecord = (value: unknown): UnknownRecord => (value && typeof value === 'object' ? (value as UnknownRecord) : {})
/** Returns the first value that isn't empty or 0, as a text. */
const getFirstText = (...values: unknown[]): string => String(values.find(Boolean) ?? '')
/** Returns the first value that is neither null nor undefined. */
export const firstDefined = (...values: unknown[]): unknown =>
  values.find((value) => value !== null && value !== undefined)

/** Returns the letter of an answer: A, B, C and so on. */
const optionLabel = (index: number) => String.fromCharCode(65 + index)

/** Converts a question of the backend, whose fields may have earlier names. */
export function normalizeQuestion(
  rawQuestion: Partial<SurveyQuestion> & { question?: string; options?: unknown },
): SurveyQuestion {
  const options = (rawQuestion.children || rawQuestion.options || []) as (Partial<SurveyOption> & { text?: string })[]
  return {
    ...rawQuestion,
    id: rawQuestion.id!,
    type: rawQuestion.type || 'Radio',
    title: getFirstText(rawQuestion.title, rawQuestion.question),
    children: options.map((option, index) => ({
      ...option,
      id: option.id || `${rawQuestion.id}_${index}`,
      title: getFirstText(option.title, option.text),
      letter: option.letter || optionLabel(index),
    })),
  }
}

export interface PersonalityResult {
  petName: string
  /** Short text that is shown large, usually an emoji. */
  petIcon: string
  nickname: string
  score: unknown
  reason: string
  tags: unknown
  /** The level or score of each dimension, by its code such as "S1". The backend may also send a list. */
  dimensions: UnknownRecord
  dimensionScores: UnknownRecord
  dimensionNames: UnknownRecord
  tendencies: UnknownRecord
}

/** Converts the result of the quiz from any format that the backend has ever sent. */
export function normalizeResult(rawResult: unknown): PersonalityResult {
  const data = typeof rawResult === 'string' ? { adviceText: rawResult } : toRecord(rawResult)
  const advice = Array.isArray(data.advice) ? data.advice[0] : undefined
  const pet = toRecord(data.pet || data.result || data.match || advice)
  const score = firstDefined(pet.score, pet.matchScore, data.matchScore, data.score)
  return {
    petName: getFirstText(pet.petName, pet.name, pet.title, data.petName, '专属性格宠物'),
    petIcon: getFirstText(pet.petIcon, data.petIcon),
    nickname: getFirstText(pet.nickname, pet.matchNote, data.nickname, '灵魂匹配已完成'),
    score: score === undefined || score === '' ? '—' : score,
    reason: getFirstText(pet.reason, pet.description, data.description, data.reason, data.adviceText),
    tags: pet.tags || data.tags || [],
    dimensions: toRecord(data.dimensions || pet.dimensions),
    dimensionScores: toRecord(data.dimensionScores || pet.dimensionScores || data.scores),
    dimensionNames: toRecord(data.dimensionNames),
    tendencies: toRecord(data.tendencies || pet.tendencies),
  }
}

/** Each tendency has a level, which decides the colour, and a text for the user. */
const LEVELS = {
  positive: { level: 'high', text: '高倾向' },
  negative: { level: 'low', text: '低倾向' },
  neutral: { level: 'medium', text: '中立' },
} as const
type Tendency = keyof typeof LEVELS

export interface DimensionItem {
  key: string
  name: string
  score: unknown
  scoreText: string
  level: (typeof LEVELS)[Tendency]['level']
  statusText: string
}

/** Returns the tendency for a level of the backend, such as "H" or "LOW". */
function tendencyFromLevel(level: unknown): Tendency {
  if (['H', 'HIGH', 'positive'].includes(level as string)) return 'positive'
  return ['L', 'LOW', 'negative'].includes(level as string) ? 'negative' : 'neutral'
}

/** Returns whether a score is high, low or between. */
function tendencyFromScore(score: unknown): Tendency {
  const value = Number(score)
  if (!Number.isFinite(value)) return 'neutral'
  if (value >= 7) return 'positive'
  return value <= 5 ? 'negative' : 'neutral'
}

function createPersonalityDimension(
  key: string,
  name: string,
  score: unknown,
  tendency: unknown,
  description?: unknown,
): DimensionItem {
  const { level, text } = LEVELS[tendency as Tendency] ?? LEVELS.neutral
  const hasScore = firstDefined(score) !== undefined
  return {
    key,
    name,
    score,
    scoreText: hasScore ? `${score}分` : text,
    level,
    statusText: getFirstText(description, text),
  }
}

/**
 * Returns the personality dimensions of a quiz result, such as self-confidence, as list items. They are in the order in
 * which the backend has sent them.
 */
export function getPersonalityDimensions({
  dimensions,
  dimensionScores,
  dimensionNames,
  tendencies,
}: PersonalityResult) {
  const describedItems = Object.entries(dimensions).map(([key, value]) => {
    const { dimensionCode, dimensionName, level, score, description } = toRecord(value)
    const code = getFirstText(dimensionCode, key)
    const knownName = PERSONALITY_DIMENSION_NAMES[key] ?? PERSONALITY_DIMENSION_NAMES[code]
    return createPersonalityDimension(
      code,
      getFirstText(dimensionName, knownName, key),
      score,
      tendencyFromLevel(level),
      description,
    )
  })
  if (describedItems.length) return describedItems

  const scoredKeys = Object.keys(dimensionScores)
  return (scoredKeys.length ? scoredKeys : Object.keys(tendencies)).map((key) => {
    const score = dimensionScores[key]
    const name = getFirstText(dimensionNames[key], PERSONALITY_DIMENSION_NAMES[key], key)
    return createPersonalityDimension(key, name, score, tendencies[key] || tendencyFromScore(score))
  })
}
