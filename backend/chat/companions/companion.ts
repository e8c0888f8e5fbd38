import type { Store } from '../../core/store'
import type { Pet } from '../../spaces/homes'
import { type Conversation, conversationsOf, type Message } from '../conversations'

export interface Line {
  pet: Pet
  content: string
}

/** What the companions of a conversation say to a message. */
export function answersTo(store: Store, conversation: Conversation, question: Message): Line[] {
  const [pet] = conversationsOf(store).membersOf(conversation)
  if (!pet) return []
  return [{ pet, content: `我听见了：${question.content.slice(0, 20)}。\n等我想一想。` }]
}
