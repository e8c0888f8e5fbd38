import type { Store } from '../../core/store'
import type { Pet } from '../../spaces/space-access'
import { type Conversation, conversationsOf, type Message } from '../conversations'
import type { Turn } from '../language-model'
import { additionOf, answerOf } from './answers'
import { briefing, isSmallTalk, LATELY } from './briefing'
import { factsOf } from './facts'
import { kindOf } from './kinds'
import { speakersOf } from './speakers'
import { understand } from './understanding'

export interface Line {
  pet: Pet
  content: string
  /** For a language model that may say it in its own words. */
  briefing?: Turn[]
}

/** So many messages back a companion remembers what it was told, and so many what was said by companions. */
const MEMORY = 30
const OWN_MEMORY = 120

/** What the companions of a conversation say to a message: one of them, in a group sometimes a second. */
export function answersTo(store: Store, conversation: Conversation, question: Message): Line[] {
  const conversations = conversationsOf(store)
  const members = conversations.membersOf(conversation)
  // What companions have said since the message came counts, too.
  const earlier = conversations
    .messagesOf(conversation)
    .filter(({ id, senderType }) => id < question.id || senderType !== 'USER')
  const talk = understand(store, question, earlier.slice(-MEMORY), members)
  const lately = earlier.slice(-LATELY)
  const lastSpeakerId = earlier.findLast(({ senderType }) => senderType !== 'USER')?.senderId
  const lastSpeaker = members.find(({ id }) => id === lastSpeakerId)
  const saidBefore = earlier.slice(-OWN_MEMORY).filter(({ senderType }) => senderType !== 'USER')

  const answers: Line[] = []
  for (const { pet, isAdding } of speakersOf(members, question.content, talk, lastSpeaker)) {
    const said = [...saidBefore, ...answers].map(({ content }) => content)
    const facts = { ...factsOf(store, pet), ...talk.facts }
    const content = isAdding
      ? additionOf(kindOf(pet), talk, { ...facts, other: answers[0]!.pet.name }, said)
      : answerOf(kindOf(pet), talk, facts, said)
    // Two companions that are named may know the same first aid.
    const isRepetition = answers.some((answer) => content?.includes(answer.content))
    if (!content || isRepetition) continue
    // Only the first one speaks freely; the other has a word to add.
    const isFree = !answers.length && isSmallTalk(talk, lately)
    answers.push({ pet, content, ...(isFree && { briefing: briefing(pet, facts, content, lately, question) }) })
  }
  return answers
}
