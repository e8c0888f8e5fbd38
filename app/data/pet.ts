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
