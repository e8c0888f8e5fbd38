import type { PetRecord } from '../../../data/pets/pet'
import type { PetFieldValues } from '../usePetForm'

/** The fields of a pet that the form always shows. */
interface EditableFields {
  name: string
  catatoryId: number
  varietyId: number
  avatar: string
  feature: string
}

/** The values in the form for an existing pet. Stored on the phone until the user saves or discards the changes. */
export interface PetChanges extends EditableFields {
  /** The path of a new photo on the phone. After the upload, `avatar` is its URL. */
  photo: string
  /** The changed values of the additional fields, or null if none has changed. */
  answers: PetFieldValues | null
  /** The fields as the backend has last returned them. Null until then. */
  known: EditableFields | null
}

export const createPetChanges = (): PetChanges => ({
  name: '',
  catatoryId: 0,
  varietyId: 0,
  avatar: '',
  feature: '',
  photo: '',
  answers: null,
  known: null,
})

/** Returns the names of the fields that the user has changed. */
const getChangedFields = (pet: PetChanges) =>
  pet.known
    ? (Object.keys(pet.known) as (keyof EditableFields)[]).filter((field) => pet[field] !== pet.known![field])
    : []

export const hasPetChanges = (pet: PetChanges): boolean => !!(getChangedFields(pet).length || pet.photo || pet.answers)

/** Returns the values that the backend stores, without those that only the form needs. */
export function getEditableFields(formValues: PetChanges): EditableFields {
  const { photo: _, answers: __, known: ___, ...editableFields } = formValues
  return editableFields
}

/** Updates the form with the newest record of a pet. Fields that the user has changed keep the user's values. */
export function mergeNewestPet(formValues: PetChanges, newestPet: PetRecord): void {
  const { name, catatoryId, varietyId, avatar, feature } = newestPet
  // The type makes sure that no field is forgotten here. A missing field would be saved as empty.
  const newestFields: EditableFields = {
    name,
    catatoryId,
    varietyId: varietyId ?? 0,
    avatar: avatar ?? '',
    feature: feature ?? '',
  }
  const changedFields: Partial<EditableFields> = Object.fromEntries(
    getChangedFields(formValues).map((field) => [field, formValues[field]]),
  )
  const mergedPet: EditableFields & Pick<PetChanges, 'known'> = {
    ...newestFields,
    ...changedFields,
    known: newestFields,
  }
  Object.assign(formValues, mergedPet)
}
