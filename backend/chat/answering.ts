import { setTimeout as wait } from 'node:timers/promises'
import type { IncomingFrame } from '../../app/data/chat/frames'
import type { AnswerPlan, Backend } from '../core/area'
import { defineTable } from '../core/store'
import { guidesRead } from '../pets/guides'
import { chatPointsOf } from './chat-points'
import { answersTo } from './companions/companion'
import { learnConcerns } from './companions/concerns'
import type { Connections } from './connections'
import { conversationsOf, type Message, requestIdOf, told } from './conversations'

/** Messages that still wait for their answer, by their ids: also those that the backend was stopped over. */
const QUESTIONS = defineTable<{ id: number; owner: number; price: number }>('chat-questions')

const THINKING = 600
const PAUSE = 70

const words = new Intl.Segmenter('zh', { granularity: 'word' })

/** Answers what users write: stored whole first, then sent word by word to whoever is connected. */
export function answering({ api, site, store, bus }: Backend, connections: Connections) {
  const conversations = conversationsOf(store)
  const questions = store.open(QUESTIONS)
  const points = chatPointsOf(store)
  let plans: AnswerPlan[] = []
  /** Conversations in which somebody answers; one thing after the other. */
  const busy = new Map<number, Promise<void>>()
  const underWay = new Set<number>()
  bus.on('reset', () => (plans = []))
  // Whoever opens the app comes first.
  site.server.once('request', (_, response) => response.once('close', learnConcerns))
  let isClosed = false
  api.addHook('onClose', async () => void (isClosed = true))

  /** Stores the answer to a message and takes its point. Nothing when it has become pointless meanwhile. */
  function settle(question: Message, plan: AnswerPlan) {
    const price = questions.get(question.id)?.price
    const conversation = conversations.get(question.conversationId)
    questions.remove(question.id)
    if (price === undefined || !conversation || !conversations.message(question.id)) return []
    const lines = answersTo(store, conversation, question)
    if (plan.text && lines[0]) lines[0].content = plan.text
    if (lines.length) points.take(question.owner, price)
    return lines.map(({ pet, content }, place) =>
      conversations.say(conversation, {
        content,
        messageType: 'TEXT',
        senderType: 'PET',
        senderId: pet.id,
        senderName: pet.name,
        requestId: requestIdOf(question.id, place),
      }),
    )
  }

  async function stream(answer: Message, question: Message, plan: AnswerPlan) {
    const { conversationId, senderId, senderName } = answer
    const requestId = answer.requestId!
    const part = { conversationId, requestId, clientMessageId: question.clientMessageId, senderId, senderName }
    const send = (frame: IncomingFrame) => connections.send(answer.owner, frame)
    if (!plan.whole) {
      send({ type: 'chat_start', data: part })
      let place = 0
      for (const { segment: content } of words.segment(answer.content)) {
        await wait(PAUSE)
        const data = { ...part, id: `${requestId}-${place}`, content, timestamp: answer.sendTime + place }
        if (!plan.gaps || place % 2 === 0) send({ type: 'chat_delta', data })
        place++
      }
    }
    send({ type: 'chat_message', data: told(answer) })
    if (plan.twice) send({ type: 'chat_message', data: told(answer) })
    send({ type: 'chat_complete', data: part })
  }

  async function answer(question: Message) {
    const plan = plans.shift() ?? {}
    if (plan.never) return
    await Promise.all([wait(plan.delay ?? THINKING, undefined, { ref: false }), guidesRead(), learnConcerns()])
    if (isClosed) return
    const answers = store.run(() => settle(question, plan))
    await store.saved()
    for (const one of answers) await stream(one, question, plan)
    if (answers.length) tellPoints(question.owner)
  }

  const tellPoints = (userId: number) =>
    connections.send(userId, { type: 'points_update', data: { points: points.of(userId) } })

  return {
    plan: (plan: AnswerPlan) => void plans.push(plan),
    tellPoints,

    /** Points that no waiting message will cost. */
    pointsLeft: (userId: number) =>
      questions.where('owner', userId).reduce((left, { price }) => left - price, points.of(userId)),

    /** To be called with the message itself, so that either both are stored or none. */
    expect: ({ id, owner, messageType }: Message) =>
      questions.add({ id, owner, price: messageType === 'TEXT' ? 1 : 0 }),

    /** Answers a message after those before it. An answer that the phone has missed is told again. */
    begin(question: Message) {
      if (underWay.has(question.id)) return
      if (!questions.get(question.id)) {
        const known = conversations.answersTo(question)
        return connections.send(
          question.owner,
          ...known.map((one) => ({ type: 'chat_message', data: told(one) }) as const),
        )
      }
      underWay.add(question.id)
      const turn = (busy.get(question.conversationId) ?? Promise.resolve())
        .then(() => answer(question))
        .catch((error) => console.error('Answering failed:', error))
        .finally(() => underWay.delete(question.id))
      busy.set(question.conversationId, turn)
    },

    /** Takes up what the backend was stopped over. */
    resume() {
      for (const { id } of questions.all()) {
        const question = conversations.message(id)
        if (question) this.begin(question)
        else questions.remove(id)
      }
    },
  }
}

export type Answering = ReturnType<typeof answering>
