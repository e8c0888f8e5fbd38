import { setTimeout as wait } from 'node:timers/promises'
import type { Connections } from './connections'
import type { Message } from './conversations'

/** Milliseconds between two words of an answer. */
const WORD_PAUSE_MS = 70

const wordSegmenter = new Intl.Segmenter('zh', { granularity: 'word' })

/**
 * The sender and the id of an answer. An answer that a language model is still writing has no `sendTime` yet, because
 * it is saved at its end.
 */
type AnswerStart = Pick<Message, 'senderId' | 'senderName'> & { requestId: string; sendTime?: number }

/** Sends an answer to the user's phones word by word, so that it looks as if the companion is typing. */
export function createAnswerStream(connections: Connections, userMessage: Message, answer: AnswerStart) {
  const { conversationId, clientMessageId, owner } = userMessage
  const { requestId, senderId, senderName } = answer
  const commonFields = { conversationId, requestId, clientMessageId, senderId, senderName }
  let send: ReturnType<Connections['createSenderToCurrentPhones']>
  let startTime: number
  let partIndex = 0
  return {
    sendStartFrame() {
      startTime = answer.sendTime ?? Date.now()
      send = connections.createSenderToCurrentPhones(owner)
      send({ type: 'chat_start', data: commonFields })
    },

    /**
     * Sends a text word by word, until `shouldContinue` returns false. With `gaps`, every second word is left out, for
     * tests.
     */
    async sendWords(text: string, { shouldContinue, gaps }: { shouldContinue?: () => boolean; gaps?: boolean } = {}) {
      for (const { segment: content } of wordSegmenter.segment(text)) {
        await wait(WORD_PAUSE_MS)
        if (shouldContinue?.() === false) return
        const data = { ...commonFields, id: `${requestId}-${partIndex}`, content, timestamp: startTime + partIndex }
        if (!gaps || partIndex % 2 === 0) send({ type: 'chat_delta', data })
        partIndex++
      }
    },

    sendEndFrame: () => connections.sendFrames(owner, { type: 'chat_complete', data: commonFields }),
  }
}
