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

type Media = ChatMessage & { messageType: 'IMAGE' | 'LIVE_PHOTO' }
export const isMedia = (message: ChatMessage): message is Media => ['IMAGE', 'LIVE_PHOTO'].includes(message.messageType)

/** The ids of pictures and films that travel right now. They go on when their page has been left. */
export const onTheWay = reactive(new Set<string>())

/**
 * The files on this phone that have become messages, by the messages' ids: they are drawn without being loaded again.
 */
const files = reactive(new Map<string, string>())
export const fileOf = ({ id, content }: ChatMessage): string => files.get(id) ?? content

const arrived = new Set<string>()

let lastSent = Promise.resolve()

/** Sends them one after the other, so that they arrive in their order. */
export function sendFiles(messages: Media[]): void {
  for (const message of messages) {
    if (onTheWay.has(message.id)) continue
    onTheWay.add(message.id)
    const session = getSessionNumber()
    lastSent = lastSent.then(() => (session === getSessionNumber() ? send(message) : undefined))
    void lastSent.finally(() => onTheWay.delete(message.id))
  }
}

async function send(message: Media): Promise<void> {
  const { id, chatId, messageType, content, timestamp, senderId = '' } = message
  if (isLocalFile(content)) files.set(id, content)
  const told = {
    conversationId: chatId,
    clientMessageId: id,
    messageType,
    content,
    senderType: 'USER' as const,
    senderId,
  }
  try {
    const address = await uploadFileOnce(content)
    const reply = await sendMedia({ ...told, content: address })
    if (!hasSucceeded(reply)) throw new Error(getErrorMessage(reply, '发送失败'))
    chatWebSocketManager.handleMessage({ type: 'chat_message', data: reply.data ?? { ...told, content: address } })
    if (files.has(id)) arrived.add(id)
  } catch (failure) {
    log('warn', 'pages/chat', '发送图片失败:', failure)
    if (isDailyLimitReached(failure)) showToast({ title: getErrorMessage(failure, '') })
    // Nothing is wrong with it: it goes out with the next connection.
    if (isTemporaryError(failure)) return
    chatWebSocketManager.handleMessage({ type: 'chat_message', data: { ...told, timestamp, status: 'FAILED' } })
  }
}

/** A file of an earlier run may have another address now. A message whose file is gone goes, too. */
async function takeUp(message: Media): Promise<void> {
  const { id, chatId } = message
  const content = (await findCurrentPath(message.content)) || getUploadedUrl(message.content)
  if (!content) return void chatCache.removeMessage(chatId, id)
  if (content !== message.content) chatCache.updateMessage(chatId, id, { content })
  if (isLocalFile(content)) files.set(id, content)
  if (message.status === 'sending') sendFiles([{ ...message, content }])
}

/** Takes up what was not sent yet, also in an earlier run of the app. */
export async function sendLeftFiles(): Promise<void> {
  for (const chatId of chatCache.getAllChatIds())
    for (const message of chatCache.getMessages(chatId).filter(isMedia).filter(isUnsent))
      if (!onTheWay.has(message.id)) await takeUp(message)
}
chatWebSocketManager.onConnectionChange((isOpen) => isOpen && void sendLeftFiles())

/** For when nobody looks at the chat any more: from now on what has arrived is drawn from the backend. */
export function releaseSentFiles(): void {
  for (const id of arrived) {
    releaseFile(files.get(id)!)
    files.delete(id)
  }
  arrived.clear()
}
