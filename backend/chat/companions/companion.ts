import type { Store } from '../../core/store'
import type { Pet } from '../../spaces/homes'
import { type Conversation, conversationsOf, type Message } from '../conversations'
import { additionOf, answerOf } from './answers'
import { factsOf } from './facts'
import { kindOf } from './kinds'
import { speakersOf } from './speakers'
import { understand } from './understanding'

export interface Line {
  pet: Pet
  content: string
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
  const saidBefore = earlier.slice(-OWN_MEMORY).filter(({ senderType }) => senderType !== 'USER')

  const answers: Line[] = []
  for (const { pet, isAdding } of speakersOf(members, question.content, talk)) {
    const said = [...saidBefore, ...answers].map(({ content }) => content)
    const facts = { ...factsOf(store, pet), ...talk.facts }
    const content = isAdding
      ? additionOf(kindOf(pet), talk, { ...facts, other: answers[0]!.pet.name }, said)
      : answerOf(kindOf(pet), talk, facts, said)
    if (content) answers.push({ pet, content })
  }
  return answers
}
