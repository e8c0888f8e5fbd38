import type { Kind } from './kinds'
import type { Lines } from './lines'
import { BIRD } from './texts/care/birds'
import { CAT, DOG } from './texts/care/furry'
import { PEOPLE } from './texts/care/people'
import { FLOWER, HERB, PLANT, SUCCULENT, WATER_PLANT } from './texts/care/plants'
import { GECKO, LIZARD, TURTLE } from './texts/care/reptiles'
import { HAMSTER, RABBIT } from './texts/care/small'
import { FISH, SHRIMP, SNAIL } from './texts/care/tank'

/*
 * First aid and common questions. Nobody here can examine an animal, and the texts never sound as if somebody had. What
 * comes first is what has to be done first. A line without a sign tells what one can do oneself; `!` and `+` mark what
 * only a vet can do: `!` at once, `+` soon. `## eyes~瞎|看不见` stands in the place of `## eyes` for whoever says it like
 * that, and `## any~掉出来` whatever else the message is about: nobody in a panic has to look for the line that is meant.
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
  snail: SNAIL,
  leaf: PLANT,
  succulent: SUCCULENT,
  flower: FLOWER,
  herb: HERB,
  lotus: WATER_PLANT,
}

/** What somebody needs to know first who has never kept one, and what it is about. */
const BASICS = { feeding: '吃的', watering: '浇水', waterChange: '换水', sun: '光照', warmth: '冷暖', litter: '清洁' }
const MANY = 3
for (const lines of Object.values(CARE))
  lines.basics = Object.entries(BASICS)
    .flatMap(([topic, name]) => lines[topic]?.slice(0, 1).map((line) => `${name}：${line}`) ?? [])
    .slice(0, MANY)

export interface Advice {
  text: string
  /** Some of it only a vet can do. */
  needsVet: boolean
  /** It says itself that there is no time to lose. */
  isUrgent: boolean
}

/** Whether there is something to say to a concern that this kind can have. */
export const hasAdvice = (kind: Kind, concern: string) => !!(PEOPLE[concern] ?? CARE[kind][concern])

/** Whether a topic with words is meant for a message. */
const fits = (concern: string, text: string) => (topic: string) => {
  const [about, words] = topic.split('~')
  const isAbout = about === concern || (about === 'any' && !(concern in PEOPLE))
  return isAbout && !!words && new RegExp(words, 'i').test(text)
}

/** Whether there is advice for a person's concern as just this message tells of it. */
export const isSpecial = (concern: string, text = '') => Object.keys(PEOPLE).some(fits(concern, text))

/** What to do about a concern, as a message tells of it; undefined when this kind cannot have it. */
export function adviceFor(kind: Kind, concern: string, text = ''): Advice | undefined {
  const all: Lines = { ...CARE[kind], ...PEOPLE }
  const lines = all[Object.keys(all).find(fits(concern, text)) ?? concern]
  return (
    lines && {
      text: lines.map((line) => line.replace(/^[!+] /, '')).join('\n'),
      needsVet: lines.some((line) => /^[!+] /.test(line)),
      isUrgent: lines[0]!.startsWith('! '),
    }
  )
}
