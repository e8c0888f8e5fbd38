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
import type { History } from './history'
import { isMedia, onTheWay, sendFiles } from './media-outbox'

/** ms after which a text that nobody has confirmed counts as not sent. */
const PATIENCE = 10_000

/** When a message was written, by this phone's clock: its name tells. */
const writtenAt = ({ id, timestamp }: ChatMessage) => Number(id.split('_')[1]) || timestamp

/** Puts what the user says into the chat at once, and sees to it that it arrives. */
export function createSending(chatId: string, myUserId: string, { join }: History) {
  /** When a message was last sent again, or arrived: it may have waited for a network. */
  const triedAt = reactive(new Map<string, number>())

  function say(messageType: string, content: string): ChatMessage {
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
    join([message])
    chatWebSocketManager.cacheMessage(chatId, message)
    chatCache.updateChatListLastMessage(chatId, { ...message, content: getMessagePreview(message) })
    return message
  }

  /** A text costs a point. */
  function canPay(): boolean {
    const hasPoints = chatWebSocketManager.getCurrentPoints() > 0
    if (!hasPoints) showToast({ title: '积分不足，无法发送消息', duration: 2000 })
    return hasPoints
  }
  const sendText = (message: ChatMessage) => void chatWebSocketManager.sendMessage(chatId, toServerMessage(message))
  const lastTry = (message: ChatMessage) => triedAt.get(message.id) ?? writtenAt(message)

  return {
    /** False when the text can't be sent, and the user knows why. */
    sendMessage(text: string): boolean {
      if (!canPay()) return false
      sendText(say('TEXT', text))
      return true
    },

    /** Pictures or films on this phone. They are seen at once; then they are kept until they have arrived. */
    async sendFiles(messageType: 'IMAGE' | 'LIVE_PHOTO', paths: string[]): Promise<void> {
      const messages = paths.map((path) => say(messageType, path))
      const lasting = await Promise.all(paths.map(saveChosenFile))
      const kept = messages.map((message, place) => ({ ...message, content: lasting[place]! }))
      join(kept)
      for (const { id, content } of kept) chatCache.updateMessage(chatId, id, { content })
      sendFiles(kept.filter(isMedia))
    },

    /** Sends a message again that did not arrive, or that nobody has answered. It keeps its name. */
    retry(message: ChatMessage): void {
      if (isUnsent(message) && !isMedia(message) && !canPay()) return
      triedAt.set(message.id, Date.now())
      const held = chatCache.getMessages(chatId).find(({ id }) => id === message.id) ?? message
      const again: ChatMessage = message.status === 'failed' ? { ...held, status: 'sending' } : held
      join([again])
      chatCache.updateMessage(chatId, again.id, { status: again.status })
      if (isMedia(again)) sendFiles([again])
      else sendText(again)
    },

    lastTry,
    noteArrival: (id: string): void => void triedAt.set(id, Date.now()),

    /** Whether the user has to see to it that it arrives. */
    isStuck(message: ChatMessage, now: number): boolean {
      if (message.status !== 'sending') return message.status === 'failed'
      return isMedia(message) ? !onTheWay.has(message.id) : now - lastTry(message) > PATIENCE
    },
  }
}
