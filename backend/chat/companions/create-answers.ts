import type { Store } from '../../core/store'
import type { Pet } from '../../spaces/space-access'
import { type Conversation, createConversationAccess, type Message } from '../conversations'
import type { ModelMessage } from '../language-model'
import { composeSecondSpeakerRemark, composeAnswer } from './compose-answer'
import { buildPrompt, canModelAnswer, MAX_PROMPT_MESSAGES } from './model-prompt'
import { getPetFacts } from './facts'
import { getCompanionKind } from './kinds'
import { chooseSpeakers } from './speakers'
import { analyzeMessage } from './analyze-message'

/** An answer of a companion. A companion is a pet or plant that chats with its owner. */
export interface CompanionAnswer {
  pet: Pet
  content: string
  /**
   * The prompt for a language model that may write this answer in other words. Missing if the answer must be sent as it
   * is.
   */
  prompt?: ModelMessage[]
}

/** Maximum number of earlier messages that are used to understand a message. */
const MAX_PREVIOUS_MESSAGES = 30
/** Number of earlier messages whose sentences a companion doesn't repeat. */
const MAX_MESSAGES_WITHOUT_REPETITION = 120

/** Creates the answers to a message. Usually one companion answers, in a group sometimes two. */
export function createAnswers(store: Store, conversation: Conversation, userMessage: Message): CompanionAnswer[] {
  const conversations = createConversationAccess(store)
  const members = conversations.getMembers(conversation)
  // Answers to earlier messages may have been saved after this message, so they are included whatever their id is.
  const previousMessages = conversations
    .getMessages(conversation)
    .filter(({ id, senderType }) => id < userMessage.id || senderType !== 'USER')
  const analysis = analyzeMessage(store, userMessage, previousMessages.slice(-MAX_PREVIOUS_MESSAGES), members)
  const recentMessages = previousMessages.slice(-MAX_PROMPT_MESSAGES)
  const lastSpeakerId = previousMessages.findLast(({ senderType }) => senderType !== 'USER')?.senderId
  const lastSpeaker = members.find(({ id }) => id === lastSpeakerId)
  const previousAnswers = previousMessages
    .slice(-MAX_MESSAGES_WITHOUT_REPETITION)
    .filter(({ senderType }) => senderType !== 'USER')

  const answers: CompanionAnswer[] = []
  for (const { pet, isRemark } of chooseSpeakers(members, userMessage.content, analysis, lastSpeaker)) {
    const previousTexts = [...previousAnswers, ...answers].map(({ content }) => content)
    const facts = { ...getPetFacts(store, pet), ...analysis.facts }
    const content = isRemark
      ? composeSecondSpeakerRemark(
          getCompanionKind(pet),
          analysis,
          { ...facts, other: answers[0]!.pet.name },
          previousTexts,
        )
      : composeAnswer(getCompanionKind(pet), analysis, facts, previousTexts)
    // If the user addresses two companions, both may give the same first aid. Then only one answers.
    const isRepetition = answers.some((answer) => content?.includes(answer.content))
    if (!content || isRepetition) continue
    // A language model may only write the first answer. The second one is a short remark from the app's own texts.
    const mayUseModel = !answers.length && canModelAnswer(analysis, recentMessages)
    answers.push({
      pet,
      content,
      ...(mayUseModel && { prompt: buildPrompt(pet, facts, content, recentMessages, userMessage) }),
    })
  }
  return answers
}
