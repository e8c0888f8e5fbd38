import { LIFE } from '../../../data/general/codes'
import type { CategoryRecord, PetRecord, VarietyRecord } from '../../../data/pets/pet'
import type { PetAnswers } from '../usePetForm'

/** What the user has told of a new pet so far. The phone keeps it until the pet is there. */
export interface PetDraft {
  type: PetRecord['type']
  category: CategoryRecord | null
  breed: VarietyRecord | null
  name: string
  avatar: string
  /** The photo, until the backend has it. */
  photo: string
  isCartoon: 0 | 1
  feature: string
  /** To the questions of its category. */
  answers: PetAnswers | null
  home: HomeDraft
}

/** Where the pet is to live: in a space that is there, or in one that is made for it. */
interface HomeDraft {
  mode: 'select' | 'create'
  spaceId: number | null
  templateId: number | null
  spaceName: string
  /** The space that an earlier try made before it failed, and the breed that it was made for. */
  made?: { id: number; breedId: number }
}

export const newPetDraft = (): PetDraft => ({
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
