import { reactive } from 'vue'
import { sendMedia } from '../../data/chat/message'
import { chatCache } from '../../services/chat-cache'
import { chatWebSocketManager } from '../../services/chat-connection'
import { isUnsent, type ChatMessage } from '../../services/chat-message'
import { isTemporaryError, isDailyLimitReached, getErrorMessage, hasSucceeded } from '../../services/reply'
import { getCurrentSessionId } from '../../services/session'
import { getUploadedUrl, uploadFileOnce } from '../../services/uploaded-files'
import { isLocalFile, removeLocalFile, findCurrentFilePath } from '../../shell/files'
import { log } from '../../shell/log'
import { showToast } from '../../shell/overlays'

type MediaMessage = ChatMessage & { messageType: 'IMAGE' | 'LIVE_PHOTO' }
export const isMediaMessage = (message: ChatMessage): message is MediaMessage =>
  ['IMAGE', 'LIVE_PHOTO'].includes(message.messageType)

/** Message ids of the pictures and videos that are being sent. Sending continues after the user has left the chat. */
export const sendingIds = reactive(new Set<string>())

/**
 * Message id → local file of a picture or video that was sent from this phone. The chat shows this file, because the
 * uploaded copy would have to be loaded first.
 */
const localFiles = reactive(new Map<string, string>())
export const getMediaUrl = ({ id, content }: ChatMessage): string => localFiles.get(id) ?? content

/** Message ids of the pictures and videos that the backend has received. */
const deliveredIds = new Set<string>()

/** Resolves when the last message in the queue has been sent. */
let sendQueue = Promise.resolve()

/** Sends pictures and videos one after the other, so that they arrive in the right order. */
export function sendMediaMessages(messages: MediaMessage[]): void {
  for (const message of messages) {
    if (sendingIds.has(message.id)) continue
    sendingIds.add(message.id)
    const session = getCurrentSessionId()
    sendQueue = sendQueue.then(() => (session === getCurrentSessionId() ? sendMediaMessage(message) : undefined))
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
    // The message keeps its status, so it is sent again after the next connection.
    if (isTemporaryError(error)) return
    chatWebSocketManager.handleMessage({ type: 'chat_message', data: { ...messageData, timestamp, status: 'FAILED' } })
  }
}

/**
 * Prepares an unsent message after a restart of the app, because the path of its file may have changed. If the file is
 * lost, removes the message. If the message has not failed, sends it.
 */
async function resumeSending(message: MediaMessage): Promise<void> {
  const { id, chatId } = message
  const content = (await findCurrentFilePath(message.content)) || getUploadedUrl(message.content)
  if (!content) return void chatCache.removeMessage(chatId, id)
  if (content !== message.content) chatCache.updateMessage(chatId, id, { content })
  if (isLocalFile(content)) localFiles.set(id, content)
  if (message.status === 'sending') sendMediaMessages([{ ...message, content }])
}

/** Sends the pictures and videos that are still unsent, including those from before a restart of the app. */
export async function sendUnsentMedia(): Promise<void> {
  for (const chatId of chatCache.getAllChatIds())
    for (const message of chatCache.getMessages(chatId).filter(isMediaMessage).filter(isUnsent))
      if (!sendingIds.has(message.id)) await resumeSending(message)
}
chatWebSocketManager.onConnectionChange((isOpen) => isOpen && void sendUnsentMedia())

/**
 * Deletes the local files of pictures and videos that the backend has received. Call this when the chat is closed. From
 * then on, the chat shows the uploaded copies.
 */
export function removeLocalFilesOfSentMedia(): void {
  for (const id of deliveredIds) {
    removeLocalFile(localFiles.get(id)!)
    localFiles.delete(id)
  }
  deliveredIds.clear()
}
