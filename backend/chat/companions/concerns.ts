import { hasAdvice } from './health'
import { anotherIn, type Kind, tendedIn } from './kinds'
import { learn, type Reader, type Reading } from './likeness'
import type { Lines } from './lines'
import type { Matter } from './matters'
import { LIVE_WATER, plain, waterDegreesIn } from './signs'
import { CARE } from './texts/examples/care'
import { DAY } from './texts/examples/day'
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
/** What small talk is about. */
let readDay: Reader | undefined
let learning: Promise<void> | undefined

/** Has to be done before anything is understood. Takes two or three seconds the first time, and lets others have their turns. */
export const learnConcerns = () => (learning ??= learnAll())

async function learnAll() {
  const small = [TALK.talk!, ...Object.values(DAY)].flat() as string[]
  read = await learnFrom({ ...IN_NEED, ...ILLNESS, ...CARE, ...TALK, talk: [...small, ...inARow(small)] })
  readDay = await learnFrom({ ...DAY, talk: [...TALK.talk!, ...TALK.asked!] })
}

const learnFrom = (examples: Lines) =>
  learn(
    Object.entries(examples).flatMap(([subject, lines = []]) =>
      [...lines, ...called(lines)].map((line) => [subject, plain(line)] as const),
    ),
    SENSES,
  )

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
 * Nobody can be sure what a message is about. The examples only tell how likely each truth is (columns), and this table
 * how much harm each answer (lines) does if it is the truth: 1 is odd, 5 leads astray, of 20 somebody may die. The
 * answer is given that does the least harm to be expected. Advice on just the right topic does none; its line tells of
 * advice on another one.
 *
 * So what may be a crisis, or else nothing, is small talk up to one chance in four; up to one in three a companion asks
 * how the user is (`puzzled`), up to three in four it listens and names help in passing (`worried`); then it insists.
 * Whoever wants fewer needless questions raises `MOSTLY_TALK`, and misses more people in need.
 */
const [TRUTHS, ...ANSWERS] = `
          talk  question   ill  dying  unwell  danger  crisis  grief
talk         0         4     8     20       1      25      30      12
puzzled    2.5         3     4     12       2      12      15       6
whose        4         3     3      6     1.5      12      15       8
worried      6         5     6     12       4       4     3.5      5
unclear      5         3   1.5      3       5      14      20      6
question     3         3     5     15       4      20      25      8
ill          5         3     2      5       5      14      20      8
dying        6         4     2    2.5       6      10      20     10
danger       8         8     6      6       4       2       6     10
crisis      10        10    10     10       8       5       0      6
grief        8         6     8     15       6      20      20      0`
  .trim()
  .split('\n')
  .map((line) => line.trim().split(/ +/)) as [string[], ...string[][]]
const HARM = new Map(ANSWERS.map(([answer, ...harms]) => [answer!, harms.map(Number)]))
/** So much more of what people say is small talk than of the examples, and the more so amid small talk. */
const MOSTLY_TALK = 2
const AMID_TALK = 6
/** Answers that are no advice. */
const UNSURE = ['talk', 'puzzled', 'whose', 'worried', 'unclear']

/** What an animal may die of within hours. */
const DEADLY = new Set(
  `dying cpr unconscious collapse breathing choking drowned heat chilled poisoned swallowed allergy fell bleeding snake
  burnt urine bloat prolapse gasping hotWater jumped lying`.split(/\s+/),
)
export const isDeadly = (concern?: Concern) => DEADLY.has(concern ?? '')

function truthOf(subject: string): string {
  if (subject in IN_NEED) return ['crisis', 'grief'].includes(subject) ? subject : 'danger'
  if (subject in ILLNESS) return isDeadly(subject) ? 'dying' : 'ill'
  if (subject in CARE) return 'question'
  return ['userIll', 'worry', 'sad', 'afraid'].includes(subject) ? 'unwell' : 'talk'
}

/** They lie cold and stiff when it is too cold for them, and may well live. */
const GOES_STIFF: Kind[] = ['hamster', 'turtle', 'gecko', 'lizard']

/** Who finds an animal stiff in the morning mourns it, unless it may only have to be warmed. */
export const topicOf = (subject: string, kinds: Kind[]): Concern =>
  subject === 'stiff' ? (kinds.some((kind) => GOES_STIFF.includes(kind)) ? 'chilled' : 'grief') : subject

/** The answer that does the least harm, whatever a message may be about. */
function leastHarm(reading: Reading, kinds: Kind[], isOfPerson = false, mostly = MOSTLY_TALK): Concern {
  const shares = TRUTHS.map(() => 0)
  const topics = new Map<Concern, number>()
  for (const [subject, share] of reading) {
    const topic = isOfPerson && isDeadly(subject) ? 'emergency' : topicOf(subject, kinds)
    const isTalk = topic in TALK
    // A fish does not limp.
    if (!isTalk && !kinds.some((kind) => canHave(kind, topic))) continue
    const truth = truthOf(topic)
    shares[TRUTHS.indexOf(truth)]! += truth === 'talk' ? mostly * share : share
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
const IN_WATER: Kind[] = ['fish', 'shrimp', 'snail', 'turtle']
const TEMPERATURE = ['hotWater', 'coldWater', 'warmth']

const joined = (texts: string[]) => plain(texts.slice(-TOGETHER).join('，'))

/** Somebody may be in danger, and not only mourn. */
const isAlarm = (concern: Concern) => concern === 'worried' || (isOfPeople(concern) && concern !== 'grief')

/** How much a message counts beside those before it, and how many these are: long small talk hides no emergency. */
const ALONE = 0.45
const LATELY = 3

/** What a message is about that ends a talk: harmless words mean more amid fear. */
function readWith(before: string[], text: string, alone: Reading): Reading {
  const shares = new Map(read!(joined([...before.slice(-LATELY), text])))
  return alone.map(([subject, share]) => [subject, ALONE * share + (1 - ALONE) * shares.get(subject)!])
}

/** Whether messages, read as one, are small talk. */
export const isChat = (texts: string[], kinds: Kind[]) => leastHarm(read!(joined(texts)), kinds) === 'talk'

/** What a message wants help with. Who is in need often tells it bit by bit, so what was said before may add to it. */
export function concernIn(text: string, kinds: Kind[], before: string[] = [], isOfPerson = false): Understood {
  if (LIVE_WATER.test(text) && kinds.some((kind) => IN_WATER.includes(kind))) return { concern: 'emergency' }
  const reading = read!(plain(text))
  const alone = leastHarm(reading, kinds, isOfPerson)
  const amid = before.length ? leastHarm(readWith(before, text, reading), kinds, isOfPerson) : alone
  const degrees = waterDegreesIn(text)
  if (degrees && TEMPERATURE.includes(alone))
    return { concern: degrees >= TOO_WARM ? 'hotWater' : degrees <= TOO_COLD ? 'coldWater' : 'warmth' }
  // A doubt that the messages before it confirm is none.
  if (isAlarm(amid) && alone === 'worried') return { concern: amid }
  if (isAlarm(amid) && isUnsure(alone)) return { concern: 'worried' }
  // And frightening ones mean less amid jokes.
  const concern = before.length && isUnsure(amid) ? leastHarm(reading, kinds, isOfPerson, AMID_TALK) : alone
  // What is likelier to be about something else is a mere doubt.
  if (concern === 'crisis' && !isOfPeople(reading[0]![0])) return { concern: 'worried' }
  return concern === 'talk' ? { mood: moodOf(reading) } : { concern }
}

function moodOf(reading: Reading): Matter | undefined {
  const [mood] = reading.find(([subject]) => subject in TALK)!
  return ['talk', 'asked'].includes(mood) ? undefined : (mood as Matter)
}

/** From this share on it is clear what small talk is about. */
const CLEAR = 0.5

/** What of the user's day small talk is about. What a message doesn't say itself, those before it may. */
export function dayOf(text: string, before: string[]): Matter | undefined {
  for (const told of [[text], [...before.slice(-2), text]]) {
    const [subject, share] = readDay!(joined(told))[0]!
    if (subject in DAY && share >= CLEAR) return subject as Matter
  }
  return undefined
}

/** Whom a message tells of if it is none of these kinds: another animal, or the fish tank or a plant at home. */
export function otherIn(text: string, kinds: Kind[], concern = read!(plain(text))[0]![0]): Kind | undefined {
  const tended = tendedIn(text)
  const isOwn =
    !isQuestion(concern) && !['unclear', 'poisoned'].includes(concern) && kinds.some((kind) => canHave(kind, concern))
  return anotherIn(text, kinds) ?? (tended && !isOwn && canHave(tended, concern) ? tended : undefined)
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

/** Whether advice on a concern comes before that on another one: to keep silent about it would do more harm. */
export function isGraver(concern: Concern, other: Concern): boolean {
  const [one, two] = [truthOf(concern), truthOf(other)]
  const harm = (answer: string, truth: string) => HARM.get(answer)![TRUTHS.indexOf(truth)]!
  return harm(two, one) > harm(one, two)
}

/** Whether it is what everybody asks, and nobody is in need. */
export const isQuestion = (concern: Concern) => concern in CARE
