import type { Facts } from './facts'
import { type HelpTopic, findOtherCompanionKind } from './help-topics'
import { getFoodAdvice, findPoisonEffect } from './foods'
import { findAdvice } from './advice'
import { mentionsCompanion, isPlant, type CompanionKind, LINES_BY_KIND } from './kinds'
import { fillPlaceholders, type LinesByTopic, createLinePicker } from './line-picker'
import { FACTUAL_TOPICS, type MessageTopic } from './message-topics'
import { NEEDS_BY_KIND } from './needs'
import { GUILT_PATTERN, mentionsPerson } from './word-patterns'
import { REPEATED_QUESTION_LINES, ANIMAL_FACTS, PLANT_FACTS, WATER_PLANT_FACTS } from './texts/facts'
import { LEAF_LINES } from './texts/plants'
import { ANIMAL_FALLBACK_LINES, COMMON_LINES } from './texts/talk'
import type { MessageAnalysis } from './analyze-message'

/** Topics to which an answer reacts first, before it answers the main topic of the message. */
const OPENING_TOPICS: MessageTopic[] = [
  'home',
  'hello',
  'tired',
  'sad',
  'angry',
  'glad',
  'miss',
  'love',
  'sorry',
  'thanks',
]
/** Moods of the user that a companion asks about at the next greeting. */
const LASTING_MOODS: MessageTopic[] = ['sad', 'tired', 'userIll']

interface AnswerContext {
  analysis: MessageAnalysis
  kind: CompanionKind
  /** What companions of this kind say, by topic. */
  kindLines: LinesByTopic
  /** What all animals or all plants say, for topics without a line in `kindLines`. */
  fallbackLines: LinesByTopic
  /** Lines with facts about the companion or its space, by topic. */
  factLines: LinesByTopic
  linePicker: ReturnType<typeof createLinePicker>
}
type AnswerParts = (string | false | undefined)[]

/**
 * Matches messages of users who have understood the advice: they agree, are on their way or are talking to a doctor.
 */
const CONFIRMATION_PATTERN =
  /^(?:[好嗯]的?|知道了|ok|[，。！~ ])+$|^谢谢|路上|出发|在医院|医生说|打[了过通]|救护车|警察/i
const WORSENING_PATTERN = /血|一直|不停|越来越|更|好几|又|[三四五六七八九十\d]次|不动|站不/
const prependLineBreak = (line: string | false | undefined) => line && `\n${line}`

/**
 * The topic for each common question about care. After the advice, the companion adds its own facts or remarks on this
 * topic.
 */
const TOPIC_BY_CARE_QUESTION: Partial<Record<HelpTopic, MessageTopic>> = {
  feeding: 'food',
  foodChange: 'food',
  supplements: 'food',
  fertiliser: 'food',
  drinking: 'drink',
  watering: 'water',
  waterChange: 'water',
  tapWater: 'water',
  tds: 'water',
  filter: 'water',
  warmth: 'warm',
  winter: 'warm',
  lamp: 'light',
  sun: 'light',
  bathing: 'groom',
  grooming: 'groom',
  repot: 'groom',
  pruning: 'groom',
  litter: 'litter',
  vaccine: 'shot',
  deworm: 'shot',
  neuter: 'shot',
  checkup: 'doctor',
  walks: 'walk',
  leash: 'walk',
  diet: 'weight',
  company: 'friends',
  damage: 'naughty',
  nipping: 'naughty',
  noise: 'naughty',
  training: 'play',
  noFlowers: 'grow',
  leggy: 'grow',
  space: 'place',
}

/**
 * Topics for which the advice is followed by a recorded fact. Facts about the breed are left out, because the advice
 * contains them already.
 */
const RECORDED_TOPICS: MessageTopic[] = ['food', 'water', 'warm', 'groom', 'shot', 'doctor', 'walk', 'weight']
const BREED_PLACEHOLDER = /\{breed/

/** Whether a cry for help may be about the companion, because the message mentions it or doesn't mention a person. */
const mayConcernPet = ({ problemText, problemType }: MessageAnalysis, kind: CompanionKind) =>
  !isPlant(kind) &&
  (!problemType || problemType === 'help') &&
  (mentionsCompanion(problemText, [kind]) || !mentionsPerson(problemText))

/** Answers a user who may want to harm themselves. If the advice was given recently, only repeats the phone numbers. */
function answerCrisis({ kind, analysis, linePicker }: AnswerContext): AnswerParts {
  const { text } = findAdvice(kind, 'despair', analysis.problemText)!
  const phoneNumbersLine = text.split('\n').find((line) => /\d/.test(line))
  return linePicker.hasUsedAllSentences(text)
    ? [linePicker.pickRandom(COMMON_LINES['with-crisis']), prependLineBreak(phoneNumbersLine)]
    : [linePicker.fillAdvicePlaceholders(text)]
}

/** Listens to a user who may be in a crisis, and names phone numbers for help. */
const answerPossibleCrisis = ({ analysis, kind, linePicker }: AnswerContext): AnswerParts => [
  linePicker.pickLeastRecentlyUsed(COMMON_LINES.worried),
  linePicker.pickLeastRecentlyUsed(COMMON_LINES['whom-to-call']),
  mayConcernPet(analysis, kind) && linePicker.pickLeastRecentlyUsed(COMMON_LINES['or-me']),
]

const answerGrief = ({ analysis, linePicker }: AnswerContext): AnswerParts => [
  linePicker.pickRandom(
    GUILT_PATTERN.test(analysis.problemText) ? COMMON_LINES.guilt : [],
    COMMON_LINES.grief,
    COMMON_LINES['with-grief'],
  ),
]

/** Answers a user who is nervous, afraid or worried about somebody. */
const showSympathy = ({ analysis: { topic }, linePicker, fallbackLines }: AnswerContext): AnswerParts => [
  linePicker.pickRandom(COMMON_LINES[topic], fallbackLines.sad),
]

const answerIllUser = ({ linePicker, kindLines, fallbackLines }: AnswerContext): AnswerParts => [
  linePicker.pickRandom(COMMON_LINES.userIll),
  linePicker.pickRandom(kindLines.tired, fallbackLines.tired),
]

const congratulateUser = ({ linePicker, kindLines, fallbackLines }: AnswerContext): AnswerParts => [
  linePicker.pickRandom(COMMON_LINES.userBirthday),
  linePicker.pickRandom(kindLines.glad, fallbackLines.glad),
]

const askHowUserIs = ({ linePicker, kindLines, fallbackLines }: AnswerContext): AnswerParts => [
  linePicker.pickRandom(kindLines.other, fallbackLines.other),
  linePicker.pickRandom(COMMON_LINES.puzzled, kindLines.puzzled),
]

/** Answers a picture. Adds advice for an ill pet, because the picture may show a wound. */
const answerPicture = ({ linePicker, kindLines, fallbackLines }: AnswerContext): AnswerParts => [
  linePicker.pickRandom(kindLines.picture, fallbackLines.picture, ANIMAL_FALLBACK_LINES.picture),
  linePicker.pickFirst(COMMON_LINES['picture-of-illness']),
]

const askWhoIsAffected = ({ linePicker, kindLines }: AnswerContext): AnswerParts => [
  linePicker.pickRandom(COMMON_LINES.whose, kindLines.other),
]

/** Gives advice on the help topic of the message. During an emergency it repeats the advice after every message. */
function answerRequestForHelp(context: AnswerContext): AnswerParts {
  const { analysis, kind: ownKind, linePicker, kindLines, factLines } = context
  const { helpTopic = 'unclear', problemText, text, problemType, shouldRepeatAdvice } = analysis
  // The message may be about another animal of the user, or about a leaking fish tank.
  const kind = findOtherCompanionKind(problemText, [ownKind], helpTopic) ?? ownKind
  const {
    text: adviceText,
    needsVet,
    isUrgent,
  } = findAdvice(kind, helpTopic, problemText) ?? findAdvice(kind, 'unclear')!
  const advice = kind === ownKind ? adviceText : fillPlaceholders(adviceText, NEEDS_BY_KIND[kind])
  if (shouldRepeatAdvice && CONFIRMATION_PATTERN.test(text)) return answerAboutOngoingProblem(context)
  const mayConcernPerson = isUrgent && !mentionsCompanion(problemText, [kind])
  const extraLines = [
    helpTopic === 'poisoned' && findPoisonEffect(kind, problemText),
    helpTopic === 'emergency' && mayConcernPet(analysis, ownKind) && COMMON_LINES['or-me']![0],
    mayConcernPerson && COMMON_LINES['or-you']![0],
  ].filter(Boolean)
  if (shouldRepeatAdvice)
    return [
      linePicker.pickRandom(COMMON_LINES.firm) ?? linePicker.pickLeastRecentlyUsed(COMMON_LINES.firm),
      prependLineBreak(linePicker.fillPlaceholders([advice, ...extraLines].join('\n'))),
    ]
  // The user describes more symptoms, so the advice begins with a warning that it is getting worse.
  const isGettingWorse = problemType === 'help' && needsVet && !isUrgent && WORSENING_PATTERN.test(text)
  const topic = kind === ownKind ? TOPIC_BY_CARE_QUESTION[helpTopic] : undefined
  const recordedLines =
    topic && RECORDED_TOPICS.includes(topic) && factLines[topic]?.filter((line) => !BREED_PLACEHOLDER.test(line))
  return [
    isGettingWorse && `${linePicker.pickLeastRecentlyUsed(COMMON_LINES.worse)}\n`,
    linePicker.fillAdvicePlaceholders([advice, ...extraLines].join('\n')),
    prependLineBreak(topic && (linePicker.pickFirst(recordedLines || []) ?? linePicker.pickRandom(kindLines[topic]))),
    prependLineBreak(
      needsVet && !topic && !isUrgent && kind === ownKind && linePicker.pickFirst(COMMON_LINES['for-the-vet']),
    ),
    // The user was in a crisis before and may still want to harm themselves, for example if they now ask about poison.
    // So phone numbers for help are added.
    prependLineBreak(problemType === 'crisis' && linePicker.pickLeastRecentlyUsed(COMMON_LINES['whom-to-call'])),
  ]
}

function answerFoodQuestion({ analysis, kind, linePicker, kindLines }: AnswerContext): AnswerParts {
  const advice = getFoodAdvice(kind, analysis.text)
  return advice
    ? [linePicker.fillAdvicePlaceholders(advice)]
    : [linePicker.pickRandom(COMMON_LINES['cannot-edible']), linePicker.pickRandom(kindLines.food)]
}

const answerQuestionAboutPromise = ({ linePicker, analysis }: AnswerContext): AnswerParts => [
  linePicker.pickRandom(COMMON_LINES[analysis.facts.promise ? 'promise' : 'no-promise']),
]

/** Explains that companions can't operate devices, feed or water. */
const refuseCommand = ({ linePicker, kindLines }: AnswerContext): AnswerParts => [
  linePicker.pickRandom(COMMON_LINES.order),
  linePicker.pickRandom(kindLines.any),
]

const thankForGift = ({ linePicker, kindLines, analysis }: AnswerContext): AnswerParts => [
  linePicker.pickFirst(COMMON_LINES.gift),
  linePicker.pickRandom(
    /玩具|球|窝|垫|衣|毯|笼|缸|灯/.test(analysis.facts.gift ?? '') ? kindLines.play : kindLines.food,
  ),
]

/** Answers a question such as "why?" for which no previous topic is known. */
const answerWhy = ({ analysis, linePicker, kindLines }: AnswerContext): AnswerParts =>
  /怎么(?:办|会|了)|咋/.test(analysis.text)
    ? [linePicker.pickRandom(kindLines.other), linePicker.pickRandom(COMMON_LINES.puzzled)]
    : [linePicker.pickRandom(COMMON_LINES.why, kindLines.nod)]

const talkAboutOtherPet = ({ linePicker, kindLines }: AnswerContext): AnswerParts => [
  linePicker.pickRandom(kindLines.pal, COMMON_LINES.pal),
]

const answerUnknownTopic = ({ linePicker, kindLines, fallbackLines }: AnswerContext): AnswerParts => [
  Math.random() < 0.6
    ? linePicker.pickRandom(kindLines.nod, fallbackLines.nod, kindLines.other)
    : linePicker.pickRandom(kindLines.other, fallbackLines.other, kindLines.nod),
]

const answerGreeting = (context: AnswerContext): AnswerParts => [
  ...answerSmallTalk(context),
  mentionPreviousChat(context),
]

/** Functions for topics whose answers follow special rules. Answers to serious topics contain no jokes. */
const ANSWER_BUILDERS: Partial<Record<MessageTopic, (context: AnswerContext) => AnswerParts>> = {
  crisis: answerCrisis,
  worried: answerPossibleCrisis,
  grief: answerGrief,
  worry: showSympathy,
  userIll: answerIllUser,
  nervous: showSympathy,
  afraid: showSympathy,
  userBirthday: congratulateUser,
  puzzled: askHowUserIs,
  picture: answerPicture,
  whose: askWhoIsAffected,
  help: answerRequestForHelp,
  edible: answerFoodQuestion,
  promise: answerQuestionAboutPromise,
  order: refuseCommand,
  gift: thankForGift,
  why: answerWhy,
  pal: talkAboutOtherPet,
  other: answerUnknownTopic,
  hello: answerGreeting,
  home: answerGreeting,
}

/** Answers small talk. A line that all companions share is combined with one of this companion's own kind. */
function answerSmallTalk({
  analysis: { topic, topics },
  linePicker,
  kindLines,
  fallbackLines,
}: AnswerContext): AnswerParts {
  const kindLine = linePicker.pickRandom(kindLines[topic], fallbackLines[topic])
  if (kindLine) return [kindLine]
  const line = linePicker.pickRandom(COMMON_LINES[topic])
  if (!line) return [linePicker.pickRandom(kindLines.other)]
  const mood = OPENING_TOPICS.find((topic) => topics.includes(topic))
  const opening = mood
    ? linePicker.pickRandom(kindLines[mood], fallbackLines[mood])
    : line.endsWith('？') && linePicker.pickRandom(kindLines.nod)
  return [opening, line, !opening && linePicker.pickRandom(kindLines.any)]
}

/** Answers a message that says nothing new about the user's serious problem. The answer contains no jokes. */
function answerAboutOngoingProblem({ analysis: { problemType, topic }, linePicker }: AnswerContext): AnswerParts {
  const lines = COMMON_LINES[`with-${problemType}`]
  return [
    (topic === 'picture' && problemType === 'help' && linePicker.pickRandom(COMMON_LINES['picture-with-help'])) ||
      linePicker.pickRandom(lines) ||
      linePicker.pickLeastRecentlyUsed(lines),
  ]
}

/** Answers with a recorded fact, or says that it isn't known. Then adds a remark of this companion's kind. */
function answerWithFact({
  analysis: { topic, topics, isCareReport },
  linePicker,
  kindLines,
  fallbackLines,
  factLines,
}: AnswerContext): AnswerParts {
  if (isCareReport)
    return [
      linePicker.pickRandom(COMMON_LINES.cared),
      linePicker.pickRandom(kindLines[topic], fallbackLines[topic], kindLines.any),
    ]
  const linesWithoutFact = linePicker.canFillAnyLine(factLines[topic])
    ? REPEATED_QUESTION_LINES
    : (kindLines[`cannot-${topic}`] ?? factLines[`cannot-${topic}`])
  const fact = linePicker.pickFirst(factLines[topic]) ?? linePicker.pickRandom(linesWithoutFact)
  const mood = OPENING_TOPICS.find((opening) => opening !== topic && topics.includes(opening))
  const opening = mood && linePicker.pickRandom(kindLines[mood], fallbackLines[mood])
  return [
    opening,
    fact,
    opening && fact ? undefined : linePicker.pickRandom(kindLines[topic], fallbackLines[topic], kindLines.any),
  ]
}

/** Asks about a mood from the user's previous message, or mentions a promised gift or the time since that message. */
function mentionPreviousChat({ analysis: { previousTopics, facts }, linePicker }: AnswerContext) {
  const mood = facts.gap ? undefined : LASTING_MOODS.find((topic) => previousTopics.includes(topic))
  return linePicker.pickFirst([
    ...(COMMON_LINES[`after-${mood}`] ?? []),
    ...COMMON_LINES.gap!,
    ...COMMON_LINES.promised!,
  ])
}

function getFallbackAndFactLines(kind: CompanionKind): Pick<AnswerContext, 'fallbackLines' | 'factLines'> {
  if (!isPlant(kind)) return { fallbackLines: ANIMAL_FALLBACK_LINES, factLines: ANIMAL_FACTS }
  if (kind !== 'lotus') return { fallbackLines: LEAF_LINES, factLines: PLANT_FACTS }
  // Water plants don't use the lines of other plants about watering, because those recommend little water.
  return { fallbackLines: { ...LEAF_LINES, water: [], drink: [], food: [] }, factLines: WATER_PLANT_FACTS }
}

/**
 * Composes a companion's answer to a message. It doesn't repeat sentences from `previousTexts`, unless they are
 * important or there is nothing else to say.
 */
export function composeAnswer(
  kind: CompanionKind,
  analysis: MessageAnalysis,
  facts: Facts,
  previousTexts: string[],
): string {
  const context = {
    analysis,
    kind,
    ...getFallbackAndFactLines(kind),
    kindLines: LINES_BY_KIND[kind] as LinesByTopic,
    linePicker: createLinePicker(facts, previousTexts),
  }
  const { linePicker, kindLines, fallbackLines } = context
  const buildAnswer = analysis.shouldStayWithProblem
    ? answerAboutOngoingProblem
    : (ANSWER_BUILDERS[analysis.topic] ?? (FACTUAL_TOPICS.includes(analysis.topic) ? answerWithFact : answerSmallTalk))
  return (
    buildAnswer(context).filter(Boolean).join('') ||
    linePicker.pickRandom(kindLines.any, fallbackLines.any) ||
    linePicker.pickLeastRecentlyUsed(kindLines.nod, kindLines.other, kindLines.any)
  )
}

/**
 * Composes the remark of a second companion in a group. `facts.other` is the name of the one that has answered first.
 */
export function composeSecondSpeakerRemark(
  kind: CompanionKind,
  { topic }: MessageAnalysis,
  facts: Facts,
  previousTexts: string[],
): string | undefined {
  const kindLines: LinesByTopic = LINES_BY_KIND[kind]
  const linePicker = createLinePicker(facts, previousTexts)
  return LASTING_MOODS.includes(topic)
    ? linePicker.pickRandom(kindLines[topic], kindLines.add)
    : linePicker.pickRandom(kindLines.add, kindLines[topic])
}
