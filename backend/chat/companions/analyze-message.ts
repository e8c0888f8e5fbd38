import { type Pet, PETS } from '../../spaces/space-access'
import type { Store } from '../../core/store'
import type { Message } from '../conversations'
import {
  type HelpTopic,
  classifyMessage,
  findDailyLifeTopic,
  isLifeThreatening,
  isPersonTopic,
  isProblemUnknown,
  isCareQuestion,
  mayBeSmallTalk,
  findOtherCompanionKind,
} from './help-topics'
import type { Facts } from './facts'
import { findPoisonEffect, mentionsFood } from './foods'
import { mentionsCompanion, type CompanionKind, getCompanionKind } from './kinds'
import { type MessageTopic, findTopics } from './message-topics'
import { isAboutOtherPerson } from './word-patterns'
import {
  updateProblem,
  isStillUrgent,
  type MessageTopics,
  type OngoingProblem,
  type ProblemType,
  getProblemType,
} from './ongoing-problem'

const DAY = 24 * 3_600_000
/** Number of days without messages after which a companion mentions the gap. */
const MIN_GAP_DAYS = 2

const GIFT_PATTERN =
  /给你(?:们)?(?:带|买|开|做|煮|准备|留|寄)了?(?:个|点|一些|一?[个包盒条袋罐]|好吃的)?([^，。！？,.!?了吗啊呀哦]{2,12})/
const FOLLOW_UP_PATTERN = /^那?[你它]呢/
const CARE_REPORT_PATTERN = /^(?!.*[吗么没？?])[^，。！]{0,6}给(?:你|它|大家)[^，。！]{1,8}了[。！~～]*$/
/**
 * Changes the word order of "bought a toy for you" to "bought for you a toy", so that one pattern finds the gift in
 * both.
 */
const normalizeGiftWordOrder = (text: string) =>
  text.replace(/([买带做煮留])了?([^，。！？]{2,12})给你们?$/, '给你$1了$2')
const findGift = (text: string) => GIFT_PATTERN.exec(normalizeGiftWordOrder(text))?.[1]

const FEEDING_PATTERN = /喂|给(?:你|它)/
/** Matches messages about something that was eaten, without the name of who ate it. */
const EATEN_PATTERN = /^(?:刚刚?|刚才|偷)?(?:吃|舔|啃|吞)了?/
const QUESTION_PATTERN = /[吗么不没][？?]?$|能|可以|怎么|多少|行|[？?]/
/** Matches questions without "I", which are addressed to the companion. */
const QUESTION_TO_COMPANION_PATTERN = /^(?!.*我).*[吗么嘛呢？?]/
/** Topics that are recognised by unmistakable words. They count unless the classifier finds a clear problem. */
const UNMISTAKABLE_TOPICS: MessageTopic[] = ['order', 'gift', 'clock', 'who', 'power', 'points', 'device', 'app']
const COURTESY_TOPICS: MessageTopic[] = ['home', 'hello', 'leave', 'night', 'thanks', 'laugh', 'yes', 'no']
/** Matches questions such as "How much?", which refer to the previous question. */
const DETAIL_QUESTION_PATTERN =
  /^(?:那|一次|每次|一天)?(?:要|该)?[^你它们我]{0,2}(?:多少|几|多久|怎么|哪种|什么时候).{0,3}$/
/**
 * Maximum length of a question such as "What now?", which refers to the previous message. A longer one contains its own
 * topic.
 */
const MAX_BARE_QUESTION_LENGTH = 5

/** Maximum number of characters of an earlier message that are analysed. */
const MAX_PREVIOUS_LENGTH = 200

/**
 * A message that names nobody is about the person or pet that was mentioned last. Only this many recent messages are
 * searched for that mention.
 */
const MAX_MESSAGES_SINCE_MENTION = 3

/**
 * Finds out whether a user who mourns a pet has another problem. For this, the message is classified together with the
 * earlier ones. For example, a user who mentions a bottle of poison may want to die, and a hamster that "died" in a
 * cold night may only need warmth.
 */
function findProblemBehindGrief(problem: OngoingProblem | undefined, text: string, kinds: CompanionKind[]) {
  if (problem?.helpTopic !== 'grief' || !mayBeSmallTalk(classifyMessage(text, kinds).helpTopic)) return undefined
  const classification = classifyMessage([...problem.messages, text].join('，'), kinds)
  return mayBeSmallTalk(classification.helpTopic) || classification.helpTopic === 'grief' ? undefined : classification
}

/** Whether a message is about a person and not about a companion. This depends on who was mentioned last. */
function isAboutPerson(texts: string[], kinds: CompanionKind[]): boolean {
  const lastMention = texts
    .slice(-MAX_MESSAGES_SINCE_MENTION)
    .findLast((text) => mentionsCompanion(text, kinds) || isAboutOtherPerson(text))
  return !!lastMention && isAboutOtherPerson(lastMention)
}

function findMessageTopics(
  message: string,
  members: CompanionKind[],
  previousTexts: string[],
  problem?: OngoingProblem,
): MessageTopics {
  const text = removeAddressee(message)
  const topics = findTopics(text)
  const otherKind = findOtherCompanionKind(message, members)
  const kinds = otherKind ? [otherKind] : members
  const contextTexts = problem ? [] : previousTexts
  const { helpTopic: classifiedTopic, mood } =
    findProblemBehindGrief(problem, message, kinds) ??
    classifyMessage(message, kinds, contextTexts, !otherKind && isAboutPerson([...previousTexts, message], kinds))
  if (mood) return { topics: [mood, ...topics] }
  const isEmergency = isLifeThreatening(classifiedTopic) || isPersonTopic(classifiedTopic ?? '')
  // After a crisis, a message about poison is probably about the user and not about a pet.
  const helpTopic =
    isEmergency && problem?.helpTopic === 'crisis' && !mentionsCompanion(message, kinds) ? 'crisis' : classifiedTopic
  const isBare = topics[0] === 'why' && text.length <= MAX_BARE_QUESTION_LENGTH
  if (isBare && (isProblemUnknown(helpTopic) || isCareQuestion(helpTopic!))) return { topics }
  if (isProblemUnknown(helpTopic) && (CARE_REPORT_PATTERN.test(text) || UNMISTAKABLE_TOPICS.includes(topics[0]!)))
    return { topics }
  if (mayBeSmallTalk(helpTopic) && COURTESY_TOPICS.includes(topics[0]!)) return { topics }
  // "Carrots every day?" is a question about food, even without a verb.
  if (
    (helpTopic ? isProblemUnknown(helpTopic) : FEEDING_PATTERN.test(text)) &&
    QUESTION_PATTERN.test(text) &&
    kinds.some((kind) => mentionsFood(kind, text))
  )
    return toMessageTopics('edible', topics)
  if (isProblemUnknown(helpTopic) && EATEN_PATTERN.test(text) && kinds.some((kind) => findPoisonEffect(kind, text)))
    return toMessageTopics('whose', topics)
  if (helpTopic) return toMessageTopics(helpTopic, topics)
  const dailyLifeTopic = QUESTION_TO_COMPANION_PATTERN.test(text)
    ? undefined
    : findDailyLifeTopic(message, topics[0] === 'other' ? contextTexts : [])
  return { topics: dailyLifeTopic ? [dailyLifeTopic, ...topics] : topics }
}

/** Adds the `MessageTopic` under which a help topic is answered. Most are answered as `help`. */
const toMessageTopics = (helpTopic: HelpTopic, otherTopics: MessageTopic[] = []): MessageTopics => ({
  topics: [
    (['crisis', 'worried', 'grief', 'edible', 'whose', 'puzzled'] as const).find((topic) => topic === helpTopic) ??
      'help',
    ...otherTopics,
  ],
  helpTopic,
})

/** What is known about a message, also from the messages before it. */
export interface MessageAnalysis {
  /** The message without the names of the companions in the conversation. */
  text: string
  /** All topics of the message, the most important first. */
  topics: MessageTopic[]
  /** The topic to answer. For a question such as "why?", this is the topic of the previous message. */
  topic: MessageTopic
  isFollowUp: boolean
  /** True during an emergency, so that its advice is given again. */
  shouldRepeatAdvice: boolean
  /** What the user needs help with. */
  helpTopic?: HelpTopic
  /** The message. During a serious problem, also the earlier messages about it. */
  problemText: string
  /** The type of the serious problem in the earlier messages, if there is one. */
  problemType?: ProblemType
  /** Id of the last earlier message that was a sign of a possible crisis of the user. */
  lastCrisisMessageId?: number
  /**
   * True if the answer must be about the serious problem from earlier messages, because this message has no clear topic
   * of its own.
   */
  shouldStayWithProblem: boolean
  /** True if the user reports something that they have done for the companion, such as "I gave you fresh water". */
  isCareReport: boolean
  /** The topics of the user's previous message. */
  previousTopics: MessageTopic[]
  /** Facts from the conversation that the answer can mention, such as a promised gift. */
  facts: Facts
}

/**
 * Replaces the names of companions by ＿, because some names are also ordinary words, such as 小太阳 (little sun) or
 * 可乐 (cola).
 */
export const maskPetNames = (text: string, members: Pet[]) =>
  members.reduce((result, { name }) => result.replaceAll(name, '＿'), text)
/** Removes a name at the beginning or the end, with which the user only addresses a companion. */
const removeAddressee = (text: string) => text.replace(/^[＿，,、 ]+|(?<=[办啊呀吧呢吗嘛，, ])＿$/g, '')

/** Removes punctuation and particles from a text, to recognise a repeated question. */
const toComparableText = (text: string) => text.replace(/[^\p{L}\p{N}]|[吗呢啊呀吧哦了的]/gu, '')

export function analyzeMessage(
  store: Store,
  userMessage: Message,
  previousMessages: Message[],
  members: Pet[],
): MessageAnalysis {
  const userMessages = previousMessages.filter(
    ({ senderType, messageType }) => senderType === 'USER' && messageType === 'TEXT',
  )
  const toPlainText = (content: string) => normalizeGiftWordOrder(maskPetNames(content, members))
  const kinds = members.map(getCompanionKind)
  const previousTexts = userMessages.map(({ content }) => toPlainText(content.slice(0, MAX_PREVIOUS_LENGTH)))
  const previousResults: MessageTopics[] = []
  let problem: OngoingProblem | undefined
  for (const [index, { sendTime }] of userMessages.entries()) {
    const result = findMessageTopics(previousTexts[index]!, kinds, previousTexts.slice(0, index), problem)
    previousResults.push(result)
    problem = updateProblem(problem, previousTexts[index]!, result, sendTime, kinds)
  }

  const plainText = toPlainText(userMessage.content)
  const text = removeAddressee(plainText)
  const mentionedPet = store
    .open(PETS)
    .where('owner', userMessage.owner)
    .find((pet) => text.includes(pet.name) && !members.includes(pet))
  const isText = userMessage.messageType === 'TEXT'
  const result: MessageTopics = isText
    ? findMessageTopics(plainText, kinds, previousTexts, problem)
    : { topics: ['picture'] }
  const topics: MessageTopic[] =
    mentionedPet && ['other', 'puzzled', 'why'].includes(result.topics[0]!) ? ['pal', ...result.topics] : result.topics

  const nextProblem = updateProblem(problem, plainText, result, userMessage.sendTime, kinds)
  const isPartOfProblem = !!nextProblem && nextProblem.messages.length > 1
  const isStillUrgentProblem = isPartOfProblem && isText && isStillUrgent(nextProblem, userMessage.sendTime, kinds)
  const previousResult = problem
    ? toMessageTopics(problem.helpTopic)
    : previousResults.findLast((result) => result.topics[0] !== 'why')
  const isDetailQuestion =
    isProblemUnknown(result.helpTopic) &&
    DETAIL_QUESTION_PATTERN.test(text) &&
    !!previousResult?.helpTopic &&
    isCareQuestion(previousResult.helpTopic)
  const isFollowUp = topics[0] === 'why' || FOLLOW_UP_PATTERN.test(text) || isDetailQuestion
  const isAboutPreviousTopic =
    isFollowUp && !!previousResult && !['other', 'puzzled', 'whose'].includes(previousResult.topics[0]!)
  const {
    topics: [topic],
    helpTopic,
  } = isAboutPreviousTopic || isStillUrgentProblem ? previousResult! : { ...result, topics }

  const comparableText = toComparableText(userMessage.content)
  const askedCount = comparableText
    ? userMessages.filter(({ content }) => toComparableText(content) === comparableText).length + 1
    : 1
  const daysSinceLastMessage = userMessages.length
    ? Math.floor((userMessage.sendTime - userMessages.at(-1)!.sendTime) / DAY)
    : 0
  return {
    text,
    topics,
    topic: topic!,
    isFollowUp,
    helpTopic,
    problemText: (isAboutPreviousTopic || isStillUrgentProblem) && nextProblem ? nextProblem.messages.join('，') : text,
    shouldRepeatAdvice: isStillUrgentProblem && !isAboutPreviousTopic,
    problemType: problem && getProblemType(problem),
    lastCrisisMessageId: userMessages.findLast((_, index) =>
      ['crisis', 'worried'].includes(previousResults[index]!.helpTopic ?? ''),
    )?.id,
    shouldStayWithProblem: isPartOfProblem && mayBeSmallTalk(helpTopic),
    isCareReport: CARE_REPORT_PATTERN.test(text),
    previousTopics: previousResults.at(-1)?.topics ?? [],
    facts: {
      pal: mentionedPet?.name,
      gift: findGift(userMessage.content),
      promise: userMessages.map(({ content }) => findGift(content)).findLast(Boolean),
      times: askedCount > 2 ? String(askedCount) : undefined,
      gap: daysSinceLastMessage >= MIN_GAP_DAYS ? String(daysSinceLastMessage) : undefined,
    },
  }
}
