import { reactive } from 'vue'
import type { ChatSocketFrame } from '../../services/chat-connection'
import { formatClockTime, isUnsent, toChatMessage, type ChatMessage } from '../../services/chat-message'
import { keyOf, type History } from './history'

type Told = ChatSocketFrame['data']
type ToldPart = Exclude<ChatSocketFrame, { type: 'chat_message' }>['data']

/** ms for each character of an answer that came in one piece. */
const PACE = 50

/** What is seen of answers that are still being written, by the key of their message. */
export type TypewriterMessages = Map<string, string>
export const createTypewriter = (): TypewriterMessages => reactive(new Map<string, string>())

/** Answers that arrive piece by piece, or are revealed character by character. */
export function createAnswers(chatId: string, history: History, typewriterMessages: TypewriterMessages) {
  const { messages, join } = history
  const typewriterTimers = new Map<string, ReturnType<typeof setInterval>>()

  const answerIn = (stream: string) => messages.value.findLast((one) => !one.isMine && one.requestId === stream)

  /** Whatever answers a message has it. */
  function confirm({ clientMessageId }: Told): void {
    const own = messages.value.findLast(({ id }) => id === String(clientMessageId))
    if (own && isUnsent(own)) join([{ ...own, status: 'sent' }])
  }

  function handleChatStart(told: ToldPart): void {
    confirm(told)
    const stream = told.requestId
    if (answerIn(stream)) return
    // By the backend's clock, which may not be the phone's: after all that was said.
    const timestamp = (messages.value.findLast((one) => !isUnsent(one))?.timestamp ?? Date.now() - 1) + 1
    typewriterMessages.set(stream, '')
    join([
      {
        id: stream,
        requestId: stream,
        chatId,
        messageType: 'TEXT',
        content: '',
        timestamp,
        time: formatClockTime(timestamp),
        isMine: false,
        status: 'sent',
        senderId: String(told.senderId ?? told.operatorUserId ?? ''),
        senderName: told.senderName,
      },
    ])
  }

  function handleStreamDelta(told: ToldPart): void {
    const stream = told.requestId
    if (!answerIn(stream)) handleChatStart(told)
    // Of an answer that is complete already nothing is missing.
    const written = typewriterMessages.get(stream)
    if (written !== undefined) typewriterMessages.set(stream, written + String(told.content ?? ''))
  }

  function handleChatComplete(told: ToldPart): void {
    const answer = answerIn(told.requestId)
    if (!answer || typewriterTimers.has(keyOf(answer))) return
    finish(keyOf(answer))
    // The backend has not told the whole of it, nor its own name for it.
    if (!answer.serverId) void history.catchUp()
  }

  /** Shows the whole text, as far as it is known. */
  function finish(key: string): void {
    clearInterval(typewriterTimers.get(key))
    typewriterTimers.delete(key)
    const written = typewriterMessages.get(key)
    const answer = messages.value.findLast((one) => keyOf(one) === key)
    if (answer && !answer.content && written) join([{ ...answer, content: written }])
    typewriterMessages.delete(key)
  }

  /** Reveals an answer that came in one piece. */
  function startTypewriter(answer: ChatMessage): void {
    const key = keyOf(answer)
    const characters = [...answer.content]
    let shown = 0
    const reveal = () => {
      typewriterMessages.set(key, characters.slice(0, shown).join(''))
      if (++shown > characters.length) finish(key)
    }
    reveal()
    typewriterTimers.set(key, setInterval(reveal, PACE))
  }

  function handleWsMessage(told: Told, isWatched: boolean): void {
    const message = toChatMessage(told, chatId)
    if (message.isMine) return join([message])
    confirm(told)
    // A backend that does not name the stream means the one that this companion is writing.
    message.requestId ??= messages.value.findLast(
      (one) => typewriterMessages.has(keyOf(one)) && one.senderId === message.senderId,
    )?.requestId
    const before = messages.value.findLast(
      ({ id, requestId }) => id === message.id || (!!requestId && requestId === message.requestId),
    )
    join([message])
    if (!before) {
      if (isWatched && message.messageType === 'TEXT') startTypewriter(message)
    } else if (!typewriterTimers.has(keyOf(before))) finish(keyOf(before))
  }

  // An answer that was begun before the page was opened.
  for (const one of messages.value) {
    if (one.isMine || one.serverId) continue
    typewriterMessages.set(keyOf(one), one.content)
    join([{ ...one, content: '' }])
  }

  return {
    /** `isWatched`: somebody is looking, so that there is a point in revealing a text bit by bit. */
    hear({ type, data }: ChatSocketFrame, isWatched: boolean): void {
      const isHere = data.chatId === chatId
      const answersHere = () => messages.value.some(({ id }) => id === String(data.clientMessageId))
      if (type === 'chat_message') return void (isHere && handleWsMessage(data, isWatched))
      if (!isHere && !(data.clientMessageId && answersHere())) return
      if (type === 'chat_start') handleChatStart(data)
      if (type === 'chat_delta') handleStreamDelta(data)
      if (type === 'chat_complete') handleChatComplete(data)
    },

    /** Nobody watches any more. */
    finishReveals(): void {
      for (const key of [...typewriterTimers.keys()]) finish(key)
    },

    /** Nobody goes on writing: what is there stands as it is. */
    finishAll(): void {
      for (const key of [...typewriterMessages.keys()]) finish(key)
    },
  }
}
