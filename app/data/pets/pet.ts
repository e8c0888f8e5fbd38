import { globalDataStore } from '../../services/counters'
import { PET } from '../../services/endpoints/pets'
import { $staticUrl } from '../../services/environment'
import { fillPath } from '../../services/fill-path'
import {
  treatGoneAsDeleted,
  hasSucceeded,
  type ApiResponse,
  type PageQuery,
  type PageResult,
} from '../../services/reply'
import { request } from '../../services/request'
import { LIFE, type LifeType } from '../general/codes'
import { createOnce } from '../general/create-once'
import { checkPage } from '../general/page-query'
import type { PetFieldDef } from './pet-fields'
import { parseTime, type Time } from '../general/time-labels'

/** A pet, or a plant as `type` 2. */
export interface PetRecord {
  id: number
  name: string
  type: LifeType
  catatoryId: number
  catatoryName: string
  varietyId?: number
  varietyName?: string
  /** 1 male, 2 female, anything else unknown. */
  sex?: number
  /** YYYY-MM-DD */
  birthday?: string
  /** Kilograms. */
  weight?: number | string
  avatar?: string
  /** Stands in for an empty `avatar`: the portrait of the breed. */
  avatarUrl?: string
  feature?: string
  isCartoon?: 0 | 1
  cartoonImg?: string
  /** `CARTOON.DRAWING` while the cartoon picture is being made. */
  cartoonStatus?: number
  /** Null when the pet lives in no space. */
  spaceId: number | null
  spaceTemplateId?: number | null
  deviceIds?: string[]
  /** Values of the category's own form fields, by field code. */
  fields?: Record<string, string>
  isNeutered?: 0 | 1
  neuteredDate?: string
  foodBrand?: string
  creator?: string
}

export interface CategoryRecord {
  id: number
  name: string
  type: LifeType
  imgUrl: string
}

export interface VarietyRecord {
  id: number
  name: string
  catatoryId: number
  catatoryName?: string
  imgUrl?: string
  /** Other names; which of them is there differs from breed to breed. */
  alias?: string
  aliasName?: string
  otherName?: string
  enName?: string
  py?: string
  pinyin?: string
  tags?: string[]
  tagList?: string[]
  /** May hold tags, each behind a "#". */
  description?: string
  /** Where the handbook describes it; most leave that to their category. */
  parentTable?: string
}

/** Some installations call the same parts by other names. */
type ToldVariety = VarietyRecord & {
  varietyId?: number
  categoryId?: number
  categoryName?: string
  knowledge?: string
}
const readVariety = ({ varietyId, categoryId, categoryName, knowledge, ...breed }: ToldVariety): VarietyRecord => ({
  ...breed,
  id: breed.id ?? varietyId,
  catatoryId: breed.catatoryId ?? categoryId,
  catatoryName: breed.catatoryName ?? categoryName,
  parentTable: breed.parentTable ?? knowledge,
})

/** A category with its entries in the breed knowledge base; one with a `parentId` stands below that category. */
export interface KnowledgeCategory extends CategoryRecord {
  parentId?: number | null
  /** Where its breeds are described; goes along with the question for a breed. */
  knowledge?: string
}

export interface PetQuery extends PageQuery {
  name?: string
  catatoryId?: number | null
  type?: LifeType | null
  varietyId?: number | null
  sex?: number | null
}

export const getPet = (id: number | string) => request<PetRecord>({ url: PET.GET, data: { id } })

/** What a new pet or plant is made of. */
export type NewPet = Pick<PetRecord, 'catatoryId' | 'type' | 'name'> & { varietyId: number } & Partial<
    Pick<PetRecord, 'isCartoon' | 'sex' | 'weight' | 'spaceId' | 'avatar' | 'feature' | 'fields'>
  >

/** Answers the new id. */
export async function createPet(pet: NewPet): Promise<ApiResponse<number>> {
  for (const name of ['catatoryId', 'type', 'varietyId', 'name'] as const) {
    if (!pet[name]) throw new Error(`${name} 参数必需`)
  }
  const { name, type, catatoryId, varietyId, avatar = '', spaceId = null } = pet
  const reply = await createOnce({
    kind: 'pet',
    record: pet,
    create: () => request<number>({ url: PET.CREATE, method: 'POST', data: pet }),
    list: () => getPetPage({ pageNo: 1, pageSize: 100, name, type, catatoryId, varietyId }),
    isSame: (one) => one.name === name && (one.avatar ?? '') === avatar && (one.spaceId ?? null) === spaceId,
  })
  if (hasSucceeded(reply)) count(type, 1)
  return reply
}

/** Changes what is given; `fields` is replaced as a whole. */
export const updatePet = (changes: Partial<PetRecord> & { id: number | string }) =>
  request({ url: PET.UPDATE, method: 'PUT', data: changes })

/** The pet's albums and growth records go with it. */
export async function deletePet({ id, type }: Pick<PetRecord, 'id' | 'type'>) {
  const reply = await treatGoneAsDeleted(request({ url: fillPath(PET.DELETE, { id }), method: 'DELETE' }))
  if (hasSucceeded(reply)) count(type, -1)
  return reply
}

/** Home and the mine tab show the new number at once. */
function count(type: PetRecord['type'], change: 1 | -1): void {
  const name = type === LIFE.PLANT ? 'plantCount' : 'petCount'
  globalDataStore.updateData({ [name]: Math.max(0, globalDataStore.getData()[name] + change) })
}

/** What a category asks of its pets beyond a name. */
export const listFormFields = (catatoryId: number) =>
  request<PetFieldDef[]>({ url: PET.FORM_FIELD, data: { catatoryId } })

export async function getPetPage(query: PetQuery) {
  checkPage(query)
  const { pageNo, pageSize, name, catatoryId, type, varietyId, sex } = query
  const data = { pageNo, pageSize, name: name || undefined, catatoryId, type, varietyId, sex }
  return request<PageResult<PetRecord>>({ url: PET.PAGE, data })
}

export async function getPetCategoryPage(query: PageQuery & { type?: LifeType; spaceTemplateId?: number }) {
  checkPage(query)
  return request<PageResult<CategoryRecord>>({ url: PET.CATEGORY_PAGE, data: query })
}

export async function getPetVarietyPage(
  query: PageQuery & { catatoryId?: number; name?: string; isAllStatus?: boolean },
) {
  checkPage(query)
  const reply = await request<PageResult<ToldVariety>>({ url: PET.VARIETY_PAGE, data: query })
  return { ...reply, data: reply.data && { ...reply.data, list: reply.data.list?.map(readVariety) } }
}

/** Answers one list, or a list for each top-level number of the dictionary `pet_catatory_outline`. */
export const getCategoriesWithKnowledge = (level?: number) =>
  request<KnowledgeCategory[] | Record<string, KnowledgeCategory[]>>({
    url: PET.CATEGORY_WITH_KNOWLEDGE,
    data: { level: level || undefined },
  })

/** One page of the pets that a space may take in. The answer is a plain list; some of them may live elsewhere. */
export const listPetsForBinding = (
  query: PageQuery & { spaceId: number | string | null; name?: string; catatoryId?: number | string },
) => request<PetRecord[]>({ url: PET.GET_PET_FORBIND, data: query })

/** The photo of a pet or plant, or what stands in for it. */
export const pictureOf = ({ avatar, avatarUrl }: Pick<PetRecord, 'avatar' | 'avatarUrl'>): string =>
  $staticUrl(avatar) || $staticUrl(avatarUrl)

/** How old a pet is in years and months. The day of the month does not count. */
export function ageOf(birthday: Time): string {
  const born = parseTime(birthday)
  if (!born) return '未知'
  const now = new Date()
  const months = Math.max(0, 12 * (now.getFullYear() - born.getFullYear()) + now.getMonth() - born.getMonth())
  const [years, rest] = [Math.floor(months / 12), months % 12]
  return (years ? `${years}岁` : '') + (rest || !years ? `${rest}个月` : '')
}
