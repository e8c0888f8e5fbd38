import { setImmediate, setTimeout as wait } from 'node:timers/promises'
import type { AnswerPlan, Backend } from '../core/routes'
import { defineTable } from '../core/store'
import { createFairQueue } from '../core/fair-queue'
import { waitForGuides } from '../pets/guides'
import { createAnswerStream } from './answer-stream'
import { createChatPoints } from './chat-points'
import { createAnswers, type CompanionAnswer } from './companions/create-answers'
import { trainTopicClassifiers } from './companions/help-topics'
import type { Connections } from './connections'
import {
  type Conversation,
  createConversationAccess,
  type Message,
  buildRequestId,
  toMessageRecord,
} from './conversations'
import { createLanguageModel } from './language-model'

/**
 * Messages of users that have no answer yet. They are saved, so that they are answered even if the backend stops in
 * between. `id` is the id of the message, `price` the points that its answer costs.
 */
const UNANSWERED_MESSAGES = defineTable<{ id: number; owner: number; price: number }>('chat-questions')

const THINKING_MS = 600
/** Milliseconds between two checks whether the answer of a language model is still needed. */
const CHECK_INTERVAL_MS = 500

type SavedAnswer = Message & { requestId: string }

/**
 * Creates the service that answers the messages of users. An answer from the app's own texts is saved first and then
 * sent word by word. An answer from a language model is sent while it is being written, and saved at its end.
 */
export function createAnswerService({ api, site, store, bus }: Backend, connections: Connections) {
  const conversations = createConversationAccess(store)
  const unansweredMessages = store.open(UNANSWERED_MESSAGES)
  const points = createChatPoints(store)
  const model = createLanguageModel()
  /** Takes one message of each user in turn, so that a user with a thousand messages doesn't delay the others. */
  const runInTurn = createFairQueue(1)
  let testAnswerPlans: AnswerPlan[] = []
  /** The last answer that was started in each conversation, by conversation id. The next answer waits for it. */
  const lastAnswerByConversation = new Map<number, Promise<void>>()
  const activeMessageIds = new Set<number>()
  /** Functions that end the running answer of a language model, by conversation id. */
  const finishByConversation = new Map<number, () => void>()
  bus.on('reset', () => (testAnswerPlans = []))
  // Training keeps the processor busy, so it starts only after the first request was answered.
  site.server.once('request', (_, response) => response.once('close', trainTopicClassifiers))
  let isClosed = false
  api.addHook('onClose', async () => void (isClosed = true))

  /**
   * Returns the conversation of a message that still needs an answer. Returns undefined if it was answered, or if the
   * message or the conversation was removed.
   */
  function findConversationToAnswer({ id, conversationId }: Message) {
    return unansweredMessages.get(id) && conversations.findMessage(id) && conversations.findConversation(conversationId)
  }

  function createAnswersToMessage(userMessage: Message, { text }: AnswerPlan): CompanionAnswer[] {
    const conversation = findConversationToAnswer(userMessage)
    const answers = conversation ? createAnswers(store, conversation, userMessage) : []
    return text && answers[0] ? [{ pet: answers[0].pet, content: text }, ...answers.slice(1)] : answers
  }

  /**
   * Saves the answers to a message and subtracts their price from the user's points. Leaves out companions that have
   * been removed from the conversation in the meantime.
   */
  function saveAnswers(userMessage: Message, answers: CompanionAnswer[]): SavedAnswer[] {
    const conversation = findConversationToAnswer(userMessage)
    const price = unansweredMessages.get(userMessage.id)?.price ?? 0
    unansweredMessages.remove(userMessage.id)
    if (!conversation) return []
    const memberAnswers = answers.filter(({ pet }) => conversation.petIds.includes(pet.id))
    if (memberAnswers.length) points.subtractPoints(userMessage.owner, price)
    return memberAnswers.map(({ pet, content }, index) => {
      const requestId = buildRequestId(userMessage.id, index)
      const sender = { senderType: 'PET', senderId: pet.id, senderName: pet.name } as const
      return {
        ...conversations.addMessage(conversation, { content, messageType: 'TEXT', ...sender, requestId }),
        requestId,
      }
    })
  }

  async function sendAnswer(answer: SavedAnswer, userMessage: Message, plan: AnswerPlan, isAlreadyStreamed: boolean) {
    const stream = createAnswerStream(connections, userMessage, answer)
    if (!plan.whole && !isAlreadyStreamed) {
      stream.sendStartFrame()
      await stream.sendWords(answer.content, plan)
    }
    connections.sendFrames(answer.owner, { type: 'chat_message', data: toMessageRecord(answer) })
    if (plan.twice) connections.sendFrames(answer.owner, { type: 'chat_message', data: toMessageRecord(answer) })
    stream.sendEndFrame()
  }

  /**
   * Lets a language model write the first answer and sends it sentence by sentence. Returns the saved answers, or
   * undefined if the model wrote nothing and the app's own text must be used.
   */
  async function streamModelAnswer(userMessage: Message, [firstAnswer, ...otherAnswers]: CompanionAnswer[]) {
    if (!firstAnswer?.prompt || !model.isReadyForUser(userMessage.owner)) return undefined
    let modelText = ''
    let savedAnswers: SavedAnswer[] | undefined
    const saveModelAnswer = () =>
      (savedAnswers ??= saveAnswers(userMessage, [{ ...firstAnswer, content: modelText.trim() }, ...otherAnswers]))
    const isAnswerStillNeeded = () =>
      !!savedAnswers || (!isClosed && !!findConversationToAnswer(userMessage)?.petIds.includes(firstAnswer.pet.id))

    const abortController = new AbortController()
    const checkTimer = setInterval(() => isAnswerStillNeeded() || abortController.abort(), CHECK_INTERVAL_MS)
    finishByConversation.set(userMessage.conversationId, () => {
      if (!modelText) return
      saveModelAnswer()
      abortController.abort()
    })
    const stream = createAnswerStream(connections, userMessage, {
      requestId: buildRequestId(userMessage.id, 0),
      senderId: firstAnswer.pet.id,
      senderName: firstAnswer.pet.name,
    })
    for await (const sentence of model.generateSentences(
      userMessage.owner,
      firstAnswer.prompt,
      abortController.signal,
    )) {
      if (!modelText) stream.sendStartFrame()
      modelText += sentence
      await stream.sendWords(sentence, { shouldContinue: isAnswerStillNeeded })
    }
    clearInterval(checkTimer)
    finishByConversation.delete(userMessage.conversationId)

    if (!modelText || isClosed) return undefined
    if (isAnswerStillNeeded()) return store.runTransaction(saveModelAnswer)
    stream.sendEndFrame()
    return []
  }

  async function answerMessage(userMessage: Message) {
    const plan = testAnswerPlans.shift() ?? {}
    if (plan.never) return
    await Promise.all([
      wait(plan.delay ?? THINKING_MS, undefined, { ref: false }),
      waitForGuides(),
      trainTopicClassifiers(),
    ])
    await runInTurn(String(userMessage.owner), () => setImmediate())
    if (isClosed) return
    const answers = createAnswersToMessage(userMessage, plan)
    const modelAnswers = await streamModelAnswer(userMessage, answers)
    if (isClosed) return
    const savedAnswers = modelAnswers ?? store.runTransaction(() => saveAnswers(userMessage, answers))
    await store.waitUntilSaved()
    for (const answer of savedAnswers) await sendAnswer(answer, userMessage, plan, answer === modelAnswers?.[0])
    if (savedAnswers.length) sendRemainingPoints(userMessage.owner)
  }

  const sendRemainingPoints = (userId: number) =>
    connections.sendFrames(userId, { type: 'points_update', data: { points: points.getPoints(userId) } })

  return {
    /** Tests call this to determine how the next message is answered. */
    planTestAnswer: (plan: AnswerPlan) => void testAnswerPlans.push(plan),
    sendRemainingPoints,

    /** Returns the user's points, less those that the answers to their waiting messages will cost. */
    getAvailablePoints: (userId: number) =>
      unansweredMessages.where('owner', userId).reduce((left, { price }) => left - price, points.getPoints(userId)),

    /**
     * Notes that a message needs an answer. Call this in the same transaction that saves the message, so that either
     * both are saved or none.
     */
    addUnansweredMessage: ({ id, owner, messageType }: Message) =>
      unansweredMessages.add({ id, owner, price: messageType === 'TEXT' ? 1 : 0 }),

    /**
     * Ends the running answer of a language model, because the user has written again. The text so far is saved as the
     * answer. Call this before the new message is saved, so that the answer comes first.
     */
    finishModelAnswer: ({ id }: Conversation) => finishByConversation.get(id)?.(),

    /**
     * Answers a message, after the earlier messages of its conversation. If it was answered already, sends the saved
     * answers again, because the phone may have missed them.
     */
    startAnswer(userMessage: Message) {
      if (activeMessageIds.has(userMessage.id)) return
      if (!unansweredMessages.get(userMessage.id)) {
        const savedAnswers = conversations.getAnswers(userMessage)
        return connections.sendFrames(
          userMessage.owner,
          ...savedAnswers.map((answer) => ({ type: 'chat_message', data: toMessageRecord(answer) }) as const),
        )
      }
      activeMessageIds.add(userMessage.id)
      const nextAnswer = (lastAnswerByConversation.get(userMessage.conversationId) ?? Promise.resolve())
        .then(() => answerMessage(userMessage))
        .catch((error) => console.error('Answering failed:', error))
        .finally(() => activeMessageIds.delete(userMessage.id))
      lastAnswerByConversation.set(userMessage.conversationId, nextAnswer)
    },

    /** Answers the messages that were waiting when the backend stopped. */
    resumeAnswers() {
      for (const { id } of unansweredMessages.getAllRecords()) {
        const userMessage = conversations.findMessage(id)
        if (userMessage) this.startAnswer(userMessage)
        else unansweredMessages.remove(id)
      }
    },
  }
}

export type AnswerService = ReturnType<typeof createAnswerService>
