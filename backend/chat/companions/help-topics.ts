import { hasAdvice } from './advice'
import { findOtherAnimal, type CompanionKind, findTankOrPlant } from './kinds'
import { trainClassifier, type Classifier, type LabelProbabilities } from './text-classifier'
import type { LinesByTopic } from './line-picker'
import type { MessageTopic } from './message-topics'
import { ELECTRIFIED_WATER_PATTERN, normalizeText, findWaterTemperature } from './word-patterns'
import { CARE_EXAMPLES } from './texts/examples/care'
import { DAILY_LIFE_EXAMPLES } from './texts/examples/day'
import { ILLNESS_EXAMPLES } from './texts/examples/illness'
import { PERSON_EXAMPLES } from './texts/examples/people'
import { SMALL_TALK_EXAMPLES } from './texts/examples/talk'
import { SYNONYM_GROUPS } from './texts/synonyms'

/**
 * The problem or question for which a message needs advice, such as `bleeding` or `feeding`. `crisis` means that the
 * user may harm themselves. If the problem is uncertain, this is one of `RESPONSES_WITHOUT_ADVICE`.
 */
export type HelpTopic = string

export interface Classification {
  helpTopic?: HelpTopic
  /** The mood of the user, or another topic of small talk, if they need no help. */
  mood?: MessageTopic
}

/** Maximum number of messages that are joined and classified as one text. */
const MAX_JOINED_MESSAGES = 7

let classifyHelpTopic: Classifier | undefined
/** Finds out which part of the user's daily life small talk is about. */
let classifyDailyLifeTopic: Classifier | undefined
let training: Promise<void> | undefined

/**
 * Trains both classifiers, which takes two or three seconds the first time. Other work continues in between. Wait for
 * this before you classify messages.
 */
export const trainTopicClassifiers = () => (training ??= trainBothClassifiers())

async function trainBothClassifiers() {
  const smallTalk = [SMALL_TALK_EXAMPLES.talk!, ...Object.values(DAILY_LIFE_EXAMPLES)].flat() as string[]
  classifyHelpTopic = await trainOnExamples({
    ...PERSON_EXAMPLES,
    ...ILLNESS_EXAMPLES,
    ...CARE_EXAMPLES,
    ...SMALL_TALK_EXAMPLES,
    talk: [...smallTalk, ...createJoinedSmallTalkExamples(smallTalk)],
  })
  classifyDailyLifeTopic = await trainOnExamples({
    ...DAILY_LIFE_EXAMPLES,
    talk: [...SMALL_TALK_EXAMPLES.talk!, ...SMALL_TALK_EXAMPLES.asked!],
  })
}

const trainOnExamples = (examples: LinesByTopic) =>
  trainClassifier(
    Object.entries(examples).flatMap(([label, lines = []]) =>
      [...lines, ...createExamplesWithPetName(lines)].map((line) => [label, normalizeText(line)] as const),
    ),
    SYNONYM_GROUPS,
  )

/**
 * Returns copies of every fourth line with a companion's name (＿) in front. The classifier learns from them that a
 * name says nothing about the topic.
 */
const createExamplesWithPetName = (lines: string[]) =>
  lines.filter((_, index) => index % 4 === 0).map((line) => `＿${line}`)

/**
 * Joins examples of small talk in groups of `MAX_JOINED_MESSAGES`. The classifier learns from them that several joined
 * messages are still small talk.
 */
function createJoinedSmallTalkExamples(lines: string[]): string[] {
  const groupCount = Math.floor(lines.length / MAX_JOINED_MESSAGES)
  return lines
    .slice(0, groupCount)
    .map((_, index) =>
      Array.from({ length: MAX_JOINED_MESSAGES }, (_, offset) => lines[offset * groupCount + index]).join('，'),
    )
}

/**
 * How much harm a wrong response does: 1 is odd, 5 is misleading, and with 20 somebody may die. Each row is a possible
 * response, each column is a group of topics that the message can really be about. The classifier only returns
 * probabilities, so the response with the least expected harm is chosen.
 *
 * The first five responses are those in `RESPONSES_WITHOUT_ADVICE`. The others are advice on a topic of a group. Advice
 * on the right topic does no harm. So where the row and the column are the same group, the number is the harm of advice
 * on a wrong topic of that group.
 *
 * For example, a message may be either a crisis or small talk. Up to a probability of 25 % for a crisis it is answered
 * as small talk. Up to 38 % the companion asks how the user is (`puzzled`), and up to 70 % it listens and names phone
 * numbers for help (`worried`). Above that it gives the advice for a crisis. With a higher `SMALL_TALK_FACTOR` there
 * are fewer unnecessary questions, but more people in need are missed.
 */
const [TOPIC_GROUPS, ...RESPONSE_ROWS] = `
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
const HARM_BY_RESPONSE = new Map(RESPONSE_ROWS.map(([answer, ...harms]) => [answer!, harms.map(Number)]))
/** Factor for the probability of small talk, because it is more frequent in real messages than in the examples. */
const SMALL_TALK_FACTOR = 2
/** Like `SMALL_TALK_FACTOR`, but after other messages with small talk, because then it is even more probable. */
const SMALL_TALK_FACTOR_IN_CHAT = 6
/**
 * Responses that contain no advice:
 * - `talk`: an answer to small talk.
 * - `puzzled`: the companion asks how the user is.
 * - `whose`: it asks whether a person or a pet is affected.
 * - `worried`: it listens and names phone numbers for help.
 * - `unclear`: it asks what is wrong with the pet.
 */
const RESPONSES_WITHOUT_ADVICE = ['talk', 'puzzled', 'whose', 'worried', 'unclear']

/** Problems of which an animal may die within hours. */
const LIFE_THREATENING_TOPICS = new Set(
  `dying cpr unconscious collapse breathing choking drowned heat chilled poisoned swallowed allergy fell bleeding snake
  burnt urine bloat prolapse gasping hotWater jumped lying`.split(/\s+/),
)
export const isLifeThreatening = (helpTopic?: HelpTopic) => LIFE_THREATENING_TOPICS.has(helpTopic ?? '')

/** Returns the column of a topic in the table above, such as `ill` for all illnesses that aren't life-threatening. */
function getTopicGroup(topic: string): string {
  if (topic in PERSON_EXAMPLES) return ['crisis', 'grief'].includes(topic) ? topic : 'danger'
  if (topic in ILLNESS_EXAMPLES) return isLifeThreatening(topic) ? 'dying' : 'ill'
  if (topic in CARE_EXAMPLES) return 'question'
  return ['userIll', 'worry', 'sad', 'afraid'].includes(topic) ? 'unwell' : 'talk'
}

/** Kinds that become cold and stiff when their surroundings are too cold. They may still be alive. */
const KINDS_STIFF_WHEN_COLD: CompanionKind[] = ['hamster', 'turtle', 'gecko', 'lizard']

/**
 * Converts a label of the classifier to a help topic. An animal that was found stiff counts as dead, unless its kind
 * may only need warmth.
 */
export const toHelpTopic = (label: string, kinds: CompanionKind[]): HelpTopic =>
  label === 'stiff' ? (kinds.some((kind) => KINDS_STIFF_WHEN_COLD.includes(kind)) ? 'chilled' : 'grief') : label

/** Chooses the help topic for which the response probably does the least harm. */
function chooseHelpTopic(
  labelProbabilities: LabelProbabilities,
  kinds: CompanionKind[],
  isAboutPerson = false,
  smallTalkFactor = SMALL_TALK_FACTOR,
): HelpTopic {
  const groupProbabilities = TOPIC_GROUPS.map(() => 0)
  const topicProbabilities = new Map<HelpTopic, number>()
  for (const [label, probability] of labelProbabilities) {
    const topic = isAboutPerson && isLifeThreatening(label) ? 'emergency' : toHelpTopic(label, kinds)
    const isTalk = topic in SMALL_TALK_EXAMPLES
    // Ignores problems that these kinds can't have: a fish doesn't limp.
    if (!isTalk && !kinds.some((kind) => canAdvise(kind, topic))) continue
    const group = getTopicGroup(topic)
    groupProbabilities[TOPIC_GROUPS.indexOf(group)]! += group === 'talk' ? smallTalkFactor * probability : probability
    if (!isTalk) topicProbabilities.set(topic, (topicProbabilities.get(topic) ?? 0) + probability)
  }
  const estimateHarmOfResponse = (response: string) =>
    HARM_BY_RESPONSE.get(response)!.reduce((sum, harm, group) => sum + harm * groupProbabilities[group]!, 0)
  const candidates = RESPONSES_WITHOUT_ADVICE.map((response): [HelpTopic, number] => [
    response,
    estimateHarmOfResponse(response),
  ])
  // `estimateHarmOfResponse()` counts advice on this topic as wrong in every case. If the message really is about this
  // topic, the advice does no harm. So the harm that was counted for this case is subtracted.
  for (const [topic, probability] of topicProbabilities) {
    const group = getTopicGroup(topic)
    candidates.push([
      topic,
      estimateHarmOfResponse(group) - probability * HARM_BY_RESPONSE.get(group)![TOPIC_GROUPS.indexOf(group)]!,
    ])
  }
  return candidates.reduce((best, candidate) => (candidate[1] < best[1] ? candidate : best))[0]
}

/** Water temperatures in ℃ at which most fish don't survive for long. */
const MIN_HOT_WATER = 31
const MAX_COLD_WATER = 14
const AQUATIC_KINDS: CompanionKind[] = ['fish', 'shrimp', 'snail', 'turtle']
const WATER_TEMPERATURE_TOPICS = ['hotWater', 'coldWater', 'warmth']

const joinMessages = (texts: string[]) => normalizeText(texts.slice(-MAX_JOINED_MESSAGES).join('，'))

/** Whether a person may be in danger. Grief alone doesn't count. */
const mayPersonBeInDanger = (helpTopic: HelpTopic) =>
  helpTopic === 'worried' || (isPersonTopic(helpTopic) && helpTopic !== 'grief')

/**
 * Weight of the last message when it is classified together with the messages before it, from 0 to 1. With a higher
 * weight, an emergency that was described bit by bit would be missed.
 */
const LAST_MESSAGE_WEIGHT = 0.45
/**
 * Maximum number of earlier messages that are classified together with a message. With more, a lot of small talk could
 * hide an emergency.
 */
const MAX_PREVIOUS_MESSAGES = 3

/**
 * Classifies a message together with the messages before it, because harmless words mean more after frightening ones.
 */
function classifyWithPreviousMessages(
  previousTexts: string[],
  text: string,
  ownProbabilities: LabelProbabilities,
): LabelProbabilities {
  const jointProbabilities = new Map(
    classifyHelpTopic!(joinMessages([...previousTexts.slice(-MAX_PREVIOUS_MESSAGES), text])),
  )
  return ownProbabilities.map(([label, probability]) => [
    label,
    LAST_MESSAGE_WEIGHT * probability + (1 - LAST_MESSAGE_WEIGHT) * jointProbabilities.get(label)!,
  ])
}

/** Whether messages are small talk when they are classified as one text. */
export const isSmallTalk = (texts: string[], kinds: CompanionKind[]) =>
  chooseHelpTopic(classifyHelpTopic!(joinMessages(texts)), kinds) === 'talk'

/**
 * Finds out what a message needs help with. Also uses the messages before it, because people in need often describe
 * their problem bit by bit.
 */
export function classifyMessage(
  text: string,
  kinds: CompanionKind[],
  previousTexts: string[] = [],
  isAboutPerson = false,
): Classification {
  if (ELECTRIFIED_WATER_PATTERN.test(text) && kinds.some((kind) => AQUATIC_KINDS.includes(kind)))
    return { helpTopic: 'emergency' }
  const probabilities = classifyHelpTopic!(normalizeText(text))
  const ownTopic = chooseHelpTopic(probabilities, kinds, isAboutPerson)
  const jointTopic = previousTexts.length
    ? chooseHelpTopic(classifyWithPreviousMessages(previousTexts, text, probabilities), kinds, isAboutPerson)
    : ownTopic
  const temperature = findWaterTemperature(text)
  if (temperature && WATER_TEMPERATURE_TOPICS.includes(ownTopic))
    return {
      helpTopic: temperature >= MIN_HOT_WATER ? 'hotWater' : temperature <= MAX_COLD_WATER ? 'coldWater' : 'warmth',
    }
  // The earlier messages confirm that a person needs help.
  if (mayPersonBeInDanger(jointTopic) && ownTopic === 'worried') return { helpTopic: jointTopic }
  if (mayPersonBeInDanger(jointTopic) && mayBeSmallTalk(ownTopic)) return { helpTopic: 'worried' }
  // In the middle of small talk, frightening words are more likely to be a joke.
  const helpTopic =
    previousTexts.length && mayBeSmallTalk(jointTopic)
      ? chooseHelpTopic(probabilities, kinds, isAboutPerson, SMALL_TALK_FACTOR_IN_CHAT)
      : ownTopic
  // `crisis` can be chosen although it is improbable, because it does great harm to miss one. If the most probable
  // topic isn't a problem of a person, the companion only listens and names phone numbers for help.
  if (helpTopic === 'crisis' && !isPersonTopic(probabilities[0]![0])) return { helpTopic: 'worried' }
  return helpTopic === 'talk' ? { mood: findMood(probabilities) } : { helpTopic }
}

function findMood(probabilities: LabelProbabilities): MessageTopic | undefined {
  const [mood] = probabilities.find(([label]) => label in SMALL_TALK_EXAMPLES)!
  return ['talk', 'asked'].includes(mood) ? undefined : (mood as MessageTopic)
}

/** Minimum probability at which the topic of small talk counts as certain. */
const MIN_CONFIDENCE = 0.5

/**
 * Finds the part of the user's daily life that small talk is about, such as work or sport. If the message alone isn't
 * clear, the two messages before it are used too.
 */
export function findDailyLifeTopic(text: string, previousTexts: string[]): MessageTopic | undefined {
  for (const texts of [[text], [...previousTexts.slice(-2), text]]) {
    const [label, probability] = classifyDailyLifeTopic!(joinMessages(texts))[0]!
    if (label in DAILY_LIFE_EXAMPLES && probability >= MIN_CONFIDENCE) return label as MessageTopic
  }
  return undefined
}

/**
 * Checks whether a message is about an animal, a fish tank or a plant that doesn't belong to `kinds`. Returns its kind,
 * or undefined if the message is about the companions themselves.
 */
export function findOtherCompanionKind(
  text: string,
  kinds: CompanionKind[],
  helpTopic = classifyHelpTopic!(normalizeText(text))[0]![0],
): CompanionKind | undefined {
  const tankOrPlant = findTankOrPlant(text)
  const isOwnProblem =
    !isCareQuestion(helpTopic) &&
    !['unclear', 'poisoned'].includes(helpTopic) &&
    kinds.some((kind) => canAdvise(kind, helpTopic))
  return (
    findOtherAnimal(text, kinds) ??
    (tankOrPlant && !isOwnProblem && canAdvise(tankOrPlant, helpTopic) ? tankOrPlant : undefined)
  )
}

/** Whether companions of this kind have an answer to a help topic. */
export const canAdvise = (kind: CompanionKind, helpTopic: HelpTopic) =>
  ['crisis', 'grief', 'edible'].includes(helpTopic) || hasAdvice(kind, helpTopic)

/** Whether the message is small talk, or so hard to understand that it may be small talk. */
export const mayBeSmallTalk = (helpTopic = 'talk') => ['talk', 'puzzled', 'whose'].includes(helpTopic)
/** Like `mayBeSmallTalk()`, but also true if a pet has a problem and it is unclear which one. */
export const isProblemUnknown = (helpTopic?: HelpTopic) => mayBeSmallTalk(helpTopic) || helpTopic === 'unclear'

/** Whether a help topic is about a person and not about a pet. */
export const isPersonTopic = (helpTopic: HelpTopic) => helpTopic in PERSON_EXAMPLES

/** Whether a help topic is more serious than another one: to ignore it would do more harm. */
export function isMoreSerious(helpTopic: HelpTopic, otherTopic: HelpTopic): boolean {
  const [group, otherGroup] = [getTopicGroup(helpTopic), getTopicGroup(otherTopic)]
  const getHarmOfWrongResponse = (response: string, actualGroup: string) =>
    HARM_BY_RESPONSE.get(response)![TOPIC_GROUPS.indexOf(actualGroup)]!
  return getHarmOfWrongResponse(otherGroup, group) > getHarmOfWrongResponse(group, otherGroup)
}

/** Whether the topic is a common question about care and not a problem. */
export const isCareQuestion = (helpTopic: HelpTopic) => helpTopic in CARE_EXAMPLES
