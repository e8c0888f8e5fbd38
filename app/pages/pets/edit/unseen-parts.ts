import type { PetRecord } from '../../../data/pets/pet'
import { formatDate, parseTime } from '../../../data/general/time-labels'

/** The day of a date in any form that the backend has sent; nothing for what is no date. */
const dayOf = (date: string | undefined) => (parseTime(date) ? formatDate(date) : undefined)

/**
 * What a pet's record holds and the page does not show. It travels back with every change, or the backend would forget
 * it; some of it only for cats and dogs.
 */
export function unseenParts(pet: PetRecord, category = ''): Partial<PetRecord> {
  const { sex, weight, isNeutered, foodBrand, creator } = pet
  const always = { sex: sex || undefined, birthday: dayOf(pet.birthday), weight: Number(weight) || undefined }
  if (!/[猫狗]/.test(category)) return always
  return {
    ...always,
    isNeutered: isNeutered ?? undefined,
    neuteredDate: isNeutered === 1 ? dayOf(pet.neuteredDate) : undefined,
    foodBrand: foodBrand?.trim() || undefined,
    creator: creator ? String(creator).trim() : undefined,
  }
}
