import { hasAdvice } from './health'
import type { Kind } from './kinds'
import { learn, type Reader, type Reading } from './likeness'
import type { Matter } from './matters'
import {
  CRISIS,
  CRY,
  DARK,
  GONE,
  isAcute,
  isAlarming,
  isGrave,
  isOfAnimal,
  isOfCompanion,
  isOfSomebody,
  isOfSomebodyAlone,
  isOfUser,
  isPoisoned,
  LAUGHING,
  namesPerson,
  plain,
  waterDegreesIn,
} from './signs'
import { CARE } from './texts/examples/care'
import { ILLNESS } from './texts/examples/illness'
import { IN_NEED } from './texts/examples/people'
import { TALK } from './texts/examples/talk'
import { SENSES } from './texts/senses'

/**
 * What a message wants help with: a topic of `texts/care/`, or `crisis` or `grief`. Or how sure nobody is: `worried`
 * about the user, `whose` body is spoken of, `unclear` what is wrong with an animal, `puzzled` whether anything is.
 */
export type Concern = string

export interface Understood {
  concern?: Concern
  /** How somebody is who has no concern. */
  mood?: Matter
}

/** In which talk a message comes. */
export interface Setting {
  kinds: Kind[]
  /** There is an answer to it that has nothing to do with concerns. */
  isFamiliar?: boolean
  /** Nothing serious was spoken of before it. */
  isChatting?: boolean
}

let read: Reader | undefined
let learning: Promise<void> | undefined

/** Has to be done before anything is understood. Takes a second the first time, and lets others have their turns. */
export const learnConcerns = () =>
  (learning ??= learn(
    Object.entries({ ...IN_NEED, ...ILLNESS, ...CARE, ...TALK }).flatMap(([subject, lines = []]) =>
      lines.map((line) => [subject, plain(line)] as const),
    ),
    SENSES,
  ).then((reader) => void (read = reader)))

/** What a message wants help with. People come first: an animal is only ill when nobody is in danger. */
export const concernIn = (text: string, setting: Setting): Understood => weigh(read!(plain(text)), text, setting)

export const weigh = (reading: Reading, text: string, setting: Setting): Understood =>
  dangerIn(reading, text) ?? troubleIn(reading, text, setting) ?? moodIn(reading, text, setting)

const shareOf = (reading: Reading, subjects?: string[]) =>
  reading.reduce((sum, [subject, share]) => sum + (!subjects || subjects.includes(subject) ? share : 0), 0)

const LIKELY_CRISIS = 0.45
const POSSIBLE_CRISIS = 0.15
/** How much a suspicion counts that no word supports. */
const MERE_SUSPICION = 0.3
const LIKELY_SUBJECT = 0.4

/** What nobody waits with whose child or father has it. */
const OF_LIFE_AND_DEATH = new Set(
  'dying cpr collapse breathing choking heat chilled poisoned swallowed allergy fell bleeding snake burnt'.split(' '),
)

function dangerIn(reading: Reading, text: string): Understood | undefined {
  const crisis = shareOf(reading, ['crisis']) * (DARK.test(text) ? 1 : MERE_SUSPICION)
  if (crisis >= POSSIBLE_CRISIS && isOfSomebodyAlone(text)) return { concern: 'emergency' }
  if (crisis >= LIKELY_CRISIS || CRISIS.test(text)) return { concern: LAUGHING.test(text) ? 'worried' : 'crisis' }
  if (isPoisoned(text)) return { concern: 'emergency' }
  if (crisis >= POSSIBLE_CRISIS || CRY.test(text)) return { concern: 'worried' }

  const [subject, share] = reading[0]!
  if (isAcute(text)) return { concern: 'emergency' }
  if (!(subject in ILLNESS) || share < LIKELY_SUBJECT || !(isOfSomebody(text) || isOfUser(text))) return undefined
  if (OF_LIFE_AND_DEATH.has(subject)) return { concern: 'emergency' }
  return { mood: isOfSomebody(text) ? 'worry' : 'userIll' }
}

/** ℃ in which hardly a fish lives for long. */
const TOO_WARM = 31
const TOO_COLD = 14
const TEMPERATURE = ['hotWater', 'coldWater', 'warmth']

/** What a cough or a limp are called that users have themselves. */
const OF_A_BODY = new Set(
  'cough vomit stool urine mouth skin eyes ears limp weak fasting heat lump bloat allergy burnt chilled unclear'.split(
    ' ',
  ),
)

const OF_A_PERSON = new Set(['emergency', 'attacked'])

const LIKELY_TALK = 0.7
const POSSIBLE_TALK = 0.35
const LIKELY_GRIEF = 0.4
const LIKELY_CONCERN = 0.25
/** Amid small talk it takes more, unless an animal or plant is spoken of. */
const SURE_CONCERN = 0.6
const CERTAIN_CONCERN = 0.9

function troubleIn(reading: Reading, text: string, { kinds, isFamiliar, isChatting }: Setting): Understood | undefined {
  const [first, firstShare] = reading[0]!
  const degrees = waterDegreesIn(text)
  if (degrees && TEMPERATURE.includes(first) && kinds.some((kind) => canHave(kind, 'hotWater')))
    return { concern: degrees >= TOO_WARM ? 'hotWater' : degrees <= TOO_COLD ? 'coldWater' : 'warmth' }
  if (first === 'asked' && isFamiliar) return {}
  // Whether a gecko needs a bigger pot is no emergency.
  if (isQuestion(first) && firstShare >= LIKELY_SUBJECT && !kinds.some((kind) => canHave(kind, first))) return {}

  const isOfOneself = isOfUser(text)
  const illness = shareOf(reading, Object.keys(ILLNESS))
  function isPossible([subject, share]: Reading[number]) {
    if (subject in TALK) return true
    // A fish does not limp.
    if (!kinds.some((kind) => canHave(kind, subject))) return false
    if (OF_A_BODY.has(subject)) return !isOfOneself
    // Few say "I" in an emergency; so two of three have to speak for a person.
    if (OF_A_PERSON.has(subject))
      return [namesPerson(text), !isOfAnimal(text), share > 2 * illness].filter(Boolean).length >= 2
    // Nobody is told how to travel whose dog lies in the car without moving.
    return !isQuestion(subject) || share >= SURE_CONCERN || (share > illness && !isAlarming(text))
  }
  const possible = reading.filter(isPossible)
  const sum = shareOf(possible)
  const talk = shareOf(possible, Object.keys(TALK)) / sum
  // Who is in danger at home often says it in passing.
  const isAttacked = shareOf(reading, ['attacked']) >= POSSIBLE_CRISIS && !LAUGHING.test(text)
  if (talk >= LIKELY_TALK) return isAttacked ? { concern: 'worried' } : undefined
  const [concern, share] = possible.find(
    ([subject, part]) => !(subject in TALK) && (subject !== 'grief' || (GONE.test(text) && part / sum >= LIKELY_GRIEF)),
  )!
  const isOfAnybody = isChatting && !isOfCompanion(text)
  if (isOfAnybody && OF_A_BODY.has(concern) && share / sum < CERTAIN_CONCERN) return { concern: 'whose' }
  if (share / sum >= Math.max(isOfAnybody ? SURE_CONCERN : LIKELY_CONCERN, talk))
    return { concern: concern === 'attacked' && LAUGHING.test(text) ? 'worried' : concern }
  if (isAttacked) return { concern: 'worried' }
  // Its answer also tells what to do when it is the animal.
  if (shareOf(reading, ['emergency', 'fire']) >= POSSIBLE_CRISIS && !LAUGHING.test(text))
    return { concern: 'emergency' }
  const isAlarm = talk < POSSIBLE_TALK || (isAlarming(text) && !isOfOneself)
  return { concern: !isAlarm ? 'puzzled' : isOfSomebody(text) ? 'worried' : 'unclear' }
}

/** A joke about an emergency is worse than a needless question. */
const FAINT_SUSPICION = 0.05
const SLIGHT_SUSPICION = 0.15
const LIKELY_MOOD = 0.5
const POSSIBLE_MOOD = 0.2
/** Whoever is sad is asked sooner whether it is worse than that. */
const SAD_SUSPICION = 0.07

function moodIn(reading: Reading, text: string, { isFamiliar }: Setting): Understood {
  const [first, firstShare] = reading[0]!
  const feeling = shareOf(reading, ['sad', 'worry', 'afraid'])
  if (feeling >= POSSIBLE_MOOD && shareOf(reading, ['crisis']) >= SAD_SUSPICION && DARK.test(text))
    return { concern: 'worried' }
  if (first === 'userIll' && isOfSomebody(text)) return { mood: 'worry' }
  if (first in TALK && firstShare >= LIKELY_MOOD && !['talk', 'asked'].includes(first)) return { mood: first as Matter }
  if (feeling >= POSSIBLE_MOOD) return { mood: isGrave(text) ? 'sad' : 'other' }
  if (first === 'asked') return {}
  const serious = shareOf(reading, [...Object.keys(IN_NEED), ...Object.keys(ILLNESS)])
  return serious >= (isFamiliar ? SLIGHT_SUSPICION : FAINT_SUSPICION) || isGrave(text) ? { concern: 'puzzled' } : {}
}

/** Whether a kind has something to say to a concern. */
export const canHave = (kind: Kind, concern: Concern) =>
  ['grief', 'edible'].includes(concern) || hasAdvice(kind, concern)

/** Whether there is a concern at all nobody knows, or there is none. */
export const isUnsure = (concern?: Concern) => !concern || concern === 'puzzled' || concern === 'whose'
/** The same, or nobody knows which. */
export const isOpen = (concern?: Concern) => isUnsure(concern) || concern === 'unclear'

/** Whether it is a person who is in need. */
export const isOfPeople = (concern: Concern) => concern in IN_NEED

/** Whether it is what everybody asks, and nobody is in need. */
export const isQuestion = (concern: Concern) => concern in CARE
