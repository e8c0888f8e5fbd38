import { API_ENDPOINTS } from '../services/endpoints'
import type { PageQuery, PageResult } from '../services/reply'
import { request } from '../services/request'
import { checkPage } from './page-query'

/** A pet, or a plant as `type` 2. */
export interface PetRecord {
  id: number
  name: string
  type: 1 | 2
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
  /** Stands in for an empty `avatar`. */
  avatarUrl?: string
  feature?: string
  isCartoon?: 0 | 1
  cartoonImg?: string
  /** 1 while the cartoon picture is being made. */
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
  type: 1 | 2
  imgUrl: string
}

export interface VarietyRecord {
  id: number
  name: string
  catatoryId: number
  catatoryName?: string
  imgUrl?: string
}

/** A category with its entries in the breed knowledge base; one with a `parentId` stands below that category. */
export interface KnowledgeCategory extends CategoryRecord {
  parentId?: number | null
}

export interface PetQuery extends PageQuery {
  name?: string
  catatoryId?: number | null
  type?: 1 | 2 | null
  varietyId?: number | null
  sex?: number | null
}

export const getPet = (id: number | string) => request<PetRecord>({ url: API_ENDPOINTS.PET.GET, data: { id } })

export async function getPetPage(query: PetQuery) {
  checkPage(query)
  const { pageNo, pageSize, name, catatoryId, type, varietyId, sex } = query
  const data = { pageNo, pageSize, name: name || undefined, catatoryId, type, varietyId, sex }
  return request<PageResult<PetRecord>>({ url: API_ENDPOINTS.PET.PAGE, data })
}

export async function getPetCategoryPage(query: PageQuery & { type?: 1 | 2; spaceTemplateId?: number }) {
  checkPage(query)
  return request<PageResult<CategoryRecord>>({ url: API_ENDPOINTS.PET.CATEGORY_PAGE, data: query })
}

export async function getPetVarietyPage(
  query: PageQuery & { catatoryId?: number; name?: string; isAllStatus?: boolean },
) {
  checkPage(query)
  return request<PageResult<VarietyRecord>>({ url: API_ENDPOINTS.PET.VARIETY_PAGE, data: query })
}

/** Answers one list, or a list for each top-level number of the dictionary `pet_catatory_outline`. */
export const getCategoriesWithKnowledge = (level?: number) =>
  request<KnowledgeCategory[] | Record<string, KnowledgeCategory[]>>({
    url: API_ENDPOINTS.PET.CATEGORY_WITH_KNOWLEDGE,
    data: { level: level || undefined },
  })

/** One page of the pets that a space may take in. The answer is a plain list; some of them may live elsewhere. */
export const listPetsForBinding = (
  query: PageQuery & { spaceId: number | string | null; name?: string; catatoryId?: number | string },
) => request<PetRecord[]>({ url: API_ENDPOINTS.PET.GET_PET_FORBIND, data: query })
