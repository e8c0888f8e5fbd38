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

export const BINDING = { PET: 1, DEVICE: 2, PRODUCT: 3 } as const
export type BindingType = (typeof BINDING)[keyof typeof BINDING]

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
