import { portraitOf } from '../../backend/pets/breeds'
import type { Picture } from '../draw'
import { birds } from './birds'
import { cats } from './cats'
import { dogs } from './dogs'
import { fish } from './fish'
import { plants } from './plants'
import { reptiles } from './reptiles'
import { smallPets } from './small-pets'

/** A portrait of every breed in the handbook. */
export const species: Record<string, Picture> = Object.fromEntries(
  Object.entries({ ...fish, ...reptiles, ...cats, ...dogs, ...smallPets, ...birds, ...plants }).map(
    ([enName, portrait]) => [portraitOf(enName), portrait],
  ),
)
