import { LIFE } from '../../../data/general/codes'
import type { CategoryRecord, PetRecord, VarietyRecord } from '../../../data/pets/pet'
import type { PetFieldValues } from '../usePetForm'

/** What the user has entered for a new pet. Stored on the phone until the pet is created. */
export interface PetDraft {
  type: PetRecord['type']
  category: CategoryRecord | null
  breed: VarietyRecord | null
  name: string
  avatar: string
  /** The path of the chosen photo on the phone. After the upload, `avatar` is its URL. */
  photo: string
  /** Whether the backend draws a cartoon picture of the pet. */
  isCartoon: 0 | 1
  feature: string
  /** The values of the additional fields that the category has. */
  answers: PetFieldValues | null
  /** The space in which the pet will live. */
  home: SpaceDraft
}

/** The space for a new pet. It is an existing one, or a new one that is created together with the pet. */
interface SpaceDraft {
  mode: 'select' | 'create'
  spaceId: number | null
  templateId: number | null
  spaceName: string
  /**
   * The id of the space that was created for this pet, and of the pet's breed. If creating the pet then fails, the next
   * attempt uses the same space.
   */
  made?: { id: number; breedId: number }
}

export const createPetDraft = (): PetDraft => ({
  type: LIFE.ANIMAL,
  category: null,
  breed: null,
  name: '',
  avatar: '',
  photo: '',
  isCartoon: 1,
  feature: '',
  answers: null,
  home: { mode: 'select', spaceId: null, templateId: null, spaceName: '' },
})
