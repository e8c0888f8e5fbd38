import { setTimeout as wait } from 'node:timers/promises'
import type { Connections } from './connections'
import type { Message } from './conversations'

/** ms between two words. */
const PAUSE = 70

const words = new Intl.Segmenter('zh', { granularity: 'word' })

/** What is stored of it at its end may have no time yet. */
type Beginning = Pick<Message, 'senderId' | 'senderName'> & { requestId: string; sendTime?: number }

/** Tells a user's phones of an answer while it is being written. */
export function openAnswerStream(connections: Connections, question: Message, answer: Beginning) {
  const { conversationId, clientMessageId, owner } = question
  const { requestId, senderId, senderName } = answer
  const part = { conversationId, requestId, clientMessageId, senderId, senderName }
  let send: ReturnType<Connections['audienceOf']>
  let time: number
  let place = 0
  return {
    start() {
      time = answer.sendTime ?? Date.now()
      send = connections.audienceOf(owner)
      send({ type: 'chat_start', data: part })
    },

    /** Word by word, as long as somebody wants it. */
    async say(text: string, { isWanted, gaps }: { isWanted?: () => boolean; gaps?: boolean } = {}) {
      for (const { segment: content } of words.segment(text)) {
        await wait(PAUSE)
        if (isWanted?.() === false) return
        const data = { ...part, id: `${requestId}-${place}`, content, timestamp: time + place }
        if (!gaps || place % 2 === 0) send({ type: 'chat_delta', data })
        place++
      }
    },

    end: () => connections.send(owner, { type: 'chat_complete', data: part }),
  }
}
