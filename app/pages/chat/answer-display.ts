import type { ChatSocketFrame } from '../../services/chat-connection'
import { formatClockTime, isUnsent, toChatMessage, type ChatMessage } from '../../services/chat-message'
import { getMessageKey, type ChatHistory } from './history'

type FrameData = ChatSocketFrame['data']
type AnswerFrameData = Exclude<ChatSocketFrame, { type: 'chat_message' }>['data']

/** Milliseconds between two characters, when a complete answer is shown as if it were being typed. */
const MS_PER_CHARACTER = 50

/** The visible text of each answer that is not yet shown completely, by the answer's key from `getMessageKey`. */
export type TypewriterMessages = Map<string, string>

/**
 * Shows the answers of companions bit by bit, as if they were being typed. Some answers arrive in pieces. Others arrive
 * complete, and a timer shows them character by character.
 */
export function createAnswerDisplay(chatId: string, history: ChatHistory, typewriterMessages: TypewriterMessages) {
  const { messages, addMessages } = history
  const typewriterTimers = new Map<string, ReturnType<typeof setInterval>>()

  const findAnswer = (requestId: string) =>
    messages.value.findLast((message) => !message.isMine && message.requestId === requestId)

  /** Marks the user's message as sent when an answer to it arrives, because then the backend must have received it. */
  function markQuestionAsSent({ clientMessageId }: FrameData): void {
    const question = messages.value.findLast(({ id }) => id === String(clientMessageId))
    if (question && isUnsent(question)) addMessages([{ ...question, status: 'sent' }])
  }

  /** Adds an empty answer to the chat when a companion begins to write. */
  function handleChatStart(newAnswer: AnswerFrameData): void {
    markQuestionAsSent(newAnswer)
    const requestId = newAnswer.requestId
    if (findAnswer(requestId)) return
    // Place the answer after all messages that the backend has. Their times come from the backend's clock, which may
    // differ from the phone's.
    const newestSentMessage = messages.value.findLast((message) => !isUnsent(message))
    const timestamp = (newestSentMessage?.timestamp ?? Date.now() - 1) + 1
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
        senderId: String(newAnswer.senderId ?? newAnswer.operatorUserId ?? ''),
        senderName: newAnswer.senderName,
      },
    ])
  }

  /** Adds the next piece of text to an answer that a companion is writing. */
  function handleStreamDelta(nextPiece: AnswerFrameData): void {
    const requestId = nextPiece.requestId
    if (!findAnswer(requestId)) handleChatStart(nextPiece)
    // An answer that is already shown completely has no entry here. It doesn't need this piece any more.
    const shownText = typewriterMessages.get(requestId)
    if (shownText !== undefined) typewriterMessages.set(requestId, shownText + String(nextPiece.content ?? ''))
  }

  /** Ends the typing effect of an answer when the backend reports that the answer is complete. */
  function handleChatComplete(completedAnswer: AnswerFrameData): void {
    const answer = findAnswer(completedAnswer.requestId)
    if (!answer || typewriterTimers.has(getMessageKey(answer))) return
    showFullAnswer(getMessageKey(answer))
    // The complete message has not arrived, so load it from the backend.
    if (!answer.serverId) void history.loadMissedMessages()
  }

  /** Ends the typing effect of an answer and shows all of its text that has arrived. */
  function showFullAnswer(answerKey: string): void {
    clearInterval(typewriterTimers.get(answerKey))
    typewriterTimers.delete(answerKey)
    const shownText = typewriterMessages.get(answerKey)
    const answer = messages.value.findLast((message) => getMessageKey(message) === answerKey)
    if (answer && !answer.content && shownText) addMessages([{ ...answer, content: shownText }])
    typewriterMessages.delete(answerKey)
  }

  /** Shows a complete answer character by character. */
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

  /** Adds a complete message to the chat. It replaces the pieces of an answer that have already arrived. */
  function handleWsMessage(receivedMessage: FrameData, isPageShown: boolean): void {
    const message = toChatMessage(receivedMessage, chatId)
    if (message.isMine) return addMessages([message])
    markQuestionAsSent(receivedMessage)
    // Some backends omit the `requestId`. Then the message belongs to the answer that the same companion is writing.
    message.requestId ??= messages.value.findLast(
      (answer) => typewriterMessages.has(getMessageKey(answer)) && answer.senderId === message.senderId,
    )?.requestId
    const knownMessage = messages.value.findLast(
      ({ id, requestId }) => id === message.id || (!!requestId && requestId === message.requestId),
    )
    addMessages([message])
    if (!knownMessage) {
      if (isPageShown && message.messageType === 'TEXT') startTypewriter(message)
    } else if (!typewriterTimers.has(getMessageKey(knownMessage))) showFullAnswer(getMessageKey(knownMessage))
  }

  // The cache may contain the beginning of an answer that is still being written. Continue it on this page.
  for (const message of messages.value) {
    if (message.isMine || message.serverId) continue
    typewriterMessages.set(getMessageKey(message), message.content)
    addMessages([{ ...message, content: '' }])
  }

  return {
    /**
     * Processes a frame from the chat connection. If the page is hidden, a complete answer is shown without the typing
     * effect.
     */
    processChatFrame({ type, data }: ChatSocketFrame, isPageShown: boolean): void {
      const isThisChat = data.chatId === chatId
      const isQuestionInThisChat = () => messages.value.some(({ id }) => id === String(data.clientMessageId))
      if (type === 'chat_message') return void (isThisChat && handleWsMessage(data, isPageShown))
      if (!isThisChat && !(data.clientMessageId && isQuestionInThisChat())) return
      if (type === 'chat_start') handleChatStart(data)
      if (type === 'chat_delta') handleStreamDelta(data)
      if (type === 'chat_complete') handleChatComplete(data)
    },

    /** Shows the whole text of answers that have arrived complete but are still shown character by character. */
    skipTypingEffect(): void {
      for (const key of [...typewriterTimers.keys()]) showFullAnswer(key)
    },

    /**
     * Ends all answers that are still being written, and shows the text that has arrived. Call this when the connection
     * breaks, because the rest of their text is lost then.
     */
    endInterruptedAnswers(): void {
      for (const key of [...typewriterMessages.keys()]) showFullAnswer(key)
    },
  }
}
