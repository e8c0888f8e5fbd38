import type { PetRecord } from '../../../data/pets/pet'
import { formatDate, parseTime } from '../../../data/general/time-labels'

/** Converts a stored date into the form YYYY-MM-DD. Returns undefined for an invalid date. */
const toDayText = (date: string | undefined) => (parseTime(date) ? formatDate(date) : undefined)

/**
 * Returns the fields of a pet that the form doesn't show. They must be sent with every change, because the backend
 * would clear them otherwise. Some of them only exist for cats and dogs.
 */
export function getFieldsOutsideForm(pet: PetRecord, categoryName = ''): Partial<PetRecord> {
  const { sex, weight, isNeutered, foodBrand, creator } = pet
  const commonFields = { sex: sex || undefined, birthday: toDayText(pet.birthday), weight: Number(weight) || undefined }
  if (!/[猫狗]/.test(categoryName)) return commonFields
  return {
    ...commonFields,
    isNeutered: isNeutered ?? undefined,
    neuteredDate: isNeutered === 1 ? toDayText(pet.neuteredDate) : undefined,
    foodBrand: foodBrand?.trim() || undefined,
    creator: creator ? String(creator).trim() : undefined,
  }
}
