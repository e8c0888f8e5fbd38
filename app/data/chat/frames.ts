import type { ConversationRecord } from './conversation'
import type { MessageRecord } from './message'

type Id = number | string

/**
 * Fields of every frame that belongs to an answer of a companion. All frames of one answer have the same `requestId`.
 */
interface StreamPart {
  conversationId: Id
  requestId: string
  /** The id of the user's message that is answered. */
  clientMessageId?: string
  senderId: Id
  senderName?: string
}

/** The changed fields of a conversation. Missing fields are unchanged. */
interface ConversationChange {
  chatId: Id
  name?: string
  avatar?: string
  isMuted?: boolean
  pinned?: boolean
  memberCount?: number
  /** 0 when the user has read the chat on any phone. */
  unreadCount?: number
  groupMembers?: ConversationRecord['participants']
}

/**
 * A message that the backend sends over the WebSocket for chats. The frames of one answer arrive in this order:
 * `chat_start`, several `chat_delta`, `chat_message`, `chat_complete`. The app also accepts frames with fewer fields.
 */
export type IncomingFrame =
  | { type: 'points_update'; data: { points: number } }
  | { type: 'chat_info_update'; data: ConversationChange }
  | { type: 'chat_start'; data: StreamPart }
  /**
   * A piece of an answer's text, which may be only a space or a line break. Each piece has its own id, and a later
   * `timestamp` than the piece before.
   */
  | { type: 'chat_delta'; data: StreamPart & { id: string; content: string; timestamp: number } }
  | { type: 'chat_message'; data: MessageRecord }
  | { type: 'chat_complete'; data: StreamPart }
