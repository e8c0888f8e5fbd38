import { getUserInfo } from './session'

/**
 * - `sending`, `failed`: the backend does not have the message yet.
 * - `apart`: the backend has it, but earlier messages may be missing on this phone.
 * - `sent`: the backend has it, and no earlier message is missing.
 */
export type MessageStatus = 'sending' | 'failed' | 'apart' | 'sent'

/** A chat message in the form that is stored on the phone and shown in the chat. */
export interface ChatMessage {
  /**
   * The `clientMessageId` for the user's own messages, the `requestId` for an answer that is still being generated, and
   * "msg_" with the backend's id for all others. So a message that arrives twice, by WebSocket and by HTTP, is shown
   * once.
   */
  id: string
  chatId: string
  messageType: string
  /** "chat_delta" for a chunk of an answer that is still being generated. */
  type?: string
  /** The text, or the URL of the picture or video. */
  content: string
  /** Milliseconds since the epoch. From the phone's clock at first, and from the backend's when it has the message. */
  timestamp: number
  /** Hour and minute, such as "09:30". */
  time?: string
  isMine?: boolean
  status?: MessageStatus
  senderId?: string
  senderName?: string
  clientMessageId?: string
  requestId?: string
  /** The id that the backend has given to the message. */
  serverId?: string
  /** Length of a voice message in seconds. */
  duration?: number
  /** Vue key for the list. Set when `id` has changed, so that the message is not rendered as a new one. */
  key?: string
}

type Id = string | number | null

/** A chat message in the form that the backend sends, by WebSocket or in the history. */
export interface ServerMessage {
  id?: Id
  chatId?: Id
  conversationId?: Id
  clientMessageId?: Id
  requestId?: Id
  messageType?: string
  content?: unknown
  senderType?: string
  senderId?: Id
  operatorUserId?: Id
  senderName?: string
  sendTime?: number | string
  timestamp?: number
  status?: string
  isMine?: boolean
  duration?: number
}

const toIdText = (id: Id | undefined) => (id === null || id === undefined || id === '' ? undefined : String(id))

/** Whether a message has no visible content. A chunk of an answer counts even if it is only a space or a line break. */
export function isBlank(message: Pick<ChatMessage, 'type'> & { content?: unknown }): boolean {
  const { content, type } = message
  return !content || (typeof content === 'string' && type !== 'chat_delta' && !content.trim())
}

export const formatClockTime = (time: number): string => new Date(time).toTimeString().slice(0, 5)

function readTimestamp({ sendTime, timestamp }: ServerMessage): number {
  const text = String(sendTime ?? '')
  return (/^\d*$/.test(text) ? Number(text) : Date.parse(text.replace(' ', 'T'))) || timestamp || Date.now()
}

/**
 * Whether the user wrote a message. `senderType` is checked first, because a pet can have the same id as the user.
 */
export function isOwnMessage({ senderType, senderId, operatorUserId, isMine = false }: ServerMessage): boolean {
  if (senderType) return senderType === 'USER'
  const user = toIdText(getUserInfo<{ id?: Id }>()?.id)
  const sender = toIdText(senderId) ?? toIdText(operatorUserId)
  return user && sender ? user === sender : isMine
}

const LOCAL_PREFIX = 'local_'
let lastLocalNumber = 0

/** Creates a unique id for a message that is written on this phone. It contains the time. */
export function createMessageId(): string {
  lastLocalNumber = Math.max(lastLocalNumber + 1, Date.now())
  return LOCAL_PREFIX + lastLocalNumber
}

/** Adds the prefix "local_" again to a `clientMessageId`, because some backends return it without the prefix. */
const addPrefixIfMissing = (clientMessageId: string) =>
  clientMessageId.startsWith(LOCAL_PREFIX) ? clientMessageId : LOCAL_PREFIX + clientMessageId

/** Converts a message from the backend into the form that is stored and shown. */
export function toChatMessage(message: ServerMessage, chatId: string): ChatMessage {
  const isMine = isOwnMessage(message)
  const clientMessageId = toIdText(message.clientMessageId)
  const requestId = toIdText(message.requestId)
  const hasFailed = isMine && message.status === 'FAILED'
  const serverId = hasFailed ? undefined : toIdText(message.id)
  const timestamp = readTimestamp(message)
  return {
    id:
      isMine && clientMessageId
        ? addPrefixIfMissing(clientMessageId)
        : serverId
          ? `msg_${serverId}`
          : (requestId ?? createMessageId()),
    chatId,
    messageType: message.messageType || 'TEXT',
    content: String(message.content ?? ''),
    timestamp,
    time: formatClockTime(timestamp),
    isMine,
    status: hasFailed ? 'failed' : 'sent',
    senderId: toIdText(message.senderId) ?? toIdText(message.operatorUserId),
    senderName: message.senderName,
    ...(isMine && clientMessageId && { clientMessageId: addPrefixIfMissing(clientMessageId) }),
    ...(requestId && { requestId }),
    ...(serverId && { serverId }),
    ...(message.duration && { duration: message.duration }),
  }
}

/**
 * Converts a stored text message into the form that is sent to the backend. It can be sent again: the backend stores
 * messages with the same `clientMessageId` only once.
 */
export const toServerMessage = ({ id, chatId, content, senderId, timestamp }: ChatMessage) => ({
  clientMessageId: id,
  conversationId: chatId,
  content,
  messageType: 'TEXT',
  senderType: 'USER',
  senderId,
  operatorUserId: senderId,
  timestamp,
  isMine: true,
})

/** Returns the id that all chunks of one answer share while it is being generated. */
export const getAnswerId = ({ requestId, clientMessageId, id }: ServerMessage): string =>
  toIdText(requestId) ?? (toIdText(clientMessageId) ? `answer_to_${clientMessageId}` : String(id))

/** Whether the backend does not have a message yet. */
export const isUnsent = ({ status }: Pick<ChatMessage, 'status'>): boolean =>
  status === 'sending' || status === 'failed'

/** Compares two messages for sorting: by the time of the backend, with unsent messages at the end. */
const compareMessages = (a: ChatMessage, b: ChatMessage) =>
  Number(isUnsent(a)) - Number(isUnsent(b)) ||
  (a.timestamp || 0) - (b.timestamp || 0) ||
  Number(a.serverId ?? 0) - Number(b.serverId ?? 0) ||
  0

/** Whether a new version of a message changes nothing. Undefined fields don't count. */
const hasNoChanges = (newVersion: ChatMessage, oldVersion: ChatMessage) =>
  Object.entries(newVersion).every(
    ([name, value]) => value === undefined || oldVersion[name as keyof ChatMessage] === value,
  )

/**
 * Merges new messages into the sorted messages of a chat. If a message is already there, its fields are updated.
 * Returns the same array if nothing has changed.
 */
export function mergeMessages(messages: ChatMessage[], newMessages: ChatMessage[]): ChatMessage[] {
  const merged = new Map(messages.map((message) => [message.id, message]))
  let isChanged = false
  for (const message of newMessages) {
    const partialAnswer = message.requestId === message.id ? undefined : merged.get(message.requestId ?? '')
    const previous = partialAnswer ?? merged.get(message.id)
    // Once the backend has a message, it can't become unsent again.
    if (previous && isUnsent(message) && !isUnsent(previous)) continue
    const status = previous?.status === 'sent' ? 'sent' : message.status
    if (previous && hasNoChanges({ ...message, status }, previous)) continue
    if (partialAnswer) merged.delete(partialAnswer.id)
    merged.set(message.id, previous ? { ...previous, ...message, status, key: previous.key ?? previous.id } : message)
    isChanged = true
  }
  return isChanged || messages.length !== merged.size ? [...merged.values()].sort(compareMessages) : messages
}
