import {
  type HelpTopic,
  isSmallTalk,
  isLifeThreatening,
  isMoreSerious,
  isPersonTopic,
  isCareQuestion,
  mayBeSmallTalk,
} from './help-topics'
import { findAdvice, hasSpecificAdviceForPeople } from './advice'
import type { CompanionKind } from './kinds'
import type { MessageTopic } from './message-topics'
import { DEATH_PATTERN, ELECTRIFIED_WATER_PATTERN, mentionsPerson } from './word-patterns'

/** The topics of a message, the most important first, and what it needs help with. */
export interface MessageTopics {
  topics: MessageTopic[]
  helpTopic?: HelpTopic
}

/**
 * A serious problem that the user has told a companion about. It also influences the answers to the next messages,
 * until the user clearly writes about something else.
 */
export interface OngoingProblem {
  helpTopic: HelpTopic
  /** The messages about the problem. People in distress often describe it bit by bit. */
  messages: string[]
  startTime: number
}

/** Number of messages after which a problem no longer influences the answers. */
const MAX_PROBLEM_MESSAGES = 5
/**
 * Maximum time for which advice is repeated. Later the problem has been dealt with, or the user writes about it again.
 */
const MAX_URGENT_MS = 6 * 3_600_000
/** Topics of messages that may still belong to the problem, such as "yes" or "thanks". */
const VAGUE_TOPICS: MessageTopic[] = [
  'yes',
  'no',
  'thanks',
  'sorry',
  'why',
  'other',
  'puzzled',
  'picture',
  'sad',
  'afraid',
  'worry',
  'userIll',
]
/** Problems for which the user needs somebody who listens more than repeated advice. */
const EMOTIONAL_TOPICS = ['crisis', 'grief', 'eating']

/** Matches corrections such as "not you, I mean the fish tank", which end a false alarm. */
const CORRECTION_PATTERN = /不是(?:说|指)?[你它我](?=[，。！, ]|$)|我[说指]的是/

/** Whether a problem is still an emergency, so that its advice must be repeated before anything else is said. */
export function isStillUrgent(
  { helpTopic, messages, startTime }: OngoingProblem,
  now: number,
  kinds: CompanionKind[],
): boolean {
  if (now - startTime > MAX_URGENT_MS) return false
  const problemText = messages.join('，')
  // A crisis only counts as an emergency if the user has already hurt themselves. Otherwise listening is more
  // important.
  if (isPersonTopic(helpTopic))
    return (
      !EMOTIONAL_TOPICS.includes(helpTopic) ||
      (helpTopic === 'crisis' && hasSpecificAdviceForPeople('despair', problemText))
    )
  return isLifeThreatening(helpTopic) || kinds.some((kind) => findAdvice(kind, helpTopic, problemText)?.isUrgent)
}

/**
 * Returns the ongoing problem after a message. It stays the same, unless the message describes a more serious one or is
 * clearly about something else.
 */
export function updateProblem(
  previousProblem: OngoingProblem | undefined,
  text: string,
  { topics, helpTopic }: MessageTopics,
  sendTime: number,
  kinds: CompanionKind[],
): OngoingProblem | undefined {
  // Small talk, uncertain topics and common questions don't count as a serious problem.
  const hasNewTopic = !mayBeSmallTalk(helpTopic) && !isCareQuestion(helpTopic!) && helpTopic !== 'worried'
  const isCorrected = CORRECTION_PATTERN.test(text) && !EMOTIONAL_TOPICS.includes(previousProblem?.helpTopic ?? '')
  if (hasNewTopic && (!previousProblem || isCorrected || shouldReplaceProblem(helpTopic!, text, previousProblem)))
    return { helpTopic: helpTopic!, messages: [text], startTime: sendTime }
  if (!previousProblem) return undefined
  const messages = [...previousProblem.messages, text]
  const isUrgent = isStillUrgent(previousProblem, sendTime, kinds)
  // The user has written a lot about the old problem and now mentions a new symptom. During an emergency, the symptom
  // is probably part of it: a poisoned pet vomits later. Otherwise it is a new problem.
  if (hasNewTopic && messages.length > MAX_PROBLEM_MESSAGES)
    return isUrgent
      ? { ...previousProblem, messages: [messages[0]!, text] }
      : { helpTopic: helpTopic!, messages: [text], startTime: sendTime }
  // The problem ends when the recent messages are small talk. During an emergency, the message that first described it
  // is always one of them, so that a harmless remark doesn't end the emergency.
  const recentMessages = isUrgent ? [messages[0]!, text] : messages.slice(1)
  const hasChangedSubject =
    mayBeSmallTalk(helpTopic) &&
    !VAGUE_TOPICS.includes(topics[0]!) &&
    !EMOTIONAL_TOPICS.includes(previousProblem.helpTopic) &&
    isSmallTalk(recentMessages, kinds)
  return hasChangedSubject || messages.length > MAX_PROBLEM_MESSAGES ? undefined : { ...previousProblem, messages }
}

/** Whether a new problem replaces the ongoing one, because it is more serious or described more exactly. */
function shouldReplaceProblem(
  helpTopic: HelpTopic,
  text: string,
  { helpTopic: previousTopic, messages }: OngoingProblem,
): boolean {
  // A user may first write "help!", and only then that there is a fire.
  const isUnspecific = previousTopic === 'emergency' && !hasSpecificAdviceForPeople(previousTopic, messages.join('，'))
  const isMoreSpecific = isUnspecific && isPersonTopic(helpTopic) && !['emergency', 'grief'].includes(helpTopic)
  if (isPersonTopic(previousTopic)) return isMoreSpecific || isMoreSerious(helpTopic, previousTopic)
  // If the pet has died, its illness no longer matters. But a pet that was found cold and stiff (`chilled`) may be
  // alive, so the advice to warm it stays.
  if (helpTopic === 'grief') return DEATH_PATTERN.test(text) && previousTopic !== 'chilled'
  return (
    isMoreSerious(helpTopic, previousTopic) &&
    (!isPersonTopic(helpTopic) || mentionsPerson(text) || ELECTRIFIED_WATER_PATTERN.test(text))
  )
}

/**
 * Problems during which companions have special answers, in the lines with headings such as `with-crisis`. All other
 * problems of people share the type `danger`, and those of pets and plants the type `help`.
 */
const PROBLEM_TYPES = ['crisis', 'swindled', 'grief'] as const
export type ProblemType = (typeof PROBLEM_TYPES)[number] | 'danger' | 'help'
export const getProblemType = ({ helpTopic }: OngoingProblem): ProblemType =>
  PROBLEM_TYPES.find((type) => type === helpTopic) ?? (isPersonTopic(helpTopic) ? 'danger' : 'help')
