import { setImmediate, setTimeout as wait } from 'node:timers/promises'
import type { AnswerPlan, Backend } from '../core/area'
import { defineTable } from '../core/store'
import { createTurns } from '../core/turns'
import { guidesRead } from '../pets/guides'
import { openAnswerStream } from './answer-stream'
import { chatPointsOf } from './chat-points'
import { answersTo, type Line } from './companions/companion'
import { learnConcerns } from './companions/concerns'
import type { Connections } from './connections'
import { type Conversation, conversationsOf, type Message, requestIdOf, told } from './conversations'
import { languageModel } from './language-model'

/** Messages that still wait for their answer, by their ids: also those that the backend was stopped over. */
const QUESTIONS = defineTable<{ id: number; owner: number; price: number }>('chat-questions')

const THINKING = 600
/** ms between two looks at whether somebody still waits for what a model says. */
const LOOK = 500

type Answer = Message & { requestId: string }

/**
 * Answers what users write. Our own texts are stored whole first, then sent word by word to whoever is connected. What a
 * language model says is sent as it comes and stored at its end, or not at all.
 */
export function answering({ api, site, store, bus }: Backend, connections: Connections) {
  const conversations = conversationsOf(store)
  const questions = store.open(QUESTIONS)
  const points = chatPointsOf(store)
  const model = languageModel()
  /** Users take turns: when somebody waits for a thousand answers, the others wait for one of them, not for all. */
  const inTurn = createTurns(1)
  let plans: AnswerPlan[] = []
  /** Conversations in which somebody answers; one thing after the other. */
  const busy = new Map<number, Promise<void>>()
  const underWay = new Set<number>()
  /** What ends the answer that a model is giving in a conversation. */
  const speeches = new Map<number, () => void>()
  bus.on('reset', () => (plans = []))
  // Whoever opens the app comes first.
  site.server.once('request', (_, response) => response.once('close', learnConcerns))
  let isClosed = false
  api.addHook('onClose', async () => void (isClosed = true))

  /** Where a message waits for its answer; nowhere when that has become pointless. */
  function placeOf({ id, conversationId }: Message) {
    return questions.get(id) && conversations.message(id) && conversations.get(conversationId)
  }

  function linesFor(question: Message, { text }: AnswerPlan): Line[] {
    const conversation = placeOf(question)
    const lines = conversation ? answersTo(store, conversation, question) : []
    return text && lines[0] ? [{ pet: lines[0].pet, content: text }, ...lines.slice(1)] : lines
  }

  /** Stores the answer to a message and takes its point. */
  function settle(question: Message, lines: Line[]): Answer[] {
    const conversation = placeOf(question)
    const price = questions.get(question.id)?.price ?? 0
    questions.remove(question.id)
    if (!conversation) return []
    const said = lines.filter(({ pet }) => conversation.petIds.includes(pet.id))
    if (said.length) points.take(question.owner, price)
    return said.map(({ pet, content }, place) => {
      const requestId = requestIdOf(question.id, place)
      const sender = { senderType: 'PET', senderId: pet.id, senderName: pet.name } as const
      return { ...conversations.say(conversation, { content, messageType: 'TEXT', ...sender, requestId }), requestId }
    })
  }

  async function tell(answer: Answer, question: Message, plan: AnswerPlan, isTold: boolean) {
    const stream = openAnswerStream(connections, question, answer)
    if (!plan.whole && !isTold) {
      stream.start()
      await stream.say(answer.content, plan)
    }
    connections.send(answer.owner, { type: 'chat_message', data: told(answer) })
    if (plan.twice) connections.send(answer.owner, { type: 'chat_message', data: told(answer) })
    stream.end()
  }

  /** Lets a language model say the first line in its own words. Undefined when it has none, and ours has to come. */
  async function improvise(question: Message, [line, ...others]: Line[]) {
    if (!line?.briefing || !model.isReady(question.owner)) return undefined
    let speech = ''
    let answers: Answer[] | undefined
    const settleSpeech = () => (answers ??= settle(question, [{ ...line, content: speech.trim() }, ...others]))
    const isWanted = () => !!answers || (!isClosed && !!placeOf(question)?.petIds.includes(line.pet.id))

    const end = new AbortController()
    const watch = setInterval(() => isWanted() || end.abort(), LOOK)
    speeches.set(question.conversationId, () => {
      if (!speech) return
      settleSpeech()
      end.abort()
    })
    const stream = openAnswerStream(connections, question, {
      requestId: requestIdOf(question.id, 0),
      senderId: line.pet.id,
      senderName: line.pet.name,
    })
    for await (const sentence of model.sentences(question.owner, line.briefing, end.signal)) {
      if (!speech) stream.start()
      speech += sentence
      await stream.say(sentence, { isWanted })
    }
    clearInterval(watch)
    speeches.delete(question.conversationId)

    if (!speech || isClosed) return undefined
    if (isWanted()) return store.run(settleSpeech)
    stream.end()
    return []
  }

  async function answer(question: Message) {
    const plan = plans.shift() ?? {}
    if (plan.never) return
    await Promise.all([wait(plan.delay ?? THINKING, undefined, { ref: false }), guidesRead(), learnConcerns()])
    await inTurn(String(question.owner), () => setImmediate())
    if (isClosed) return
    const lines = linesFor(question, plan)
    const speech = await improvise(question, lines)
    if (isClosed) return
    const answers = speech ?? store.run(() => settle(question, lines))
    await store.saved()
    for (const one of answers) await tell(one, question, plan, one === speech?.[0])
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

    /**
     * Whoever writes on has heard enough: what a model has said so far is its answer. So it stands before the new message,
     * which is to be stored next.
     */
    interrupt: ({ id }: Conversation) => speeches.get(id)?.(),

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
