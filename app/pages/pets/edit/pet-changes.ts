import type { PetRecord } from '../../../data/pets/pet'
import type { PetAnswers } from '../usePetForm'

interface PetParts {
  name: string
  catatoryId: number
  varietyId: number
  avatar: string
  feature: string
}

/** A pet with what the user is changing of it. The phone keeps it until it is saved or given up. */
export interface PetChanges extends PetParts {
  /** A new photo, until the backend has it. */
  photo: string
  answers: PetAnswers | null
  /** The pet as the backend last told of it; null before it has. */
  known: PetParts | null
}

export const noChanges = (): PetChanges => ({
  name: '',
  catatoryId: 0,
  varietyId: 0,
  avatar: '',
  feature: '',
  photo: '',
  answers: null,
  known: null,
})

const changedParts = (pet: PetChanges) =>
  pet.known ? (Object.keys(pet.known) as (keyof PetParts)[]).filter((part) => pet[part] !== pet.known![part]) : []

export const isChanged = (pet: PetChanges): boolean => !!(changedParts(pet).length || pet.photo || pet.answers)

/** What the record is to hold. */
export const partsOf = ({ photo: _, answers: __, known: ___, ...parts }: PetChanges): PetParts => parts

/** Takes the newest record; what the user has changed of the pet stays. */
export function takeOver(pet: PetChanges, record: PetRecord): void {
  const { name, catatoryId, varietyId, avatar, feature } = record
  // The type sees to it that no part is left out: it would be stored as empty.
  const known: PetParts = {
    name,
    catatoryId,
    varietyId: varietyId ?? 0,
    avatar: avatar ?? '',
    feature: feature ?? '',
  }
  const own: Partial<PetParts> = Object.fromEntries(changedParts(pet).map((part) => [part, pet[part]]))
  const now: PetParts & Pick<PetChanges, 'known'> = { ...known, ...own, known }
  Object.assign(pet, now)
}
