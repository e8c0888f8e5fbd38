import { isAppInForeground } from '../shell/app-life'
import { createListeners } from '../shell/listeners'
import { log } from '../shell/log'
import { isConnected, onNetworkChange } from '../shell/network'
import { connectSocket, type Socket } from '../shell/socket'
import { storage } from '../shell/storage'
import { chatCache, getChatUserId, toChatMember, type ChatListItem } from './chat-cache'
import {
  isBlank,
  createMessageId,
  toServerMessage,
  toChatMessage,
  getAnswerId,
  type ChatMessage,
  type MessageStatus,
  type ServerMessage,
} from './chat-message'
import { getWebSocketBaseUrl } from './environment'
import { refreshAccessToken } from './request'
import { getAccessToken, onSessionBegin, onSessionEnd } from './session'

const LOG_SOURCE = 'services/chat-connection'

/** Close code that the backend sends for an invalid token. */
const TOKEN_REFUSED = 1008
const MAX_RETRIES = 10
const MAX_RETRY_DELAY = 30_000
/** Milliseconds. If the backend sends nothing for so long after a message, the connection is dead and is replaced. */
const REPLY_TIMEOUT = 10_000

const POINTS = 'user_points'
const DEFAULT_POINTS = 10

type Id = string | number

/**
 * A frame about one chat, as the app accepts it. Most fields may be missing. `IncomingFrame` in `data/chat/frames.ts`
 * describes what the local backend sends. The first type is for answers that are generated bit by bit.
 */
export type ChatSocketFrame =
  | { type: 'chat_start' | 'chat_delta' | 'chat_complete'; data: ServerMessage & { chatId: string; requestId: string } }
  | { type: 'chat_message'; data: ServerMessage & { chatId: string } }

/** A message from this phone. Listeners can distinguish it from a `ChatSocketFrame`, because it has no `type`. */
export interface OutgoingMessage extends ServerMessage {
  type?: undefined
  chatId: string
  id: string
  clientMessageId: string
  content: string
  timestamp: number
}

type ChatInfoUpdate = Partial<ChatListItem> & { chatId: string }

const messageListeners = createListeners<ChatSocketFrame | OutgoingMessage>(LOG_SOURCE)
const connectionListeners = createListeners<boolean>(LOG_SOURCE)
const pointsListeners = createListeners<{ points?: number }>(LOG_SOURCE)
const chatInfoListeners = createListeners<ChatInfoUpdate>(LOG_SOURCE)

let ws: Socket | null = null
let wsConnected = false
/** Attempts to reconnect since the last successful connection. */
let wsReconnectCount = 0
let wsReconnectTimer: ReturnType<typeof setTimeout> | undefined
let replyTimer: ReturnType<typeof setTimeout> | undefined

/**
 * The user for whom the connection was opened. If another user signs in in another browser window, messages that still
 * arrive for the old one must be ignored.
 */
let connectionUserId = getChatUserId()
const isConnectionUserStillSignedIn = () => connectionUserId === getChatUserId()

/** Id of the last connection. Each new connection increases it by one. */
let connectionId = 0
/**
 * For each chat id, the id of the connection that was open when the messages of the chat were loaded. While this
 * connection lasts, the phone has all messages of the chat. Between two connections it may miss some.
 */
const completeHistoryConnections = new Map<string, number>()

let currentChatId: string | null = null
let currentPoints = loadPointsFromCache()

// ---- The connection ---------------------------------------------------------------------------------------------------

/** Sends the messages that have waited for a connection, and tells the listeners that there is one. */
function markConnectedAndSendMessages(): void {
  wsConnected = true
  connectionId++
  sendPendingMessages()
  connectionListeners.notify(true)
}

function connect(): void {
  clearTimeout(wsReconnectTimer)
  const token = getAccessToken()
  const base = getWebSocketBaseUrl().replace(/\/$/, '')
  if (ws || !token || !base) return
  connectionUserId = getChatUserId()
  let socket: Socket | undefined
  function receiveFrame(text: string) {
    if (ws !== socket || !isConnectionUserStillSignedIn()) return
    clearTimeout(replyTimer)
    replyTimer = undefined
    handleMessage(text)
  }
  async function reconnectAfterClose(code: number) {
    if (ws !== socket) return
    const isTokenRefused = code === TOKEN_REFUSED
    if (wsConnected && !isTokenRefused) wsReconnectCount = 0
    closeConnection()
    if (isTokenRefused && token === getAccessToken()) await refreshAccessToken()
    attemptReconnect()
  }
  try {
    // The URL contains the token, so it must not be logged. Errors may include the URL.
    socket = connectSocket(`${base}/pet/chat/ws/${token}`, {
      open: markConnectedAndSendMessages,
      message: receiveFrame,
      close: reconnectAfterClose,
    })
    ws = socket
  } catch {
    log('error', LOG_SOURCE, 'WebSocket连接失败')
  }
}

/** Closes the connection. Messages that still arrive over it are ignored. */
function closeConnection(): void {
  const old = ws
  const wasConnected = wsConnected
  clearTimeout(wsReconnectTimer)
  clearTimeout(replyTimer)
  replyTimer = undefined
  ws = null
  wsConnected = false
  old?.close()
  // Removes unfinished answers, because the backend does not send the rest of them over a new connection.
  chatCache.removeAnswerChunks()
  if (wasConnected) connectionListeners.notify(false)
}

function attemptReconnect(): void {
  if (wsReconnectCount >= MAX_RETRIES) return log('warn', LOG_SOURCE, 'WebSocket重连次数已达上限')
  wsReconnectCount++
  wsReconnectTimer = setTimeout(connect, Math.min(1000 * 2 ** wsReconnectCount, MAX_RETRY_DELAY))
}

function reconnectNow(): void {
  wsReconnectCount = 0
  connect()
}

// Reconnect as soon as the network is back, instead of waiting for the retry timer.
onNetworkChange(() => isConnected() && isAppInForeground() && reconnectNow())

// ---- Sending ----------------------------------------------------------------------------------------------------------

function sendFrame(type: 'chat_message' | 'heartbeat', data: object): void {
  if (!wsConnected || !ws?.send(JSON.stringify({ type, data })) || type === 'heartbeat') return
  replyTimer ??= setTimeout(() => {
    closeConnection()
    attemptReconnect()
  }, REPLY_TIMEOUT)
}

function createOutgoingMessage(chatId: Id, message: ServerMessage & { content: string }): OutgoingMessage {
  const id = String(message.clientMessageId ?? message.id ?? createMessageId())
  const { timestamp = Date.now() } = message
  return { ...message, chatId: String(chatId), id, clientMessageId: id, timestamp }
}

/** Sends the text messages that could not be sent before, oldest first. */
function sendPendingMessages(): void {
  for (const chatId of chatCache.getAllChatIds()) {
    for (const message of chatCache.getMessages(chatId)) {
      if (message.status === 'sending' && message.messageType === 'TEXT') {
        sendFrame('chat_message', createOutgoingMessage(chatId, toServerMessage(message)))
      }
    }
  }
}

// ---- Receiving --------------------------------------------------------------------------------------------------------

function parseFrame(frameOrJson: unknown): { type?: string; data?: unknown } | null {
  try {
    const frame = typeof frameOrJson === 'string' ? JSON.parse(frameOrJson) : frameOrJson
    if (frame && typeof frame === 'object') return frame
    log('warn', LOG_SOURCE, '收到无效消息对象')
  } catch {
    log('warn', LOG_SOURCE, '解析WebSocket消息失败:', `${String(frameOrJson).length}字符`)
  }
  return null
}

/** Processes a frame, given as JSON text or as an object. */
function handleMessage(frameOrJson: unknown): void {
  const frame = parseFrame(frameOrJson)
  const type = frame?.type
  // Some backends send the fields next to `type` instead of in `data`.
  const fields = (frame?.data ?? frame) as ServerMessage & { points?: number }
  if (type === 'points_update') return updatePoints(fields)
  if (type === 'chat_info_update') return handleChatInfoUpdate(fields)
  if (type !== 'chat_start' && type !== 'chat_delta' && type !== 'chat_message' && type !== 'chat_complete') return
  if (type === 'chat_message' && isBlank(fields)) return log('warn', LOG_SOURCE, '收到空白消息，已过滤:', fields.id)
  const data = { ...fields, chatId: String(fields.chatId ?? fields.conversationId ?? '') }
  // A chunk may have no chat id. Listeners then recognise its answer by the `requestId`, see `getAnswerId`.
  if (!data.chatId && type !== 'chat_delta') return log('warn', LOG_SOURCE, '消息缺少会话ID:', type)
  if (type === 'chat_message') {
    data.isMine = saveMessage(toChatMessage(data, data.chatId)).isMine
    return messageListeners.notify({ type, data })
  }
  const chunk = { ...data, requestId: getAnswerId(data) }
  if (type === 'chat_delta' && data.chatId) saveAnswerChunk(chunk)
  // An answer proves that the backend has the user's message, even if it has not confirmed it.
  if (type === 'chat_start' && data.clientMessageId) {
    chatCache.updateMessage(data.chatId, String(data.clientMessageId), {
      status: getStatusForDeliveredMessages(data.chatId),
    })
  }
  messageListeners.notify({ type, data: chunk })
}

const hasCompleteHistory = (chatId: string) => wsConnected && completeHistoryConnections.get(chatId) === connectionId
/** Returns the status for messages that the backend has received: "apart" if the phone may lack earlier ones. */
const getStatusForDeliveredMessages = (chatId: string): MessageStatus => (hasCompleteHistory(chatId) ? 'sent' : 'apart')

/**
 * Stores a message. If earlier messages of the chat may be missing, only updates messages that are already stored, so
 * that the stored history has no gap.
 */
function saveMessage(message: ChatMessage): ChatMessage {
  const { chatId, id, requestId, status } = message
  const update = { ...message, status: status === 'sent' ? getStatusForDeliveredMessages(chatId) : status }
  if (!chatCache.updateMessage(chatId, id, update) && hasCompleteHistory(chatId)) chatCache.addMessage(chatId, message)
  if (requestId) chatCache.removeAnswerChunks(chatId, requestId)
  return message
}

function saveAnswerChunk(data: ChatSocketFrame['data']): void {
  if (!data.content) return
  const chunk = toChatMessage({ ...data, senderType: 'PET' }, data.chatId)
  const id = String(data.id ?? createMessageId())
  const clientMessageId = data.clientMessageId ? String(data.clientMessageId) : undefined
  chatCache.addMessage(data.chatId, { ...chunk, id, type: 'chat_delta', clientMessageId })
}

const INFO_FIELDS = [
  'name',
  'avatar',
  'userId',
  'chatType',
  'isMuted',
  'pinned',
  'isDraft',
  'memberCount',
  'unreadCount',
] as const

function handleChatInfoUpdate(info: { chatId?: Id | null; groupMembers?: object[] }): void {
  if (!info.chatId) return log('warn', LOG_SOURCE, '会话信息更新缺少会话ID')
  const update = { ...info, chatId: String(info.chatId) } as ChatInfoUpdate
  if (info.groupMembers) update.groupMembers = info.groupMembers.map(toChatMember)
  const fields = [...INFO_FIELDS, 'groupMembers' as const].filter((name) => update[name] !== undefined)
  if (fields.length) {
    chatCache.updateChatItem(update.chatId, Object.fromEntries(fields.map((name) => [name, update[name]])))
  }
  chatInfoListeners.notify(update)
}

// ---- Points -----------------------------------------------------------------------------------------------------------

/** Returns the last known points of the user. The backend sends the current number after each new connection. */
function loadPointsFromCache(): number {
  const stored = storage.get<number | string>(POINTS)
  if (stored !== undefined && stored !== null && stored !== '') return Number(stored) || 0
  storage.trySet(POINTS, DEFAULT_POINTS)
  return DEFAULT_POINTS
}

function updatePoints(update: { points?: number }): void {
  currentPoints = Number(update.points) || 0
  storage.trySet(POINTS, currentPoints)
  pointsListeners.notify(update)
}

/**
 * The WebSocket connection for chat messages. It is open while a user is signed in. Received messages are stored in the
 * chat cache and passed to listeners. Messages that can't be sent are sent after the next connection.
 */
export const chatWebSocketManager = {
  init: reconnectNow,
  onAppShow(): void {
    if (wsConnected) sendFrame('heartbeat', { timestamp: Date.now() })
    else reconnectNow()
  },
  /** Stops reconnecting in the background, but keeps an open connection. */
  onAppHide: (): void => clearTimeout(wsReconnectTimer),

  /** Adds a listener for received and sent messages of all chats. The returned function removes it. */
  onMessage: messageListeners.add,
  onPointsUpdate: pointsListeners.add,
  onChatInfoUpdate: chatInfoListeners.add,
  /** Adds a listener that receives true when a connection opens and false when it is lost. */
  onConnectionChange: connectionListeners.add,

  /** Returns the id of the current connection, or 0 if there is none. */
  getConnectionId: (): number => (wsConnected ? connectionId : 0),
  getCurrentPoints: (): number => currentPoints,

  /** Returns the id of the open chat. Its new messages don't count as unread. */
  getCurrentChat: (): string | null => currentChatId,
  setCurrentChat: (chatId: Id | null): void => void (currentChatId = chatId === null ? null : String(chatId)),

  /**
   * Sends a text message that is already in the cache, now or after the next connection. Returns null if it is blank.
   */
  sendMessage(chatId: Id, message: ServerMessage & { content: string }): OutgoingMessage | null {
    if (isBlank({ content: message.content })) {
      log('warn', LOG_SOURCE, '尝试发送空白消息，已阻止')
      return null
    }
    const payload = createOutgoingMessage(chatId, message)
    sendFrame('chat_message', payload)
    messageListeners.notify(payload)
    return payload
  },

  /**
   * Stores the latest messages of a chat after they were requested from the backend. `connectionIdAtRequest` is
   * the result of `getConnectionId` at the time of the request. If it is still the same, no message was missed, and
   * new ones can be appended.
   */
  saveHistory(chatId: Id, messages: ChatMessage[], connectionIdAtRequest: number): void {
    if (!isConnectionUserStillSignedIn()) return
    chatCache.replaceMessages(chatId, messages)
    if (connectionIdAtRequest && connectionIdAtRequest === connectionId && wsConnected)
      completeHistoryConnections.set(String(chatId), connectionId)
  },

  /** Processes a message that was received by HTTP as if it had arrived over the WebSocket. */
  handleMessage: (frame: { type: 'chat_message'; data: ServerMessage }): void => handleMessage(frame),

  cacheMessage: chatCache.addMessage,
  getChatMessagesPage: chatCache.getMessagesPage,
  getChatMessages: chatCache.getMessages,
  /** Whether more messages are stored than the first `page` pages contain. */
  hasMoreMessages: (chatId: Id, page = 1, size = 20): boolean => page * size < chatCache.getMessageCount(chatId),
  removeMessage: chatCache.removeMessage,
  clearChatMessages: chatCache.clearMessages,
  updateMessagesIndex: chatCache.updateMessagesIndex,
  removeMessagesIndex: chatCache.removeMessagesIndex,
}

function disconnectSignedOutUser(): void {
  currentChatId = null
  completeHistoryConnections.clear()
  closeConnection()
}
onSessionBegin(reconnectNow)
onSessionEnd(disconnectSignedOutUser)
