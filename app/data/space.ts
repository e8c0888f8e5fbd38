import type { BindingType } from './codes'
import { API_ENDPOINTS } from '../services/endpoints'
import type { PageQuery } from '../services/reply'
import { request } from '../services/request'
import { checkPage } from './page-query'

/** Kinds of space, and of the pets that live there. */
export type SpaceKind = 1 | 2

/** One of the latest readings shown with a space. */
export interface SpaceReading {
  property: string
  propertyName?: string
  value?: unknown
  unit?: string
  type?: string
  state?: string | { value: string }
  deviceId?: string
}

/** One habitat: a tank, a terrarium, a cage, a balcony. */
export interface SpaceRecord {
  id: number
  name: string
  description?: string
  type: SpaceKind
  catatoryId: number
  catatoryName: string
  spaceTemplateId: number | null
  spaceTemplateName?: string
  /** The cover; equal to `defaultSpaceImg` when the owner has chosen none. */
  spaceImag: string
  defaultSpaceImg: string
  /** A cut-out animal, drawn over the cover and draggable there. */
  spaceCartoonImag: string
  isFavorite: 0 | 1
  isInvited: boolean
  /** User id of the owner. */
  creator: string | number
  viewMode?: 'cartoon' | 'real'
  isAllOffline: boolean
  deviceCount?: number
  /** Every entry is null while all devices are offline; empty without devices. */
  topicProp: (SpaceReading | null)[]
  createTime: number | string
}

/** Something bound to a space. Which fields are set depends on `objectType`. */
export interface SpaceBinding {
  objectType: BindingType
  objectId: string | number
  objectName: string
  objectIcon?: string
  productId?: string
  cartoonImg?: string
  avatar?: string
  varietyName?: string
  catatoryName?: string
  sex?: number
  birthday?: string
}

export interface SpaceTemplate {
  id: number
  name: string
}

/** The user's own spaces, without those that others share; a plain list. */
export async function getMySpacePage(query: PageQuery & { type?: SpaceKind }) {
  checkPage(query)
  return request<SpaceRecord[]>({ url: API_ENDPOINTS.PET_SPACE.GET_MY_SPACE, data: query })
}

/** Everything that is bound to a space: pets, devices and products. */
export async function getSpaceDevices(spaceId: number | string) {
  if (!spaceId) throw new Error('spaceId 参数必需')
  return request<SpaceBinding[]>({ url: API_ENDPOINTS.PET_SPACE.GET_BIND, data: { spaceId } })
}
