import { buildPortraitPath } from '../../backend/pets/breeds'
import type { Picture } from '../draw'
import { birdPortraits } from './birds'
import { catPortraits } from './cats'
import { dogPortraits } from './dogs'
import { fishPortraits } from './fish'
import { plantPortraits } from './plants'
import { reptilePortraits } from './reptiles'
import { smallPetPortraits } from './small-pets'

/** The portraits of all breeds, by file path. */
export const breedPortraits: Record<string, Picture> = Object.fromEntries(
  Object.entries({
    ...fishPortraits,
    ...reptilePortraits,
    ...catPortraits,
    ...dogPortraits,
    ...smallPetPortraits,
    ...birdPortraits,
    ...plantPortraits,
  }).map(([enName, portrait]) => [buildPortraitPath(enName), portrait]),
)
