import { reactive } from 'vue'
import { getMessagePreview } from '../../data/chat/message'
import { chatCache } from '../../services/chat-cache'
import { chatWebSocketManager } from '../../services/chat-connection'
import {
  formatClockTime,
  isUnsent,
  createMessageId,
  toServerMessage,
  type ChatMessage,
} from '../../services/chat-message'
import { saveChosenFile } from '../../shell/files'
import { showToast } from '../../shell/overlays'
import type { ChatHistory } from './history'
import { isMediaMessage, sendingIds, sendMediaMessages } from './media-outbox'

/** Milliseconds after which a text message counts as not sent, if the backend has not confirmed it. */
const CONFIRMATION_TIMEOUT = 10_000

/** Returns when a message was written, by the phone's clock. The id of the message contains this time. */
const getCreationTime = ({ id, timestamp }: ChatMessage) => Number(id.split('_')[1]) || timestamp

/**
 * Creates functions that send the user's messages. Each message appears in the chat at once, and is stored on the phone
 * until the backend has received it.
 */
export function createMessageSender(chatId: string, myUserId: string, { addMessages }: ChatHistory) {
  /**
   * Message id → time since which the app has been waiting for a confirmation or an answer. The wait begins again when
   * the user sends the message again, and when the backend confirms it. Without an entry, it began when the message was
   * written.
   */
  const waitStartTimes = reactive(new Map<string, number>())

  function addOwnMessage(messageType: string, content: string): ChatMessage {
    const id = createMessageId()
    const timestamp = Date.now()
    const message: ChatMessage = {
      id,
      clientMessageId: id,
      chatId,
      messageType,
      content,
      timestamp,
      time: formatClockTime(timestamp),
      isMine: true,
      status: 'sending',
      senderId: myUserId,
    }
    addMessages([message])
    chatWebSocketManager.cacheMessage(chatId, message)
    chatCache.updateChatListLastMessage(chatId, { ...message, content: getMessagePreview(message) })
    return message
  }

  /** Returns whether the user has points left, because each text message costs one. If not, shows a toast. */
  function hasPointsOrShowToast(): boolean {
    const hasPoints = chatWebSocketManager.getCurrentPoints() > 0
    if (!hasPoints) showToast({ title: '积分不足，无法发送消息', duration: 2000 })
    return hasPoints
  }
  const sendTextMessage = (message: ChatMessage) =>
    void chatWebSocketManager.sendMessage(chatId, toServerMessage(message))
  const getWaitStartTime = (message: ChatMessage) => waitStartTimes.get(message.id) ?? getCreationTime(message)

  return {
    /** Sends a text message. Returns false if the user has no points left. A toast says so. */
    sendMessage(text: string): boolean {
      if (!hasPointsOrShowToast()) return false
      sendTextMessage(addOwnMessage('TEXT', text))
      return true
    },

    /**
     * Sends pictures or videos from this phone. They appear in the chat at once. The files are saved, so that they can
     * still be sent after a restart of the app.
     */
    async sendMediaFiles(messageType: 'IMAGE' | 'LIVE_PHOTO', paths: string[]): Promise<void> {
      const messages = paths.map((path) => addOwnMessage(messageType, path))
      const savedPaths = await Promise.all(paths.map(saveChosenFile))
      const savedMessages = messages.map((message, index) => ({ ...message, content: savedPaths[index]! }))
      addMessages(savedMessages)
      for (const { id, content } of savedMessages) chatCache.updateMessage(chatId, id, { content })
      sendMediaMessages(savedMessages.filter(isMediaMessage))
    },

    /**
     * Sends a message again that has failed or got no answer. It keeps its id, so that the backend stores it only once.
     */
    resendMessage(message: ChatMessage): void {
      if (isUnsent(message) && !isMediaMessage(message) && !hasPointsOrShowToast()) return
      waitStartTimes.set(message.id, Date.now())
      const cachedMessage = chatCache.getMessages(chatId).find(({ id }) => id === message.id) ?? message
      const messageToSend: ChatMessage =
        message.status === 'failed' ? { ...cachedMessage, status: 'sending' } : cachedMessage
      addMessages([messageToSend])
      chatCache.updateMessage(chatId, messageToSend.id, { status: messageToSend.status })
      if (isMediaMessage(messageToSend)) sendMediaMessages([messageToSend])
      else sendTextMessage(messageToSend)
    },

    getWaitStartTime,
    /** Restarts the wait when the backend has confirmed a message, because an answer can only arrive from then on. */
    startWaitingForAnswer: (messageId: string): void => void waitStartTimes.set(messageId, Date.now()),

    /**
     * Whether the chat shows a button to send the message again, because it has failed or was not confirmed in time.
     */
    shouldOfferRetry(message: ChatMessage, now: number): boolean {
      if (message.status !== 'sending') return message.status === 'failed'
      return isMediaMessage(message)
        ? !sendingIds.has(message.id)
        : now - getWaitStartTime(message) > CONFIRMATION_TIMEOUT
    },
  }
}
