import { CHAT, PET_CHAT } from '../../services/endpoints/chat'
import { fillPath } from '../../services/fill-path'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { uploadFile } from '../../services/upload'
import { MESSAGE_PREVIEWS } from '../general/codes'

/** How a message is drawn. */
export type MessageType = 'TEXT' | 'IMAGE' | 'LIVE_PHOTO' | 'VOICE'

/** A message as the backend tells it, in pages of the history and over the connection alike. */
export interface MessageRecord {
  id: number | string
  conversationId: number | string
  messageType: MessageType
  /** The text, or the address of the picture or film. */
  content: string
  /** Only this tells who wrote: a companion may have the number of the user. */
  senderType: 'USER' | 'PET'
  /** The user, or the pet that writes. */
  senderId: number | string
  senderName?: string
  /** Milliseconds since the epoch, rising within a conversation. */
  sendTime: number
  /** FAILED: not stored, for example without points; the app may offer to send it again. */
  status: 'SUCCESS' | 'FAILED'
  /** What the app called its own message. */
  clientMessageId?: string
  /** The stream in which a companion's answer came, or would have come. */
  requestId?: string
}

/** A message as lists show it. */
export const previewOf = ({ messageType, content }: { messageType: string; content: string }): string =>
  MESSAGE_PREVIEWS[messageType] ?? content

/** Page 1 has the newest messages. */
export const getMessagePage = (conversationId: number | string, page: PageQuery) =>
  request<PageResult<MessageRecord>>({
    url: fillPath(PET_CHAT.MESSAGES, { conversationId }),
    data: page,
    isQuiet: true,
  })

/** For pictures and films, already uploaded; texts go over the connection. Sent again, it is stored once. */
export const sendMedia = (
  message: Pick<MessageRecord, 'conversationId' | 'content' | 'clientMessageId'> & {
    messageType: 'IMAGE' | 'LIVE_PHOTO'
  },
) => request<MessageRecord>({ url: PET_CHAT.SEND_MESSAGE, method: 'POST', data: message })

/** The words in a recording; empty when nothing was understood. */
export async function recogniseSpeech(filePath: string): Promise<string> {
  const found = await uploadFile<{ text?: string; content?: string } | null>({ url: CHAT.VOICE_TO_TEXT, filePath })
  if (!found) throw new Error('')
  return found.text || found.content || ''
}
