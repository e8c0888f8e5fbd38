import type { Kind } from './kinds'
import type { Lines } from './lines'
import { BIRD } from './texts/care/birds'
import { CAT, DOG } from './texts/care/furry'
import { PEOPLE } from './texts/care/people'
import { FLOWER, HERB, PLANT, SUCCULENT, WATER_PLANT } from './texts/care/plants'
import { GECKO, LIZARD, TURTLE } from './texts/care/reptiles'
import { HAMSTER, RABBIT } from './texts/care/small'
import { FISH, SHRIMP } from './texts/care/tank'

/*
 * First aid and common questions. Nobody here can examine an animal, and the texts never sound as if somebody had. What
 * comes first is what has to be done first. A line without a sign tells what one can do oneself; `!` and `+` mark what
 * only a vet can do: `!` at once, `+` soon.
 */
const CARE: Record<Kind, Lines> = {
  cat: CAT,
  dog: DOG,
  rabbit: RABBIT,
  hamster: HAMSTER,
  bird: BIRD,
  turtle: TURTLE,
  gecko: GECKO,
  lizard: LIZARD,
  fish: FISH,
  shrimp: SHRIMP,
  snail: SHRIMP,
  leaf: PLANT,
  succulent: SUCCULENT,
  flower: FLOWER,
  herb: HERB,
  lotus: WATER_PLANT,
}

export interface Advice {
  text: string
  /** Some of it only a vet can do. */
  needsVet: boolean
  /** It says itself that there is no time to lose. */
  isUrgent: boolean
}

/** What to do about a concern; undefined when this kind cannot have it. `more` belongs to just this message. */
export function adviceFor(kind: Kind, concern: string, more?: string): Advice | undefined {
  const lines = PEOPLE[concern] ?? CARE[kind][concern]
  return (
    lines && {
      text: [...lines.map((line) => line.replace(/^[!+] /, '')), ...(more ? [more] : [])].join('\n'),
      needsVet: lines.some((line) => /^[!+] /.test(line)),
      isUrgent: lines[0]!.startsWith('! '),
    }
  )
}
