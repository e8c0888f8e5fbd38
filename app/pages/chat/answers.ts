import { reactive } from 'vue'
import type { ChatSocketFrame } from '../../services/chat-connection'
import { formatClockTime, isUnsent, toChatMessage, type ChatMessage } from '../../services/chat-message'
import { getMessageKey, type ChatHistory } from './history'

type FrameData = ChatSocketFrame['data']
type AnswerFrameData = Exclude<ChatSocketFrame, { type: 'chat_message' }>['data']

/** ms for each character of an answer that came in one piece. */
const MS_PER_CHARACTER = 50

/** What is seen of answers that are still being written, by the key of their message. */
export type TypewriterMessages = Map<string, string>
export const createTypewriterMessages = (): TypewriterMessages => reactive(new Map<string, string>())

/** Answers that arrive piece by piece, or are revealed character by character. */
export function createAnswerDisplay(chatId: string, history: ChatHistory, typewriterMessages: TypewriterMessages) {
  const { messages, join: addMessages } = history
  const typewriterTimers = new Map<string, ReturnType<typeof setInterval>>()

  const findAnswer = (requestId: string) => messages.value.findLast((one) => !one.isMine && one.requestId === requestId)

  /** Whatever answers a message has it. */
  function markQuestionAsSent({ clientMessageId }: FrameData): void {
    const question = messages.value.findLast(({ id }) => id === String(clientMessageId))
    if (question && isUnsent(question)) addMessages([{ ...question, status: 'sent' }])
  }

  function handleChatStart(frameData: AnswerFrameData): void {
    markQuestionAsSent(frameData)
    const requestId = frameData.requestId
    if (findAnswer(requestId)) return
    // By the backend's clock, which may not be the phone's: after all that was said.
    const timestamp = (messages.value.findLast((one) => !isUnsent(one))?.timestamp ?? Date.now() - 1) + 1
    typewriterMessages.set(requestId, '')
    addMessages([
      {
        id: requestId,
        requestId,
        chatId,
        messageType: 'TEXT',
        content: '',
        timestamp,
        time: formatClockTime(timestamp),
        isMine: false,
        status: 'sent',
        senderId: String(frameData.senderId ?? frameData.operatorUserId ?? ''),
        senderName: frameData.senderName,
      },
    ])
  }

  function handleStreamDelta(frameData: AnswerFrameData): void {
    const requestId = frameData.requestId
    if (!findAnswer(requestId)) handleChatStart(frameData)
    // Of an answer that is complete already nothing is missing.
    const shownText = typewriterMessages.get(requestId)
    if (shownText !== undefined) typewriterMessages.set(requestId, shownText + String(frameData.content ?? ''))
  }

  function handleChatComplete(frameData: AnswerFrameData): void {
    const answer = findAnswer(frameData.requestId)
    if (!answer || typewriterTimers.has(getMessageKey(answer))) return
    showFullAnswer(getMessageKey(answer))
    // The backend has not told the whole of it, nor its own name for it.
    if (!answer.serverId) void history.loadMissedMessages()
  }

  /** Shows the whole text, as far as it is known. */
  function showFullAnswer(key: string): void {
    clearInterval(typewriterTimers.get(key))
    typewriterTimers.delete(key)
    const shownText = typewriterMessages.get(key)
    const answer = messages.value.findLast((one) => getMessageKey(one) === key)
    if (answer && !answer.content && shownText) addMessages([{ ...answer, content: shownText }])
    typewriterMessages.delete(key)
  }

  /** Reveals an answer that came in one piece. */
  function startTypewriter(answer: ChatMessage): void {
    const key = getMessageKey(answer)
    const characters = [...answer.content]
    let shownCount = 0
    const showNextCharacter = () => {
      typewriterMessages.set(key, characters.slice(0, shownCount).join(''))
      if (++shownCount > characters.length) showFullAnswer(key)
    }
    showNextCharacter()
    typewriterTimers.set(key, setInterval(showNextCharacter, MS_PER_CHARACTER))
  }

  function handleWsMessage(frameData: FrameData, isPageShown: boolean): void {
    const message = toChatMessage(frameData, chatId)
    if (message.isMine) return addMessages([message])
    markQuestionAsSent(frameData)
    // A backend that does not name the stream means the one that this companion is writing.
    message.requestId ??= messages.value.findLast(
      (one) => typewriterMessages.has(getMessageKey(one)) && one.senderId === message.senderId,
    )?.requestId
    const knownMessage = messages.value.findLast(
      ({ id, requestId }) => id === message.id || (!!requestId && requestId === message.requestId),
    )
    addMessages([message])
    if (!knownMessage) {
      if (isPageShown && message.messageType === 'TEXT') startTypewriter(message)
    } else if (!typewriterTimers.has(getMessageKey(knownMessage))) showFullAnswer(getMessageKey(knownMessage))
  }

  // An answer that was begun before the page was opened.
  for (const message of messages.value) {
    if (message.isMine || message.serverId) continue
    typewriterMessages.set(getMessageKey(message), message.content)
    addMessages([{ ...message, content: '' }])
  }

  return {
    /** `isWatched`: somebody is looking, so that there is a point in revealing a text bit by bit. */
    processFrame({ type, data }: ChatSocketFrame, isPageShown: boolean): void {
      const isThisChat = data.chatId === chatId
      const isAnswerToThisChat = () => messages.value.some(({ id }) => id === String(data.clientMessageId))
      if (type === 'chat_message') return void (isThisChat && handleWsMessage(data, isPageShown))
      if (!isThisChat && !(data.clientMessageId && isAnswerToThisChat())) return
      if (type === 'chat_start') handleChatStart(data)
      if (type === 'chat_delta') handleStreamDelta(data)
      if (type === 'chat_complete') handleChatComplete(data)
    },

    /** Nobody watches any more. */
    finishTypewriters(): void {
      for (const key of [...typewriterTimers.keys()]) showFullAnswer(key)
    },

    /** Nobody goes on writing: what is there stands as it is. */
    finishAllAnswers(): void {
      for (const key of [...typewriterMessages.keys()]) showFullAnswer(key)
    },
  }
}
