import { CHAT, PET_CHAT } from '../../services/endpoints/chat'
import { fillPath } from '../../services/fill-path'
import type { PageQuery, PageResult } from '../../services/reply'
import { request } from '../../services/request'
import { uploadFile } from '../../services/upload'
import { MESSAGE_PREVIEWS } from '../general/codes'

/** The kind of content that a message has. `LIVE_PHOTO` is a video. */
export type MessageType = 'TEXT' | 'IMAGE' | 'LIVE_PHOTO' | 'VOICE'

/** A chat message as the backend sends it, both in the history and over the WebSocket. */
export interface MessageRecord {
  id: number | string
  conversationId: number | string
  messageType: MessageType
  /** The text, or the URL of the picture or video. */
  content: string
  /** Who wrote the message. `senderId` is not enough to find out, because a pet may have the same id as the user. */
  senderType: 'USER' | 'PET'
  /** The id of the user or the pet. */
  senderId: number | string
  senderName?: string
  /** Milliseconds since the epoch. Each message of a conversation has a later time than the one before. */
  sendTime: number
  /**
   * `FAILED` means that the backend did not store the message, for example because the user has no points left. The app
   * may offer to send it again.
   */
  status: 'SUCCESS' | 'FAILED'
  /** The id that the app gave to the user's message before sending it. */
  clientMessageId?: string
  /** The id of a companion's answer. The `chat_delta` frames with the pieces of this answer have the same one. */
  requestId?: string
}

/** Returns the text that lists show for a message, such as "[图片]" for a picture. */
export const getMessagePreview = ({ messageType, content }: { messageType: string; content: string }): string =>
  MESSAGE_PREVIEWS[messageType] ?? content

/** Returns one page of a conversation's messages. Page 1 contains the newest. */
export const getMessagePage = (conversationId: number | string, page: PageQuery) =>
  request<PageResult<MessageRecord>>({
    url: fillPath(PET_CHAT.MESSAGES, { conversationId }),
    data: page,
    isQuiet: true,
  })

type MediaMessage = Pick<MessageRecord, 'conversationId' | 'content' | 'clientMessageId'> & {
  messageType: 'IMAGE' | 'LIVE_PHOTO'
}
/**
 * Sends a picture or video that has already been uploaded. Text messages are sent over the WebSocket instead. If a
 * message is sent again with the same `clientMessageId`, the backend stores it only once.
 */
export const sendMedia = (message: MediaMessage) =>
  request<MessageRecord>({ url: PET_CHAT.SEND_MESSAGE, method: 'POST', data: message })

/** Returns the words in a voice recording, or an empty text if none were understood. */
export async function recogniseSpeech(filePath: string): Promise<string> {
  const result = await uploadFile<{ text?: string; content?: string } | null>({ url: CHAT.VOICE_TO_TEXT, filePath })
  if (!result) throw new Error('')
  return result.text || result.content || ''
}
