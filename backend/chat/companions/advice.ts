import type { CompanionKind } from './kinds'
import type { LinesByTopic } from './line-picker'
import { BIRD_ADVICE } from './texts/care/birds'
import { CAT_ADVICE, DOG_ADVICE } from './texts/care/furry'
import { PERSON_ADVICE } from './texts/care/people'
import { FLOWER_ADVICE, HERB_ADVICE, PLANT_ADVICE, SUCCULENT_ADVICE, WATER_PLANT_ADVICE } from './texts/care/plants'
import { GECKO_ADVICE, LIZARD_ADVICE, TURTLE_ADVICE } from './texts/care/reptiles'
import { HAMSTER_ADVICE, RABBIT_ADVICE } from './texts/care/small'
import { FISH_ADVICE, SHRIMP_ADVICE, SNAIL_ADVICE } from './texts/care/tank'

/**
 * First aid and answers to common questions, by kind and topic. The most urgent line of each topic is first. `!` marks
 * what needs a vet at once, `+` what needs a vet soon. Users can do the other lines themselves. No text may sound as if
 * the companion had examined an animal.
 *
 * A heading can contain a pattern, so that people in a panic get only the advice for their case:
 * - `## eyes~瞎|看不见` replaces `## eyes` for messages that match the pattern.
 * - `## any~掉出来` replaces every other topic for them.
 */
const ADVICE_BY_KIND: Record<CompanionKind, LinesByTopic> = {
  cat: CAT_ADVICE,
  dog: DOG_ADVICE,
  rabbit: RABBIT_ADVICE,
  hamster: HAMSTER_ADVICE,
  bird: BIRD_ADVICE,
  turtle: TURTLE_ADVICE,
  gecko: GECKO_ADVICE,
  lizard: LIZARD_ADVICE,
  fish: FISH_ADVICE,
  shrimp: SHRIMP_ADVICE,
  snail: SNAIL_ADVICE,
  leaf: PLANT_ADVICE,
  succulent: SUCCULENT_ADVICE,
  flower: FLOWER_ADVICE,
  herb: HERB_ADVICE,
  lotus: WATER_PLANT_ADVICE,
}

/** The topics that a beginner needs to know about first, with the labels that their lines get. */
const BASIC_TOPICS = {
  feeding: '吃的',
  watering: '浇水',
  waterChange: '换水',
  sun: '光照',
  warmth: '冷暖',
  litter: '清洁',
}
const MAX_BASIC_LINES = 3
for (const lines of Object.values(ADVICE_BY_KIND))
  lines.basics = Object.entries(BASIC_TOPICS)
    .flatMap(([topic, name]) => lines[topic]?.slice(0, 1).map((line) => `${name}：${line}`) ?? [])
    .slice(0, MAX_BASIC_LINES)

export interface Advice {
  text: string
  /** True if at least one line is about a case that needs a vet. */
  needsVet: boolean
  /** True if the first line is about a case that needs a vet at once. */
  isUrgent: boolean
}

/** Whether there is advice on a topic for this kind of companion, or for people. */
export const hasAdvice = (kind: CompanionKind, helpTopic: string) =>
  !!(PERSON_ADVICE[helpTopic] ?? ADVICE_BY_KIND[kind][helpTopic])

/**
 * Creates a function that checks whether the lines below a heading are meant for this message. For example, the heading
 * `eyes~瞎|看不见` fits if the help topic is `eyes` and the text matches the pattern after `~`.
 */
const createHeadingMatcher = (helpTopic: string, text: string) => (heading: string) => {
  const [headingTopic, pattern] = heading.split('~')
  const hasSameTopic = headingTopic === helpTopic || (headingTopic === 'any' && !(helpTopic in PERSON_ADVICE))
  return hasSameTopic && !!pattern && new RegExp(pattern, 'i').test(text)
}

/**
 * Whether the advice for people has a heading whose pattern matches this message. For example, `emergency` has advice
 * of its own for messages about an accident.
 */
export const hasSpecificAdviceForPeople = (helpTopic: string, text = '') =>
  Object.keys(PERSON_ADVICE).some(createHeadingMatcher(helpTopic, text))

/**
 * Finds the advice on a topic. Prefers the advice for the exact words of the message. Returns undefined if this kind of
 * companion can't have the problem.
 */
export function findAdvice(kind: CompanionKind, helpTopic: string, text = ''): Advice | undefined {
  const linesByHeading: LinesByTopic = { ...ADVICE_BY_KIND[kind], ...PERSON_ADVICE }
  const lines = linesByHeading[Object.keys(linesByHeading).find(createHeadingMatcher(helpTopic, text)) ?? helpTopic]
  return (
    lines && {
      text: lines.map((line) => line.replace(/^[!+] /, '')).join('\n'),
      needsVet: lines.some((line) => /^[!+] /.test(line)),
      isUrgent: lines[0]!.startsWith('! '),
    }
  )
}
