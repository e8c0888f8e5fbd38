import { getUserInfo } from './session'

/**
 * `sending` and `failed`: the backend does not have it yet. `apart`: it has, but what was said before it may be missing
 * on this phone.
 */
export type MessageStatus = 'sending' | 'failed' | 'apart' | 'sent'

/** A message as the phone keeps and draws it, whichever way it came. */
export interface ChatMessage {
  /**
   * An own message is known by its `clientMessageId`, any other by "msg_" and the backend's id, and an answer that is
   * still being written by its `requestId`. So a message that comes on two ways stands once.
   */
  id: string
  chatId: string
  messageType: string
  /** "chat_delta" for one piece of an answer that is being written. */
  type?: string
  /** The text, or where the picture or film is. */
  content: string
  /** Milliseconds, by the backend's clock as soon as it has the message. */
  timestamp: number
  /** Hour and minute. */
  time?: string
  isMine?: boolean
  status?: MessageStatus
  senderId?: string
  senderName?: string
  clientMessageId?: string
  requestId?: string
  /** The backend's id. */
  serverId?: string
  /** Seconds of speech. */
  duration?: number
  /** What it is drawn by, where that is no longer its id. */
  key?: string
}

type Id = string | number | null

/** A message as the backend tells it, in its history or over the connection. */
export interface ToldMessage {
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

const textOf = (id: Id | undefined) => (id === null || id === undefined || id === '' ? undefined : String(id))

/** Nothing to read in it. A piece of an answer may well be a blank or a line break. */
export function isBlank(message: Pick<ChatMessage, 'type'> & { content?: unknown }): boolean {
  const { content, type } = message
  return !content || (typeof content === 'string' && type !== 'chat_delta' && !content.trim())
}

export const clockText = (time: number): string => new Date(time).toTimeString().slice(0, 5)

function timeOf({ sendTime, timestamp }: ToldMessage): number {
  const text = String(sendTime ?? '')
  return (/^\d*$/.test(text) ? Number(text) : Date.parse(text.replace(' ', 'T'))) || timestamp || Date.now()
}

/** Who has written it: a companion may have the number of the user, so the kind of sender decides where it is told. */
export function isOwn({ senderType, senderId, operatorUserId, isMine = false }: ToldMessage): boolean {
  if (senderType) return senderType === 'USER'
  const user = textOf(getUserInfo<{ id?: Id }>()?.id)
  const sender = textOf(senderId) ?? textOf(operatorUserId)
  return user && sender ? user === sender : isMine
}

const LOCAL = 'local_'
let lastLocal = 0

/** A name for a message that is written here. It tells when that was, and no two are alike. */
export function newMessageId(): string {
  lastLocal = Math.max(lastLocal + 1, Date.now())
  return LOCAL + lastLocal
}

/** Some backends tell the phone's own name for a message without its beginning. */
const localId = (clientMessageId: string) =>
  clientMessageId.startsWith(LOCAL) ? clientMessageId : LOCAL + clientMessageId

/** The one form in which messages are kept, for whatever the backend tells. */
export function readMessage(told: ToldMessage, chatId: string): ChatMessage {
  const isMine = isOwn(told)
  const clientMessageId = textOf(told.clientMessageId)
  const requestId = textOf(told.requestId)
  const isRefused = isMine && told.status === 'FAILED'
  const serverId = isRefused ? undefined : textOf(told.id)
  const timestamp = timeOf(told)
  return {
    id:
      isMine && clientMessageId
        ? localId(clientMessageId)
        : serverId
          ? `msg_${serverId}`
          : (requestId ?? newMessageId()),
    chatId,
    messageType: told.messageType || 'TEXT',
    content: String(told.content ?? ''),
    timestamp,
    time: clockText(timestamp),
    isMine,
    status: isRefused ? 'failed' : 'sent',
    senderId: textOf(told.senderId) ?? textOf(told.operatorUserId),
    senderName: told.senderName,
    ...(isMine && clientMessageId && { clientMessageId: localId(clientMessageId) }),
    ...(requestId && { requestId }),
    ...(serverId && { serverId }),
    ...(told.duration && { duration: told.duration }),
  }
}

/** A text as the backend takes it. Sent again under the same name, it is stored once. */
export const outgoing = ({ id, chatId, content, senderId, timestamp }: ChatMessage) => ({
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

/** What names an answer while it is being written. */
export const streamOf = ({ requestId, clientMessageId, id }: ToldMessage): string =>
  textOf(requestId) ?? (textOf(clientMessageId) ? `answer_to_${clientMessageId}` : String(id))

/** Whether the backend has yet to get it. */
export const isUnsent = ({ status }: Pick<ChatMessage, 'status'>): boolean =>
  status === 'sending' || status === 'failed'

/** As the backend has them; what it does not have yet stands last. */
const inOrder = (one: ChatMessage, other: ChatMessage) =>
  Number(isUnsent(one)) - Number(isUnsent(other)) ||
  (one.timestamp || 0) - (other.timestamp || 0) ||
  Number(one.serverId ?? 0) - Number(other.serverId ?? 0) ||
  0

/** Whether a message says nothing that the other does not. */
const saysNothingNew = (told: ChatMessage, known: ChatMessage) =>
  Object.entries(told).every(([name, value]) => value === undefined || known[name as keyof ChatMessage] === value)

/** Puts news in their places among the messages of a chat: each message once, as it was told last. */
export function joinMessages(rows: ChatMessage[], news: ChatMessage[]): ChatMessage[] {
  const known = new Map(rows.map((row) => [row.id, row]))
  let isChanged = false
  for (const told of news) {
    const written = told.requestId === told.id ? undefined : known.get(told.requestId ?? '')
    const before = written ?? known.get(told.id)
    // What the backend has once had does not fail any more.
    if (before && isUnsent(told) && !isUnsent(before)) continue
    const status = before?.status === 'sent' ? 'sent' : told.status
    if (before && saysNothingNew({ ...told, status }, before)) continue
    if (written) known.delete(written.id)
    known.set(told.id, before ? { ...before, ...told, status, key: before.key ?? before.id } : told)
    isChanged = true
  }
  return isChanged || rows.length !== known.size ? [...known.values()].sort(inOrder) : rows
}
