/** What a pet looks like, as far as small drawings tell. */
export type PetKind = 'cat' | 'dog' | 'rabbit' | 'hamster' | 'bird' | 'fish' | 'shrimp' | 'turtle' | 'lizard' | 'plant'

/** By category. */
const KINDS: Record<string, PetKind> = {
  1: 'fish',
  2: 'shrimp',
  3: 'turtle',
  4: 'lizard',
  5: 'cat',
  6: 'dog',
  7: 'rabbit',
  8: 'hamster',
  9: 'bird',
}

/** None for a category that is not known here. */
export const kindOf = ({ type, catatoryId }: { type?: number; catatoryId?: string | number }): PetKind | undefined =>
  type === 2 ? 'plant' : KINDS[String(catatoryId)]
