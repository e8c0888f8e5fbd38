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
import { isMediaMessage, sendingIds, sendFiles as sendMediaMessages } from './media-outbox'

/** ms after which a text that nobody has confirmed counts as not sent. */
const CONFIRMATION_TIMEOUT = 10_000

/** When a message was written, by this phone's clock: its name tells. */
const getCreationTime = ({ id, timestamp }: ChatMessage) => Number(id.split('_')[1]) || timestamp

/** Puts what the user says into the chat at once, and sees to it that it arrives. */
export function createMessageSender(chatId: string, myUserId: string, { addMessages }: ChatHistory) {
  /** When a message was last sent again, or arrived: it may have waited for a network. */
  const activityTimes = reactive(new Map<string, number>())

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

  /** A text costs a point. */
  function checkPoints(): boolean {
    const hasPoints = chatWebSocketManager.getCurrentPoints() > 0
    if (!hasPoints) showToast({ title: '积分不足，无法发送消息', duration: 2000 })
    return hasPoints
  }
  const sendTextMessage = (message: ChatMessage) =>
    void chatWebSocketManager.sendMessage(chatId, toServerMessage(message))
  const getLastActivityTime = (message: ChatMessage) => activityTimes.get(message.id) ?? getCreationTime(message)

  return {
    /** False when the text can't be sent, and the user knows why. */
    sendMessage(text: string): boolean {
      if (!checkPoints()) return false
      sendTextMessage(addOwnMessage('TEXT', text))
      return true
    },

    /** Pictures or films on this phone. They are seen at once; then they are kept until they have arrived. */
    async sendMediaFiles(messageType: 'IMAGE' | 'LIVE_PHOTO', paths: string[]): Promise<void> {
      const messages = paths.map((path) => addOwnMessage(messageType, path))
      const savedPaths = await Promise.all(paths.map(saveChosenFile))
      const savedMessages = messages.map((message, index) => ({ ...message, content: savedPaths[index]! }))
      addMessages(savedMessages)
      for (const { id, content } of savedMessages) chatCache.updateMessage(chatId, id, { content })
      sendMediaMessages(savedMessages.filter(isMediaMessage))
    },

    /** Sends a message again that did not arrive, or that nobody has answered. It keeps its name. */
    resendMessage(message: ChatMessage): void {
      if (isUnsent(message) && !isMediaMessage(message) && !checkPoints()) return
      activityTimes.set(message.id, Date.now())
      const cachedMessage = chatCache.getMessages(chatId).find(({ id }) => id === message.id) ?? message
      const messageToSend: ChatMessage =
        message.status === 'failed' ? { ...cachedMessage, status: 'sending' } : cachedMessage
      addMessages([messageToSend])
      chatCache.updateMessage(chatId, messageToSend.id, { status: messageToSend.status })
      if (isMediaMessage(messageToSend)) sendMediaMessages([messageToSend])
      else sendTextMessage(messageToSend)
    },

    getLastActivityTime,
    recordArrival: (id: string): void => void activityTimes.set(id, Date.now()),

    /** Whether the user has to see to it that it arrives. */
    shouldOfferRetry(message: ChatMessage, now: number): boolean {
      if (message.status !== 'sending') return message.status === 'failed'
      return isMediaMessage(message)
        ? !sendingIds.has(message.id)
        : now - getLastActivityTime(message) > CONFIRMATION_TIMEOUT
    },
  }
}
