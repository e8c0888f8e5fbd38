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
import { createRecordOnce } from '../general/create-once'
import { validatePageQuery } from '../general/page-query'
import type { PetFieldDef } from './pet-fields'
import { parseTime, type Time } from '../general/time-labels'

/** A pet of the user. A plant is a pet with `type` 2. */
export interface PetRecord {
  id: number
  name: string
  type: LifeType
  catatoryId: number
  catatoryName: string
  varietyId?: number
  varietyName?: string
  /** 1 for male, 2 for female, any other value for unknown. */
  sex?: number
  /** The day of birth in the form YYYY-MM-DD. */
  birthday?: string
  /** The weight in kilograms. */
  weight?: number | string
  avatar?: string
  /** The URL of the breed's picture, which is shown if `avatar` is empty. */
  avatarUrl?: string
  feature?: string
  isCartoon?: 0 | 1
  cartoonImg?: string
  /** `CARTOON_STATUS.DRAWING` while the cartoon picture is being made. */
  cartoonStatus?: number
  /** Null if the pet does not belong to a space. */
  spaceId: number | null
  spaceTemplateId?: number | null
  deviceIds?: string[]
  /** The values of additional form fields, which depend on the category. The keys are the field codes. */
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
  /** Other names of the breed. Most breeds have only some of these fields. */
  alias?: string
  aliasName?: string
  otherName?: string
  enName?: string
  py?: string
  pinyin?: string
  tags?: string[]
  tagList?: string[]
  /** May contain tags, each after a "#". */
  description?: string
  /**
   * Name of the backend's table that contains the document about this breed. Usually missing, because most documents
   * are in the table that `KnowledgeCategory.knowledge` names.
   */
  parentTable?: string
}

/** A breed as the backend returns it. Some backends use other names for the same fields. */
type ServerVariety = VarietyRecord & {
  varietyId?: number
  categoryId?: number
  categoryName?: string
  knowledge?: string
}
function toVarietyRecord(serverBreed: ServerVariety): VarietyRecord {
  const { varietyId, categoryId, categoryName, knowledge, ...breed } = serverBreed
  return {
    ...breed,
    id: breed.id ?? varietyId,
    catatoryId: breed.catatoryId ?? categoryId,
    catatoryName: breed.catatoryName ?? categoryName,
    parentTable: breed.parentTable ?? knowledge,
  }
}

/** A category of the breed handbook. If it has a `parentId`, it belongs to the category with that id. */
export interface KnowledgeCategory extends CategoryRecord {
  parentId?: number | null
  /**
   * Name of the backend's table with the documents about the breeds of this category. A request for such a document
   * sends this name as `parentTable`.
   */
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

/** The fields that are sent to create a pet. */
export type NewPet = Pick<PetRecord, 'catatoryId' | 'type' | 'name'> & { varietyId: number } & Partial<
    Pick<PetRecord, 'isCartoon' | 'sex' | 'weight' | 'spaceId' | 'avatar' | 'feature' | 'fields'>
  >

/** Creates a pet and returns its id. If the connection breaks and the user tries again, no second pet is created. */
export async function createPet(pet: NewPet): Promise<ApiResponse<number>> {
  for (const name of ['catatoryId', 'type', 'varietyId', 'name'] as const) {
    if (!pet[name]) throw new Error(`${name} 参数必需`)
  }
  const { name, type, catatoryId, varietyId, avatar = '', spaceId = null } = pet
  const reply = await createRecordOnce({
    kind: 'pet',
    record: pet,
    sendCreateRequest: () => request<number>({ url: PET.CREATE, method: 'POST', data: pet }),
    loadExistingRecords: () => getPetPage({ pageNo: 1, pageSize: 100, name, type, catatoryId, varietyId }),
    isDuplicate: (existingPet) =>
      existingPet.name === name && (existingPet.avatar ?? '') === avatar && (existingPet.spaceId ?? null) === spaceId,
  })
  if (hasSucceeded(reply)) updatePetCounter(type, 1)
  return reply
}

/** Changes the given fields of a pet. `fields` is replaced as a whole. */
export const updatePet = (changes: Partial<PetRecord> & { id: number | string }) =>
  request({ url: PET.UPDATE, method: 'PUT', data: changes })

/** Deletes a pet with its albums and growth records. */
export async function deletePet({ id, type }: Pick<PetRecord, 'id' | 'type'>) {
  const reply = await treatGoneAsDeleted(request({ url: fillPath(PET.DELETE, { id }), method: 'DELETE' }))
  if (hasSucceeded(reply)) updatePetCounter(type, -1)
  return reply
}

/**
 * Changes the stored number of pets or plants, so that the home page and the user's own page show the new number at
 * once.
 */
function updatePetCounter(petType: PetRecord['type'], change: 1 | -1): void {
  const name = petType === LIFE.PLANT ? 'plantCount' : 'petCount'
  globalDataStore.updateData({ [name]: Math.max(0, globalDataStore.getData()[name] + change) })
}

/** Requests the definitions of the additional form fields for the pets of a category. */
export const listPetFormFields = (categoryId: number) =>
  request<PetFieldDef[]>({ url: PET.FORM_FIELD, data: { catatoryId: categoryId } })

/** Requests one page of the user's pets. */
export async function getPetPage(query: PetQuery): Promise<ApiResponse<PageResult<PetRecord>>> {
  validatePageQuery(query)
  const { pageNo, pageSize, name, catatoryId, type, varietyId, sex } = query
  const data = { pageNo, pageSize, name: name || undefined, catatoryId, type, varietyId, sex }
  return request<PageResult<PetRecord>>({ url: PET.PAGE, data })
}

interface CategoryQuery extends PageQuery {
  type?: LifeType
  spaceTemplateId?: number
}
export async function getPetCategoryPage(query: CategoryQuery): Promise<ApiResponse<PageResult<CategoryRecord>>> {
  validatePageQuery(query)
  return request<PageResult<CategoryRecord>>({ url: PET.CATEGORY_PAGE, data: query })
}

interface BreedQuery extends PageQuery {
  catatoryId?: number
  name?: string
  isAllStatus?: boolean
}
/** Requests one page of the breeds of a category. */
export async function getPetVarietyPage(query: BreedQuery): Promise<ApiResponse<PageResult<VarietyRecord>>> {
  validatePageQuery(query)
  const reply = await request<PageResult<ServerVariety>>({ url: PET.VARIETY_PAGE, data: query })
  return { ...reply, data: reply.data && { ...reply.data, list: reply.data.list?.map(toVarietyRecord) } }
}

/**
 * Requests the categories of pets whose breeds the handbook describes. The reply is either one list of categories, or
 * an object with a list for each section of the handbook. The keys of this object are values of the dictionary
 * `pet_catatory_outline`.
 */
export const getCategoriesWithKnowledge = (categoryLevel?: number) =>
  request<KnowledgeCategory[] | Record<string, KnowledgeCategory[]>>({
    url: PET.CATEGORY_WITH_KNOWLEDGE,
    data: { level: categoryLevel || undefined },
  })

interface PetsToAddQuery extends PageQuery {
  spaceId: number | string | null
  name?: string
  catatoryId?: number | string
}
/**
 * Requests one page of the pets that can be added to a space. The reply is a list without a total number. Some of the
 * pets may already belong to another space.
 */
export const listPetsToAddToSpace = (query: PetsToAddQuery) =>
  request<PetRecord[]>({ url: PET.GET_PET_FORBIND, data: query })

/** Returns the URL of a pet's photo, or of the breed's picture if there is no photo. */
export const getPetPictureUrl = ({ avatar, avatarUrl }: Pick<PetRecord, 'avatar' | 'avatarUrl'>): string =>
  $staticUrl(avatar) || $staticUrl(avatarUrl)

/** Formats the age of a pet in years and months. The day of the month is ignored. */
export function formatAge(birthday: Time): string {
  const birthTime = parseTime(birthday)
  if (!birthTime) return '未知'
  const now = new Date()
  const months = Math.max(0, 12 * (now.getFullYear() - birthTime.getFullYear()) + now.getMonth() - birthTime.getMonth())
  const [years, remainingMonths] = [Math.floor(months / 12), months % 12]
  return (years ? `${years}岁` : '') + (remainingMonths || !years ? `${remainingMonths}个月` : '')
}
