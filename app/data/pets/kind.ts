import { CATEGORY, LIFE } from '../general/codes'

/** What a pet looks like, as far as small drawings tell. */
export type PetKind = 'cat' | 'dog' | 'rabbit' | 'hamster' | 'bird' | 'fish' | 'shrimp' | 'turtle' | 'lizard' | 'plant'

/** By category. */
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

/** None for a category that is not known here. */
export const kindOf = ({ type, catatoryId }: { type?: number; catatoryId?: string | number }): PetKind | undefined =>
  type === LIFE.PLANT ? 'plant' : KINDS[String(catatoryId)]
