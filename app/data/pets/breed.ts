import { PET } from '../../services/endpoints/pets'
import { $staticUrl } from '../../services/environment'
import { hasSucceeded } from '../../services/reply'
import { request } from '../../services/request'
import type { DictItem } from '../general/dictionary'
import type { KnowledgeCategory, VarietyRecord } from './pet'

// ---- Contents of the handbook --------------------------------------------------------------------------------------

/** A section of the breed handbook, such as all reptiles. */
interface HandbookSection {
  key: string
  name: string
  categories: KnowledgeCategory[]
}

type CategoriesReply = KnowledgeCategory[] | Record<string, KnowledgeCategory[]>

/**
 * Returns the sections of the breed handbook in the order in which they are shown. `reply` contains the categories, in
 * one of two forms. It may be an object with a list of categories for each section code. Then `labels` contains the
 * name for each code. Or it is a single list, in which the categories without a `parentId` are the sections.
 */
export function toHandbookSections(reply: CategoriesReply, labels: DictItem[]): HandbookSection[] {
  if (Array.isArray(reply)) {
    return reply
      .filter(({ parentId }) => !parentId)
      .map(({ id, name }) => ({
        key: String(id),
        name,
        categories: reply.filter(({ parentId }) => String(parentId) === String(id)),
      }))
  }
  return Object.keys(reply)
    .sort((a, b) => Number(a) - Number(b))
    .map((key) => ({
      key,
      name: labels.find(({ value }) => String(value) === key)?.label ?? '',
      categories: Array.isArray(reply[key]) ? reply[key] : [],
    }))
    .filter(({ name, categories }) => name && categories.length)
}

const toLowercaseLetters = (text = '') => text.replace(/[^a-z\u4e00-\u9fa5]/gi, '').toLowerCase()

/**
 * Whether a search text finds a breed: it is part of one of the breed's names, which may be in pinyin, or the name of
 * the breed's category begins with it.
 */
export function isBreedMatch(searchText: string, breed: VarietyRecord) {
  const { name, alias, aliasName, otherName, enName, py, pinyin, catatoryName } = breed
  const word = toLowercaseLetters(searchText)
  const names = [name, alias, aliasName, otherName, enName, py, pinyin]
  return (
    !!word &&
    (toLowercaseLetters(catatoryName).startsWith(word) ||
      names.some((other) => toLowercaseLetters(other).includes(word)))
  )
}

/** Returns the tags of a breed: its other names, its stored tags, and the words after "#" in its description. */
export function getBreedTags({ alias = '', tags, tagList, description }: VarietyRecord): string[] {
  const names = `${alias ?? ''}`.split(/[/、,，|]/).map((name) => name.trim())
  const given = [tags, tagList].find(Array.isArray) ?? []
  const marked = [...(description ?? '').matchAll(/[#＃]([^#＃\s]+)/g)].map(([, word]) => word)
  return [...new Set([...names.filter(Boolean), ...given, ...marked])]
}

/**
 * Returns how a tag is highlighted: as a danger if the breed is very poisonous, or as a warning if the tag names other
 * harm or a prohibition. Returns undefined for harmless tags.
 */
export function findWarningLevel(tag: string): 'danger' | 'warning' | undefined {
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

/** Either a heading with fields, or a single field. */
interface KnowledgeSection extends KnowledgeField {
  sectionTitle?: string
  fields?: KnowledgeField[]
  title?: string
  sections?: KnowledgeField[]
}

export interface KnowledgeTab {
  /** The name of the tab. The tab "overview" contains the fields that are shown at the top of the breed's page. */
  name: string
  title?: string
  sort?: number
  /** A text that is shown instead of the sections. */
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

export interface BreedKnowledgeQuery {
  /** At least `varietyId` or `name` must be set. */
  varietyId?: number
  name: string
  /** The backend's table with the documents for the breed's category. */
  parentTable: string
}

/** Requests the document that describes a breed. Returns an empty document if none has been written yet. */
export async function getBreedKnowledge(query: BreedKnowledgeQuery) {
  if (!query.name && !query.varietyId) return { code: 0, data: {} }
  const reply = await request<BreedKnowledge>({ url: PET.KNOWLEDGE_GET, method: 'POST', data: query })
  return hasSucceeded(reply) ? { ...reply, data: reply.data ?? {} } : reply
}

/** One row on the page of a breed: a text, a list of words, or pictures. */
export interface BreedRow {
  label: string
  text?: string
  words?: string[]
  /** True if `words` lists things to avoid. */
  isWarning?: boolean
  pictures?: string[]
}

interface BreedRowGroup {
  title?: string
  rows: BreedRow[]
}
export interface BreedPanel {
  title: string
  text?: string
  groups: BreedRowGroup[]
}

/** The document of a breed, converted for its page. */
export interface Breed {
  name: string
  englishName: string
  tags: string[]
  intro: string
  cover: string
  updatedAt: string
  facts: { label: string; text: string }[]
  /** Each value is from 0 to 10. */
  scores: { name: string; value: number }[]
  panels: BreedPanel[]
}

const hasValue = ({ value }: KnowledgeField) => value !== undefined && value !== null && value !== ''

const sortByPosition = <Item extends { sort?: number }>(items: Item[] | undefined): Item[] => {
  const getPosition = ({ sort }: Item) => (typeof sort === 'number' ? sort : 9999)
  return Array.isArray(items) ? [...items].sort((a, b) => getPosition(a) - getPosition(b)) : []
}

const toTrimmedTexts = (items: unknown[]) => items.map((item) => String(item ?? '').trim()).filter(Boolean)

/** Returns the items of a list, which may also be JSON text. Returns an empty list for all other values. */
function parseList(value: unknown): string[] {
  if (Array.isArray(value)) return toTrimmedTexts(value)
  if (typeof value !== 'string' || !/^\s*\[.*\]\s*$/s.test(value)) return []
  try {
    return toTrimmedTexts(JSON.parse(value) as unknown[])
  } catch {
    return []
  }
}

/** Converts tags into a list of texts. They may be a list, JSON text, or a text with a comma between the tags. */
function parseTags(value: unknown): string[] {
  const list = parseList(value)
  if (list.length || typeof value !== 'string') return list
  return toTrimmedTexts(value.replace(/["'[\]]/g, '').split(','))
}

const isPictureField = ({ field = '' }: KnowledgeField) =>
  /coverImageUrl|galleryImages|imageUrls|images|photos/i.test(field)

function parsePictureUrls(value: unknown): string[] {
  const list = parseList(value)
  return list.length || typeof value !== 'string' ? list : toTrimmedTexts(value.split(','))
}

function toBreedRow(field: KnowledgeField): BreedRow {
  const label = getFieldLabel(field)
  const pictures = isPictureField(field) ? parsePictureUrls(field.value) : []
  if (pictures.length) return { label, pictures: pictures.map($staticUrl) }
  const words = parseList(field.value)
  const isWarning = /^[不禁]/.test(label)
  return words.length ? { label, words, isWarning } : { label, text: String(field.value) }
}

/** Converts a section into a group of rows. A single field becomes a group without a title. */
function toRowGroup(section: KnowledgeSection): BreedRowGroup {
  const { fields, sections } = section
  if (fields?.length)
    return { title: section.sectionTitle, rows: sortByPosition(fields).filter(hasValue).map(toBreedRow) }
  if (sections?.length) return { title: section.title, rows: sections.filter(hasValue).map(toBreedRow) }
  return { rows: hasValue(section) ? [toBreedRow(section)] : [] }
}

/**
 * Converts the document of a breed for its page. `fallback` has the values that were known when the page was opened.
 * They are used for fields that are missing in the document.
 */
export function toBreed(document: BreedKnowledge, fallback: BreedKnowledge = {}): Breed {
  const tabs = sortByPosition(document.tabs).map((tab) => ({ ...tab, sections: sortByPosition(tab.sections) }))
  const overview = tabs.find(({ name }) => name === 'overview')

  // If the document contains a field twice, the last value is shown in the position of the first.
  const fields = new Map<string, KnowledgeField>()
  for (const section of tabs.flatMap((tab) => tab.sections)) {
    for (const item of [...sortByPosition(section.fields), section])
      if (item.field && hasValue(item)) fields.set(item.field, item)
  }
  const getFieldValue = (fieldName: string) => fields.get(fieldName)?.value ?? ''
  const getFieldText = (fieldName: string) => String(getFieldValue(fieldName))

  const family = [document.family, document.genus].filter(Boolean)
  const tags =
    getFieldValue('temperamentTags') ||
    document.temperamentTags ||
    getFieldValue('classificationTags') ||
    (family.length ? family : getFieldValue('personalityTags'))

  return {
    name: getFieldText('nameCn') || document.name || fallback.name || '',
    englishName:
      getFieldText('nameEn') || document.englishName || document.scientificName || fallback.englishName || '',
    tags: parseTags(tags),
    intro: getFieldText('shortIntro') || document.summary || fallback.summary || '',
    cover: $staticUrl(getFieldText('coverImageUrl') || document.imgUrl || fallback.imgUrl),
    updatedAt: document.updatedAt ?? '',
    facts: (overview?.sections ?? [])
      .flatMap((section) => (Array.isArray(section.fields) ? sortByPosition(section.fields) : [section]))
      .filter(hasValue)
      .map(({ label, field, value }) => ({ label: label || field || PLACEHOLDER_LABEL, text: String(value) })),
    scores: [...fields]
      .filter(([key]) => key.endsWith('Score'))
      .map(([, field]) => ({ name: getFieldLabel(field), value: Number.parseFloat(String(field.value)) }))
      .filter(({ value }) => !Number.isNaN(value)),
    panels: tabs
      .filter(({ name }) => name !== 'overview')
      .map(({ name, title, content, sections }) => ({
        title: title || name,
        text: content,
        groups: content ? [] : sections.map(toRowGroup).filter(({ rows }) => rows.length),
      })),
  }
}

// ---- Labels of fields ----------------------------------------------------------------------------------------------

/** The label that documents use for fields without a name. */
const PLACEHOLDER_LABEL = '属性'

const getFieldLabel = ({ label, field = '' }: KnowledgeField) =>
  label && label !== PLACEHOLDER_LABEL ? label : LABELS[field] || field || PLACEHOLDER_LABEL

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
