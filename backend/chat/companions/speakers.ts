import type { Pet } from '../../spaces/space-access'
import { canAdvise } from './help-topics'
import { KIND_PATTERNS, type CompanionKind, getCompanionKind } from './kinds'
import type { MessageTopic } from './message-topics'
import type { MessageAnalysis } from './analyze-message'

/** Kinds of companions that answer messages about a topic in a group, in order of preference. */
const KINDS_BY_TOPIC: Partial<Record<MessageTopic, CompanionKind[]>> = {
  help: ['cat', 'dog', 'rabbit', 'fish'],
  food: ['cat', 'dog', 'hamster', 'fish'],
  water: ['fish', 'shrimp', 'turtle', 'lotus', 'leaf', 'flower'],
  power: ['fish', 'shrimp', 'snail', 'gecko', 'lizard', 'turtle'],
  drink: ['cat', 'dog'],
  warm: ['gecko', 'lizard', 'turtle', 'fish'],
  humid: ['gecko', 'leaf'],
  light: ['flower', 'leaf', 'succulent', 'lizard'],
  sleep: ['cat', 'gecko'],
  night: ['gecko', 'hamster'],
  walk: ['dog'],
  play: ['dog', 'cat'],
  naughty: ['cat', 'dog', 'rabbit'],
  shot: ['dog', 'cat'],
  groom: ['cat', 'dog'],
  grow: ['leaf', 'flower'],
  sad: ['dog', 'cat'],
  home: ['dog'],
  joke: ['bird', 'cat'],
}

/** Serious topics, to which no second companion adds a joke. */
const TOPICS_WITHOUT_JOKES: MessageTopic[] = [
  'crisis',
  'grief',
  'worried',
  'worry',
  'afraid',
  'sad',
  'help',
  'edible',
  'userIll',
  'whose',
  'puzzled',
]

/**
 * Chooses the companions that answer a message: those it mentions, or one that suits the topic. Sometimes a second one
 * adds a joke, but never to a serious topic. During a serious problem the last speaker continues, because first aid for
 * a cat and for a fish are different.
 */
export function chooseSpeakers(members: Pet[], text: string, analysis: MessageAnalysis, lastSpeaker?: Pet) {
  if (members.length <= 1) return members.map((pet) => ({ pet, isRemark: false }))
  const { topic, topics, previousTopics, helpTopic, problemType, isFollowUp, shouldStayWithProblem } = analysis
  const isSerious = shouldStayWithProblem || TOPICS_WITHOUT_JOKES.includes(topic)
  const isContinuation = isFollowUp || (isSerious && !!problemType)
  const namedMembers = members
    .filter(({ name }) => text.includes(name))
    .sort((a, b) => text.indexOf(a.name) - text.indexOf(b.name))
  if (namedMembers.length > 1) return namedMembers.slice(0, 2).map((pet) => ({ pet, isRemark: false }))
  const membersOfNamedKind = members.filter((pet) => KIND_PATTERNS[getCompanionKind(pet)].test(text))
  const kinds = topics.flatMap((topic) => KINDS_BY_TOPIC[topic] ?? [])
  const interestedMembers = kinds.flatMap((kind) => members.filter((pet) => getCompanionKind(pet) === kind))
  const canAnswer = (pet: Pet) => !helpTopic || canAdvise(getCompanionKind(pet), helpTopic)
  const randomMember = members[Math.floor(Math.random() * members.length)]!
  const candidates = [
    ...namedMembers,
    ...membersOfNamedKind,
    ...(isContinuation && lastSpeaker ? [lastSpeaker] : []),
    ...interestedMembers,
    randomMember,
  ]
  const firstSpeaker = candidates.find(canAnswer) ?? members.find(canAnswer) ?? candidates[0]!
  const otherMembers = members.filter((pet) => pet !== firstSpeaker)
  // After a serious message there is no joke either, for example when the user then writes "I'm off to the vet".
  const canJoke = !isSerious && !TOPICS_WITHOUT_JOKES.includes(previousTopics[0]!)
  const hasSecondSpeaker = canJoke && (/你们|大家|都/.test(text) || (!namedMembers.length && Math.random() < 0.5))
  return [
    { pet: firstSpeaker, isRemark: false },
    ...(hasSecondSpeaker
      ? [{ pet: otherMembers[Math.floor(Math.random() * otherMembers.length)]!, isRemark: true }]
      : []),
  ]
}
