import { CATEGORY, LIFE } from '../general/codes'

/** The kind of a pet, as far as the small drawings in the app distinguish it. */
export type PetKind = 'cat' | 'dog' | 'rabbit' | 'hamster' | 'bird' | 'fish' | 'shrimp' | 'turtle' | 'lizard' | 'plant'

/** The kind of pet for each category id. */
const KINDS: Record<string, PetKind> = {
  [CATEGORY.FISH]: 'fish',
  [CATEGORY.SHRIMPS]: 'shrimp',
  [CATEGORY.TURTLES]: 'turtle',
  [CATEGORY.LIZARDS]: 'lizard',
  [CATEGORY.CATS]: 'cat',
  [CATEGORY.DOGS]: 'dog',
  [CATEGORY.RABBITS]: 'rabbit',
  [CATEGORY.HAMSTERS]: 'hamster',
  [CATEGORY.BIRDS]: 'bird',
}

interface PetCategory {
  type?: number
  catatoryId?: string | number
}
/** Returns the kind of a pet, or undefined if its category is unknown. */
export const findPetKind = ({ type, catatoryId }: PetCategory): PetKind | undefined =>
  type === LIFE.PLANT ? 'plant' : KINDS[String(catatoryId)]
