import type { ConversationRecord } from './conversation'
import type { MessageRecord } from './message'

type Id = number | string

/** One companion's answer while it is being written; `requestId` tells answers apart. */
interface StreamPart {
  conversationId: Id
  requestId: string
  /** The message that is answered. */
  clientMessageId?: string
  senderId: Id
  senderName?: string
}

/** What has changed about a conversation; the other fields stay as they are. */
interface ConversationChange {
  chatId: Id
  name?: string
  avatar?: string
  isMuted?: boolean
  pinned?: boolean
  memberCount?: number
  /** 0 once the user has read the chat on any phone. */
  unreadCount?: number
  groupMembers?: ConversationRecord['participants']
}

/** What the backend sends over the chat connection, in this order for one answer: start, deltas, message, complete. */
export type IncomingFrame =
  | { type: 'points_update'; data: { points: number } }
  | { type: 'chat_info_update'; data: ConversationChange }
  | { type: 'chat_start'; data: StreamPart }
  /** A fragment may be a blank or a line break. Each has an id of its own, and a later `timestamp` than the one before. */
  | { type: 'chat_delta'; data: StreamPart & { id: string; content: string; timestamp: number } }
  | { type: 'chat_message'; data: MessageRecord }
  | { type: 'chat_complete'; data: StreamPart }
