import { PET } from '../../services/endpoints/pets'
import { $staticUrl } from '../../services/environment'
import { hasSucceeded } from '../../services/reply'
import { request } from '../../services/request'
import type { DictItem } from '../general/dictionary'
import type { KnowledgeCategory, VarietyRecord } from './pet'

// ---- The handbook's contents ---------------------------------------------------------------------------------------

/** A shelf of the handbook, such as all reptiles. */
interface Outline {
  key: string
  name: string
  categories: KnowledgeCategory[]
}

/**
 * The shelves in their order. They come either as one list for each code of the dictionary, or as one list of all, in
 * which some categories stand below others.
 */
export function readOutlines(
  found: KnowledgeCategory[] | Record<string, KnowledgeCategory[]>,
  labels: DictItem[],
): Outline[] {
  if (Array.isArray(found)) {
    return found
      .filter(({ parentId }) => !parentId)
      .map(({ id, name }) => ({
        key: String(id),
        name,
        categories: found.filter(({ parentId }) => String(parentId) === String(id)),
      }))
  }
  return Object.keys(found)
    .sort((a, b) => Number(a) - Number(b))
    .map((key) => ({
      key,
      name: labels.find(({ value }) => String(value) === key)?.label ?? '',
      categories: Array.isArray(found[key]) ? found[key] : [],
    }))
    .filter(({ name, categories }) => name && categories.length)
}

const letters = (text = '') => text.replace(/[^a-z\u4e00-\u9fa5]/gi, '').toLowerCase()

/** Whether a breed has the typed word in one of its names, also in pinyin; or belongs to what is called so, as 狗. */
export function isCalled(typed: string, breed: VarietyRecord) {
  const { name, alias, aliasName, otherName, enName, py, pinyin, catatoryName } = breed
  const word = letters(typed)
  const names = [name, alias, aliasName, otherName, enName, py, pinyin]
  return !!word && (letters(catatoryName).startsWith(word) || names.some((one) => letters(one).includes(word)))
}

/** What a breed is known for: its other names, its tags, and the words behind a "#" in its description. */
export function tagsOf({ alias = '', tags, tagList, description }: VarietyRecord): string[] {
  const names = `${alias ?? ''}`.split(/[/、,，|]/).map((name) => name.trim())
  const given = [tags, tagList].find(Array.isArray) ?? []
  const marked = [...(description ?? '').matchAll(/[#＃]([^#＃\s]+)/g)].map(([, word]) => word)
  return [...new Set([...names.filter(Boolean), ...given, ...marked])]
}

/** Whether a tag tells of harm or of what is forbidden, in whatever words: it never looks friendly. */
export function warningOf(tag: string) {
  if (tag.includes('剧毒')) return 'danger'
  return tag !== '无毒' && /毒|伤|禁|别.|保护|外来|入侵/.test(tag) ? 'warning' : undefined
}

// ---- A breed's document --------------------------------------------------------------------------------------------

type Value = string | number | boolean | unknown[] | null

interface KnowledgeField {
  field?: string
  label?: string
  value?: Value
  sort?: number
}

/** Fields below a heading; or a single field. */
interface KnowledgeSection extends KnowledgeField {
  sectionTitle?: string
  fields?: KnowledgeField[]
  title?: string
  sections?: KnowledgeField[]
}

export interface KnowledgeTab {
  /** "overview": its fields stand in the head of the page. */
  name: string
  title?: string
  sort?: number
  /** In place of sections. */
  content?: string
  sections?: KnowledgeSection[]
}

export interface BreedKnowledge {
  name?: string
  englishName?: string
  scientificName?: string
  summary?: string
  imgUrl?: string
  updatedAt?: string
  temperamentTags?: string | string[]
  family?: string
  genus?: string
  tabs?: KnowledgeTab[]
}

export interface BreedQuestion {
  /** At least one of these two. */
  varietyId?: number
  name: string
  /** Where the breeds of its category are described. */
  parentTable: string
}

/** A breed's document; an empty one when nobody has written it yet. */
export async function getBreedKnowledge(question: BreedQuestion) {
  if (!question.name && !question.varietyId) return { code: 0, data: {} }
  const reply = await request<BreedKnowledge>({ url: PET.KNOWLEDGE_GET, method: 'POST', data: question })
  return hasSucceeded(reply) ? { ...reply, data: reply.data ?? {} } : reply
}

/** One line of a page: a text, some words, or pictures. */
export interface BreedRow {
  label: string
  text?: string
  words?: string[]
  /** These words name what is not to be done. */
  isWarning?: boolean
  pictures?: string[]
}

export interface BreedPanel {
  title: string
  text?: string
  groups: { title?: string; rows: BreedRow[] }[]
}

/** A document as the page shows it. */
export interface Breed {
  name: string
  englishName: string
  tags: string[]
  intro: string
  cover: string
  updatedAt: string
  facts: { label: string; text: string }[]
  /** From 0 to 10. */
  scores: { name: string; value: number }[]
  panels: BreedPanel[]
}

const isFilled = ({ value }: KnowledgeField) => value !== undefined && value !== null && value !== ''

const inOrder = <Item extends { sort?: number }>(items: Item[] | undefined): Item[] => {
  const place = ({ sort }: Item) => (typeof sort === 'number' ? sort : 9999)
  return Array.isArray(items) ? [...items].sort((a, b) => place(a) - place(b)) : []
}

const trimmed = (items: unknown[]) => items.map((item) => String(item ?? '').trim()).filter(Boolean)

/** The items of a list, also of one that was written as JSON; none for anything else. */
function listIn(value: unknown): string[] {
  if (Array.isArray(value)) return trimmed(value)
  if (typeof value !== 'string' || !/^\s*\[.*\]\s*$/s.test(value)) return []
  try {
    return trimmed(JSON.parse(value) as unknown[])
  } catch {
    return []
  }
}

/** Tags that some breeds have as a list and others as a text with commas. */
function headTags(value: unknown): string[] {
  const list = listIn(value)
  if (list.length || typeof value !== 'string') return list
  return trimmed(value.replace(/["'[\]]/g, '').split(','))
}

const isPicture = ({ field = '' }: KnowledgeField) => /coverImageUrl|galleryImages|imageUrls|images|photos/i.test(field)

function picturesIn(value: unknown): string[] {
  const list = listIn(value)
  return list.length || typeof value !== 'string' ? list : trimmed(value.split(','))
}

function rowOf(item: KnowledgeField): BreedRow {
  const label = labelOf(item)
  const pictures = isPicture(item) ? picturesIn(item.value) : []
  if (pictures.length) return { label, pictures: pictures.map($staticUrl) }
  const words = listIn(item.value)
  const isWarning = /^[不禁]/.test(label)
  return words.length ? { label, words, isWarning } : { label, text: String(item.value) }
}

/** A single field is a group without heading. */
function groupOf(section: KnowledgeSection) {
  const { fields, sections } = section
  if (fields?.length) return { title: section.sectionTitle, rows: inOrder(fields).filter(isFilled).map(rowOf) }
  if (sections?.length) return { title: section.title, rows: sections.filter(isFilled).map(rowOf) }
  return { rows: isFilled(section) ? [rowOf(section)] : [] }
}

/** `known` is what the page was opened with, for what the document leaves out. */
export function readBreed(document: BreedKnowledge, known: BreedKnowledge = {}): Breed {
  const tabs = inOrder(document.tabs).map((tab) => ({ ...tab, sections: inOrder(tab.sections) }))
  const overview = tabs.find(({ name }) => name === 'overview')

  // A field that is there twice keeps its first place and its last value.
  const fields = new Map<string, KnowledgeField>()
  for (const section of tabs.flatMap((tab) => tab.sections)) {
    for (const item of [...inOrder(section.fields), section])
      if (item.field && isFilled(item)) fields.set(item.field, item)
  }
  const valueOf = (key: string) => fields.get(key)?.value ?? ''
  const textOf = (key: string) => String(valueOf(key))

  const family = [document.family, document.genus].filter(Boolean)
  const tags =
    valueOf('temperamentTags') ||
    document.temperamentTags ||
    valueOf('classificationTags') ||
    (family.length ? family : valueOf('personalityTags'))

  return {
    name: textOf('nameCn') || document.name || known.name || '',
    englishName: textOf('nameEn') || document.englishName || document.scientificName || known.englishName || '',
    tags: headTags(tags),
    intro: textOf('shortIntro') || document.summary || known.summary || '',
    cover: $staticUrl(textOf('coverImageUrl') || document.imgUrl || known.imgUrl),
    updatedAt: document.updatedAt ?? '',
    facts: (overview?.sections ?? [])
      .flatMap((section) => (Array.isArray(section.fields) ? inOrder(section.fields) : [section]))
      .filter(isFilled)
      .map(({ label, field, value }) => ({ label: label || field || NO_LABEL, text: String(value) })),
    scores: [...fields]
      .filter(([key]) => key.endsWith('Score'))
      .map(([, field]) => ({ name: labelOf(field), value: Number.parseFloat(String(field.value)) }))
      .filter(({ value }) => !Number.isNaN(value)),
    panels: tabs
      .filter(({ name }) => name !== 'overview')
      .map(({ name, title, content, sections }) => ({
        title: title || name,
        text: content,
        groups: content ? [] : sections.map(groupOf).filter(({ rows }) => rows.length),
      })),
  }
}

// ---- What fields are called ----------------------------------------------------------------------------------------

/** Stands in documents where nobody has named a field. */
const NO_LABEL = '属性'

const labelOf = ({ label, field = '' }: KnowledgeField) =>
  label && label !== NO_LABEL ? label : LABELS[field] || field || NO_LABEL

const LABELS: Record<string, string> = {
  energyScore: '精力值',
  energyLevelScore: '精力值',
  energyLevel: '精力程度',
  energyLevelDescription: '精力描述',
  intelligenceScore: '智商值',
  intelligenceLevel: '智商等级',
  intelligenceValue: '智商值',
  intelligenceDescription: '智商描述',
  trainabilityScore: '可训练度',
  trainabilityLevel: '可训练程度',
  trainabilityDescription: '可训练程度描述',
  quietnessScore: '安静程度',
  quietnessLevel: '安静程度',
  quietnessDescription: '安静程度描述',
  socialNeedsScore: '社交需求',
  socialNeeds: '社交需求',
  socialNeedsDescription: '社交需求描述',
  kidFriendlyScore: '对小孩友好',
  kidFriendly: '对小孩友好',
  kidFriendlyDescription: '对小孩友好描述',
  petFriendly: '对其他宠物友好',
  aloneToleranceScore: '独处耐受度',
  aloneTolerance: '独处耐受度',
  aloneToleranceDescription: '独处耐受度描述',
  overallCareDifficultyScore: '饲养难度',
  overallCareDifficultyLevel: '饲养难度',
  overallCareDifficultyDescription: '饲养难度描述',
  groomingFrequencyScore: '护理频率',
  groomingFrequency: '护理频率',
  groomingFrequencyDescription: '护理频率说明',
  sheddingLevelScore: '掉毛程度',
  hairSheddingLevel: '掉毛程度',
  sheddingLevelDescription: '掉毛程度说明',
  easeOfTrainingScore: '易训练度',
  easeOfTrainingDescription: '易训练度说明',
  beginnerFriendlyScore: '新手友好度',
  beginnerFriendly: '是否适合新手',
  beginnerFriendlyDescription: '新手友好说明',
  dailyExerciseScore: '每日运动量',
  dailyExerciseLevel: '运动量等级',
  dailyExerciseDescription: '运动量描述',
  spaceRequirementScore: '空间需求',
  spaceRequirementLevel: '空间需求等级',
  spaceRequirementDescription: '空间需求描述',
  temperatureTolerance: '温度适应',
  dietType: '饮食类型',
  feedingFrequency: '喂食频次',
  foodRecommendations: '推荐食物',
  foodAvoidList: '禁忌食物',
  specialNutritionNotes: '特殊营养需求',
  monthlyCareCost: '月度养护费用',
  commonDiseases: '常见疾病',
  geneticRisks: '遗传病风险',
  vaccinationSchedule: '疫苗接种建议',
  dewormingRecommendation: '驱虫建议',
  healthCheckTips: '体检建议',
  averageMedicalCostLevel: '医疗费用水平',
  priceRange: '价格区间',
  sourceType: '获取方式',
  purchaseTips: '购入/领养注意事项',
  recommendationReason: '推荐语',
  livingEnvironmentSuitability: '适合居住环境',
  recommendedOwners: '适合人群',
}
