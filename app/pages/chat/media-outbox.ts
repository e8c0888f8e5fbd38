import { reactive } from 'vue'
import { sendMedia } from '../../data/chat/message'
import { chatCache } from '../../services/chat-cache'
import { chatWebSocketManager } from '../../services/chat-connection'
import { isUnsent, type ChatMessage } from '../../services/chat-message'
import { isTemporaryError, isDailyLimitReached, getErrorMessage, hasSucceeded } from '../../services/reply'
import { getSessionNumber } from '../../services/session'
import { getUploadedUrl, uploadFileOnce } from '../../services/uploaded-files'
import { isLocalFile, releaseFile, findCurrentPath } from '../../shell/files'
import { log } from '../../shell/log'
import { showToast } from '../../shell/overlays'

type MediaMessage = ChatMessage & { messageType: 'IMAGE' | 'LIVE_PHOTO' }
export const isMediaMessage = (message: ChatMessage): message is MediaMessage =>
  ['IMAGE', 'LIVE_PHOTO'].includes(message.messageType)

/** The ids of pictures and films that travel right now. They go on when their page has been left. */
export const sendingIds = reactive(new Set<string>())

/**
 * The files on this phone that have become messages, by the messages' ids: they are drawn without being loaded again.
 */
const localFiles = reactive(new Map<string, string>())
export const getMediaUrl = ({ id, content }: ChatMessage): string => localFiles.get(id) ?? content

const deliveredIds = new Set<string>()

let sendQueue = Promise.resolve()

/** Sends them one after the other, so that they arrive in their order. */
export function sendMediaMessages(messages: MediaMessage[]): void {
  for (const message of messages) {
    if (sendingIds.has(message.id)) continue
    sendingIds.add(message.id)
    const session = getSessionNumber()
    sendQueue = sendQueue.then(() => (session === getSessionNumber() ? sendMediaMessage(message) : undefined))
    void sendQueue.finally(() => sendingIds.delete(message.id))
  }
}

async function sendMediaMessage(message: MediaMessage): Promise<void> {
  const { id, chatId, messageType, content, timestamp, senderId = '' } = message
  if (isLocalFile(content)) localFiles.set(id, content)
  const messageData = {
    conversationId: chatId,
    clientMessageId: id,
    messageType,
    content,
    senderType: 'USER' as const,
    senderId,
  }
  try {
    const url = await uploadFileOnce(content)
    const reply = await sendMedia({ ...messageData, content: url })
    if (!hasSucceeded(reply)) throw new Error(getErrorMessage(reply, '发送失败'))
    chatWebSocketManager.handleMessage({ type: 'chat_message', data: reply.data ?? { ...messageData, content: url } })
    if (localFiles.has(id)) deliveredIds.add(id)
  } catch (error) {
    log('warn', 'pages/chat', '发送图片失败:', error)
    if (isDailyLimitReached(error)) showToast({ title: getErrorMessage(error, '') })
    // Nothing is wrong with it: it goes out with the next connection.
    if (isTemporaryError(error)) return
    chatWebSocketManager.handleMessage({ type: 'chat_message', data: { ...messageData, timestamp, status: 'FAILED' } })
  }
}

/** A file of an earlier run may have another address now. A message whose file is gone goes, too. */
async function resumeSending(message: MediaMessage): Promise<void> {
  const { id, chatId } = message
  const content = (await findCurrentPath(message.content)) || getUploadedUrl(message.content)
  if (!content) return void chatCache.removeMessage(chatId, id)
  if (content !== message.content) chatCache.updateMessage(chatId, id, { content })
  if (isLocalFile(content)) localFiles.set(id, content)
  if (message.status === 'sending') sendMediaMessages([{ ...message, content }])
}

/** Takes up what was not sent yet, also in an earlier run of the app. */
export async function sendUnsentMedia(): Promise<void> {
  for (const chatId of chatCache.getAllChatIds())
    for (const message of chatCache.getMessages(chatId).filter(isMediaMessage).filter(isUnsent))
      if (!sendingIds.has(message.id)) await resumeSending(message)
}
chatWebSocketManager.onConnectionChange((isOpen) => isOpen && void sendUnsentMedia())

/** For when nobody looks at the chat any more: from now on what has arrived is drawn from the backend. */
export function releaseSentFiles(): void {
  for (const id of deliveredIds) {
    releaseFile(localFiles.get(id)!)
    localFiles.delete(id)
  }
  deliveredIds.clear()
}
