import { reactive } from 'vue'
import { sendMedia } from '../../data/chat/message'
import { chatCache } from '../../services/chat-cache'
import { chatWebSocketManager } from '../../services/chat-connection'
import { isUnsent, type ChatMessage } from '../../services/chat-message'
import { messageOf, succeeded } from '../../services/reply'
import { currentSession } from '../../services/session'
import { addressOf, sendFile } from '../../services/sent-files'
import { isOnPhone, releaseFile } from '../../shell/files'
import { log } from '../../shell/log'

type Media = ChatMessage & { messageType: 'IMAGE' | 'LIVE_PHOTO' }
export const isMedia = (message: ChatMessage): message is Media => ['IMAGE', 'LIVE_PHOTO'].includes(message.messageType)

/** The ids of pictures and films that travel right now. They go on when their page has been left. */
export const onTheWay = reactive(new Set<string>())

/** The files on this phone that have become messages, by the messages' ids: they are drawn without being loaded again. */
const files = new Map<string, string>()
export const fileOf = ({ id, content }: ChatMessage): string => files.get(id) ?? content

const arrived = new Set<string>()

let lastSent = Promise.resolve()

/** Sends them one after the other, so that they arrive in their order. */
export function sendFiles(messages: Media[]): void {
  for (const message of messages) {
    if (onTheWay.has(message.id)) continue
    onTheWay.add(message.id)
    const session = currentSession()
    lastSent = lastSent.then(() => (session === currentSession() ? send(message) : undefined))
    void lastSent.finally(() => onTheWay.delete(message.id))
  }
}

async function send(message: Media): Promise<void> {
  const { id, chatId, messageType, content, timestamp, senderId = '' } = message
  if (isOnPhone(content)) files.set(id, content)
  const told = {
    conversationId: chatId,
    clientMessageId: id,
    messageType,
    content,
    senderType: 'USER' as const,
    senderId,
  }
  try {
    const address = await sendFile(content)
    const reply = await sendMedia({ ...told, content: address })
    if (!succeeded(reply)) throw new Error(messageOf(reply, '发送失败'))
    chatWebSocketManager.handleMessage({ type: 'chat_message', data: reply.data ?? { ...told, content: address } })
    if (files.has(id)) arrived.add(id)
  } catch (failure) {
    log('warn', 'pages/chat', '发送图片失败:', failure)
    // Without a text the network has failed, not the backend: it goes out with the next connection.
    if (!messageOf(failure, '')) return
    chatWebSocketManager.handleMessage({ type: 'chat_message', data: { ...told, timestamp, status: 'FAILED' } })
  }
}

/** When this run of the app began: temporary files of an earlier one are gone. */
const BEGUN = Date.now()

/** Takes up what was not sent yet, also in an earlier run of the app. */
export function sendLeftFiles(): void {
  for (const chatId of chatCache.getAllChatIds()) {
    const left = chatCache.getMessages(chatId).filter(isMedia).filter(isUnsent)
    const isDead = ({ content, timestamp }: ChatMessage) =>
      content.startsWith('blob:') && !addressOf(content) && timestamp < BEGUN
    for (const { id } of left.filter(isDead)) chatCache.removeMessage(chatId, id)
    sendFiles(left.filter((one) => one.status === 'sending' && !isDead(one)))
  }
}
chatWebSocketManager.onConnectionChange((isOpen) => isOpen && sendLeftFiles())

/** For when nobody looks at the chat any more: from now on what has arrived is drawn from the backend. */
export function releaseSentFiles(): void {
  for (const id of arrived) {
    releaseFile(files.get(id)!)
    files.delete(id)
  }
  arrived.clear()
}
