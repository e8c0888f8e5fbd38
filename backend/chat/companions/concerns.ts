import { hasAdvice } from './health'
import type { Kind } from './kinds'
import { learn, type Reader, type Reading } from './likeness'
import type { Matter } from './matters'
import { CRISIS, LAUGHING, plain, waterDegreesIn } from './signs'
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

/** So many messages are read as one. */
const TOGETHER = 7

let read: Reader | undefined
let learning: Promise<void> | undefined

/** Has to be done before anything is understood. Takes a second or two the first time, and lets others have their turns. */
export const learnConcerns = () =>
  (learning ??= learn(
    Object.entries({ ...IN_NEED, ...ILLNESS, ...CARE, ...TALK, talk: [...TALK.talk!, ...inARow(TALK.talk!)] }).flatMap(
      ([subject, lines = []]) => [...lines, ...called(lines)].map((line) => [subject, plain(line)] as const),
    ),
    SENSES,
  ).then((reader) => void (read = reader)))

/** Who calls a companion by its name, which has become ＿, need not tell of its illness. */
const called = (lines: string[]) => lines.filter((_, place) => place % 4 === 0).map((line) => `＿${line}`)

/** Messages that were written one after the other look different from one alone, and are still small talk. */
function inARow(lines: string[]): string[] {
  const part = Math.floor(lines.length / TOGETHER)
  return lines
    .slice(0, part)
    .map((_, place) => Array.from({ length: TOGETHER }, (_, row) => lines[row * part + place]).join('，'))
}

/**
 * How much harm an answer (line) does when the truth is another (column): 1 is odd, 5 leads astray, of 20 somebody may
 * die. Advice on just the right topic does none; its line tells of advice on another one. Nobody knows the truth, only
 * how likely each is: the answer is given that does the least harm to be expected.
 */
const [TRUTHS, ...ANSWERS] = `
          talk  question   ill  dying  unwell  danger  crisis  grief
talk         0         4     8     20       1      25      30      8
puzzled    2.5         3     4     12       2      12      15      4
whose        4         3     3      6     1.5      12      15      6
worried      6         5     6     10       4       4       4      5
unclear      5         3   1.5      3       5      14      20      6
question     3         3     5     15       4      20      25      8
ill          5         3     2      5       5      14      20      8
dying        6         4     2    2.5       6      10      20     10
danger       8         8     6      6       4       2       5     10
crisis      10        10    10     10       8       5       0      6
grief        6         6     8     15       6      20      20      0`
  .trim()
  .split('\n')
  .map((line) => line.trim().split(/ +/)) as [string[], ...string[][]]
const HARM = new Map(ANSWERS.map(([answer, ...harms]) => [answer!, harms.map(Number)]))
/** Answers that are no advice. */
const UNSURE = ['talk', 'puzzled', 'whose', 'worried', 'unclear']

/** What an animal may die of within hours. */
const DEADLY = new Set(
  `dying cpr collapse breathing choking drowned heat chilled poisoned swallowed allergy fell bleeding snake burnt urine
  bloat prolapse gasping hotWater jumped lying`.split(/\s+/),
)
export const isDeadly = (concern?: Concern) => DEADLY.has(concern ?? '')

function truthOf(subject: string): string {
  if (subject in IN_NEED) return ['crisis', 'grief'].includes(subject) ? subject : 'danger'
  if (subject in ILLNESS) return isDeadly(subject) ? 'dying' : 'ill'
  if (subject in CARE) return 'question'
  return ['userIll', 'worry'].includes(subject) ? 'unwell' : 'talk'
}

/** They lie cold and stiff when it is too cold for them, and may well live. */
const GOES_STIFF: Kind[] = ['hamster', 'turtle', 'gecko', 'lizard']

/** Who finds an animal stiff in the morning mourns it, unless it may only have to be warmed. */
const topicOf = (subject: string, kinds: Kind[]): Concern =>
  subject === 'stiff' ? (kinds.some((kind) => GOES_STIFF.includes(kind)) ? 'chilled' : 'grief') : subject

/** The answer that does the least harm, whatever a message may be about. */
function leastHarm(reading: Reading, kinds: Kind[]): Concern {
  const shares = TRUTHS.map(() => 0)
  const topics = new Map<Concern, number>()
  for (const [subject, share] of reading) {
    const topic = topicOf(subject, kinds)
    const isTalk = topic in TALK
    // A fish does not limp.
    if (!isTalk && !kinds.some((kind) => canHave(kind, topic))) continue
    const truth = truthOf(topic)
    shares[TRUTHS.indexOf(truth)]! += share
    if (!isTalk) topics.set(topic, (topics.get(topic) ?? 0) + share)
  }
  const expected = (answer: string) => HARM.get(answer)!.reduce((sum, harm, truth) => sum + harm * shares[truth]!, 0)
  const answers = UNSURE.map((answer): [Concern, number] => [answer, expected(answer)])
  // Advice does no harm where it is on the right topic.
  for (const [topic, share] of topics) {
    const truth = truthOf(topic)
    answers.push([topic, expected(truth) - share * HARM.get(truth)![TRUTHS.indexOf(truth)]!])
  }
  return answers.reduce((best, one) => (one[1] < best[1] ? one : best))[0]
}

/** ℃ in which hardly a fish lives for long. */
const TOO_WARM = 31
const TOO_COLD = 14
const TEMPERATURE = ['hotWater', 'coldWater', 'warmth']

const joined = (texts: string[]) => plain(texts.slice(-TOGETHER).join('，'))

/** Whether messages, read as one, are small talk. */
export const isChat = (texts: string[], kinds: Kind[]) => leastHarm(read!(joined(texts)), kinds) === 'talk'

/** Somebody may be in danger, and not only mourn. */
const isAlarm = (concern: Concern) => concern === 'worried' || (isOfPeople(concern) && concern !== 'grief')

/** Words that tell of films, too, tell of nobody's need in what reads like small talk. */
const LIKELY_TALK = 0.6
const isCrisis = (text: string, reading: Reading) =>
  CRISIS.test(text) && !reading.some(([subject, share]) => subject === 'talk' && share > LIKELY_TALK)

/** What a message wants help with. Who is in need often tells it bit by bit, so what was said before may add to it. */
export function concernIn(text: string, kinds: Kind[], before: string[] = []): Understood {
  const reading = read!(plain(text))
  let concern = leastHarm(reading, kinds)
  const isExplicit = isCrisis(plain(text), reading)
  if (isExplicit && (concern === 'worried' || !isAlarm(concern))) concern = 'crisis'
  if (concern === 'crisis' && LAUGHING.test(text)) return { concern: 'worried' }
  const degrees = waterDegreesIn(text)
  if (degrees && TEMPERATURE.includes(concern))
    return { concern: degrees >= TOO_WARM ? 'hotWater' : degrees <= TOO_COLD ? 'coldWater' : 'warmth' }
  if (before.length && !isExplicit) {
    const together = read!(joined([...before, text]))
    if (isUnsure(concern) && isAlarm(leastHarm(together, kinds))) return { concern: 'worried' }
    // Amid small talk it takes more to alarm anybody; so he is only asked.
    const shares = new Map(together)
    const both = reading.map(([subject, share]): Reading[number] => [subject, (share + shares.get(subject)!) / 2])
    if (isAlarm(concern) && isUnsure(leastHarm(both, kinds))) return { concern: 'puzzled' }
  }
  return concern === 'talk' ? moodOf(reading) : { concern }
}

function moodOf(reading: Reading): Understood {
  const [mood] = reading.find(([subject]) => subject in TALK)!
  return ['talk', 'asked'].includes(mood) ? {} : { mood: mood as Matter }
}

/** Whether a kind has something to say to a concern. */
export const canHave = (kind: Kind, concern: Concern) =>
  ['crisis', 'grief', 'edible'].includes(concern) || hasAdvice(kind, concern)

/** Whether there is a concern at all nobody knows, or there is none. */
export const isUnsure = (concern = 'talk') => ['talk', 'puzzled', 'whose'].includes(concern)
/** The same, or nobody knows which. */
export const isOpen = (concern?: Concern) => isUnsure(concern) || concern === 'unclear'

/** Whether it is a person who is in need. */
export const isOfPeople = (concern: Concern) => concern in IN_NEED

/** Whether it is what everybody asks, and nobody is in need. */
export const isQuestion = (concern: Concern) => concern in CARE
