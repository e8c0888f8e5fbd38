import { isAppInForeground } from '../shell/app-life'
import { createListeners } from '../shell/listeners'
import { log } from '../shell/log'
import { isConnected, onNetworkChange } from '../shell/network'
import { connectSocket, type Socket } from '../shell/socket'
import { storage } from '../shell/storage'
import { chatCache, getChatUserId, readMember, type ChatListItem } from './chat-cache'
import {
  isBlank,
  newMessageId,
  outgoing,
  readMessage,
  streamOf,
  type ChatMessage,
  type MessageStatus,
  type ToldMessage,
} from './chat-message'
import { getWebSocketBaseUrl } from './environment'
import { refreshAccessToken } from './request'
import { getAccessToken, onSessionBegin, onSessionEnd } from './session'

const PLACE = 'services/chat-connection'

/** Close code of a backend that does not know the token. */
const TOKEN_REFUSED = 1008
const MOST_TRIES = 10
const LONGEST_WAIT = 30_000
/** ms; a connection that takes a message and then says nothing is dead, whatever it claims. */
const PATIENCE = 10_000

const POINTS = 'user_points'
const FIRST_POINTS = 10

type Id = string | number

/** What the backend says about one chat. An answer that is being written always has a `requestId`. */
export type ChatSocketFrame =
  | { type: 'chat_start' | 'chat_delta' | 'chat_complete'; data: ToldMessage & { chatId: string; requestId: string } }
  | { type: 'chat_message'; data: ToldMessage & { chatId: string } }

/** A message on its way out; it has no `type`. */
export interface OutgoingMessage extends ToldMessage {
  type?: undefined
  chatId: string
  id: string
  clientMessageId: string
  content: string
  timestamp: number
}

type ChatInfoUpdate = Partial<ChatListItem> & { chatId: string }

const messages = createListeners<ChatSocketFrame | OutgoingMessage>(PLACE)
const connections = createListeners<boolean>(PLACE)
const points = createListeners<{ points?: number }>(PLACE)
const chatInfos = createListeners<ChatInfoUpdate>(PLACE)

let ws: Socket | null = null
let wsConnected = false
/** Tries since the last connection that stood. */
let wsReconnectCount = 0
let wsReconnectTimer: ReturnType<typeof setTimeout> | undefined
let answerTimer: ReturnType<typeof setTimeout> | undefined

/** Whose connection it is. Another window may have changed the user a moment ago: the next one gets nothing of it. */
let owner = getChatUserId()
const isOwnersTurn = () => owner === getChatUserId()

/** Numbers the connections: between two of them something may have been missed. */
let connection = 0
/** For each chat the connection since which the phone has missed nothing of it. */
const completeSince = new Map<string, number>()

let currentChatId: string | null = null
let currentPoints = loadPointsFromCache()

// ---- The connection ---------------------------------------------------------------------------------------------------

function connect(): void {
  clearTimeout(wsReconnectTimer)
  const token = getAccessToken()
  const base = getWebSocketBaseUrl().replace(/\/$/, '')
  if (ws || !token || !base) return
  owner = getChatUserId()
  try {
    // The address carries the token: it is never logged, nor is an error that may quote it.
    const opened = connectSocket(`${base}/pet/chat/ws/${token}`, {
      open() {
        wsConnected = true
        connection++
        sendWaiting()
        connections.tell(true)
      },
      message(text) {
        if (ws !== opened || !isOwnersTurn()) return
        clearTimeout(answerTimer)
        answerTimer = undefined
        handleMessage(text)
      },
      async close(code) {
        if (ws !== opened) return
        const isRefused = code === TOKEN_REFUSED
        if (wsConnected && !isRefused) wsReconnectCount = 0
        drop()
        if (isRefused && token === getAccessToken()) await refreshAccessToken()
        attemptReconnect()
      },
    })
    ws = opened
  } catch {
    log('error', PLACE, 'WebSocket连接失败')
  }
}

/** Whatever the old connection still says is ignored. */
function drop(): void {
  const old = ws
  const wasConnected = wsConnected
  clearTimeout(wsReconnectTimer)
  clearTimeout(answerTimer)
  answerTimer = undefined
  ws = null
  wsConnected = false
  old?.close()
  // Nobody will send the rest of what was being written.
  chatCache.dropPieces()
  if (wasConnected) connections.tell(false)
}

function attemptReconnect(): void {
  if (wsReconnectCount >= MOST_TRIES) return log('warn', PLACE, 'WebSocket重连次数已达上限')
  wsReconnectCount++
  wsReconnectTimer = setTimeout(connect, Math.min(1000 * 2 ** wsReconnectCount, LONGEST_WAIT))
}

function connectAnew(): void {
  wsReconnectCount = 0
  connect()
}

// Nobody waits for half a minute once the network is back.
onNetworkChange(() => isConnected() && isAppInForeground() && connectAnew())

// ---- What goes out ----------------------------------------------------------------------------------------------------

function send(type: 'chat_message' | 'heartbeat', data: object): void {
  if (!wsConnected || !ws?.send(JSON.stringify({ type, data })) || type === 'heartbeat') return
  answerTimer ??= setTimeout(() => {
    drop()
    attemptReconnect()
  }, PATIENCE)
}

function outgoingFrame(chatId: Id, message: ToldMessage & { content: string }): OutgoingMessage {
  const id = String(message.clientMessageId ?? message.id ?? newMessageId())
  const { timestamp = Date.now() } = message
  return { ...message, chatId: String(chatId), id, clientMessageId: id, timestamp }
}

/** Sends what could not be sent before, in the order in which it was written. */
function sendWaiting(): void {
  for (const chatId of chatCache.getAllChatIds()) {
    for (const message of chatCache.getMessages(chatId)) {
      if (message.status === 'sending' && message.messageType === 'TEXT') {
        send('chat_message', outgoingFrame(chatId, outgoing(message)))
      }
    }
  }
}

// ---- What comes in ----------------------------------------------------------------------------------------------------

function parse(raw: unknown): { type?: string; data?: unknown } | null {
  try {
    const frame = typeof raw === 'string' ? JSON.parse(raw) : raw
    if (frame && typeof frame === 'object') return frame
    log('warn', PLACE, '收到无效消息对象')
  } catch {
    log('warn', PLACE, '解析WebSocket消息失败:', `${String(raw).length}字符`)
  }
  return null
}

/** Takes in a frame, as text or read already. */
function handleMessage(raw: unknown): void {
  const frame = parse(raw)
  const type = frame?.type
  // Some backends put the fields beside the type.
  const told = (frame?.data ?? frame) as ToldMessage & { points?: number }
  if (type === 'points_update') return updatePoints(told)
  if (type === 'chat_info_update') return handleChatInfoUpdate(told)
  if (type !== 'chat_start' && type !== 'chat_delta' && type !== 'chat_message' && type !== 'chat_complete') return
  if (type === 'chat_message' && isBlank(told)) return log('warn', PLACE, '收到空白消息，已过滤:', told.id)
  const data = { ...told, chatId: String(told.chatId ?? told.conversationId ?? '') }
  // A piece of an answer may also be known by the message that it answers.
  if (!data.chatId && type !== 'chat_delta') return log('warn', PLACE, '消息缺少会话ID:', type)
  if (type === 'chat_message') {
    data.isMine = keepMessage(readMessage(data, data.chatId)).isMine
    return messages.tell({ type, data })
  }
  const part = { ...data, requestId: streamOf(data) }
  if (type === 'chat_delta' && data.chatId) keepPiece(part)
  // An answer also tells that the message was received, should the backend say nothing else about it.
  if (type === 'chat_start' && data.clientMessageId) {
    chatCache.updateMessage(data.chatId, String(data.clientMessageId), { status: statusIn(data.chatId) })
  }
  messages.tell({ type, data: part })
}

const isComplete = (chatId: string) => wsConnected && completeSince.get(chatId) === connection
const statusIn = (chatId: string): MessageStatus => (isComplete(chatId) ? 'sent' : 'apart')

/** Brings a stored message up to date. Another one is added only if none can be missing before it. */
function keepMessage(message: ChatMessage): ChatMessage {
  const { chatId, id, requestId, status } = message
  const known = { ...message, status: status === 'sent' ? statusIn(chatId) : status }
  if (!chatCache.updateMessage(chatId, id, known) && isComplete(chatId)) chatCache.addMessage(chatId, message)
  if (requestId) chatCache.dropPieces(chatId, requestId)
  return message
}

function keepPiece(data: ChatSocketFrame['data']): void {
  if (!data.content) return
  const piece = readMessage({ ...data, senderType: 'PET' }, data.chatId)
  const id = String(data.id ?? newMessageId())
  const clientMessageId = data.clientMessageId ? String(data.clientMessageId) : undefined
  chatCache.addMessage(data.chatId, { ...piece, id, type: 'chat_delta', clientMessageId })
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

function handleChatInfoUpdate(told: { chatId?: Id | null; groupMembers?: object[] }): void {
  if (!told.chatId) return log('warn', PLACE, '会话信息更新缺少会话ID')
  const update = { ...told, chatId: String(told.chatId) } as ChatInfoUpdate
  if (told.groupMembers) update.groupMembers = told.groupMembers.map(readMember)
  const fields = [...INFO_FIELDS, 'groupMembers' as const].filter((name) => update[name] !== undefined)
  if (fields.length) {
    chatCache.updateChatItem(update.chatId, Object.fromEntries(fields.map((name) => [name, update[name]])))
  }
  chatInfos.tell(update)
}

// ---- Points -----------------------------------------------------------------------------------------------------------

/** The last known number serves until the backend tells the user's own, which it does with every new connection. */
function loadPointsFromCache(): number {
  const stored = storage.get<number | string>(POINTS)
  if (stored !== undefined && stored !== null && stored !== '') return Number(stored) || 0
  storage.trySet(POINTS, FIRST_POINTS)
  return FIRST_POINTS
}

function updatePoints(told: { points?: number }): void {
  currentPoints = Number(told.points) || 0
  storage.trySet(POINTS, currentPoints)
  points.tell(told)
}

/**
 * The app's one connection for chat messages; it lives as long as a user is signed in. What comes over it is kept in the
 * chat cache and told to the pages; what could not be sent goes out as soon as there is a connection.
 */
export const chatWebSocketManager = {
  init: connectAnew,
  onAppShow(): void {
    if (wsConnected) send('heartbeat', { timestamp: Date.now() })
    else connectAnew()
  },
  /** The connection itself stays open in the background. */
  onAppHide: (): void => clearTimeout(wsReconnectTimer),

  /** Hears what the backend says about any chat, and what is sent from here. The returned function ends it. */
  onMessage: messages.add,
  onPointsUpdate: points.add,
  onChatInfoUpdate: chatInfos.add,
  /** Hears true when a connection opens and false when it is lost. */
  onConnectionChange: connections.add,

  /** 0 while there is none; otherwise the number of the connection. */
  getConnection: (): number => (wsConnected ? connection : 0),
  getCurrentPoints: (): number => currentPoints,

  /** The chat in view, whose messages do not count as unread. */
  getCurrentChat: (): string | null => currentChatId,
  setCurrentChat: (chatId: Id | null): void => void (currentChatId = chatId === null ? null : String(chatId)),

  /** Sends a stored text, now or as soon as there is a connection. Null for a blank one. */
  sendMessage(chatId: Id, message: ToldMessage & { content: string }): OutgoingMessage | null {
    if (isBlank({ content: message.content })) {
      log('warn', PLACE, '尝试发送空白消息，已阻止')
      return null
    }
    const payload = outgoingFrame(chatId, message)
    send('chat_message', payload)
    messages.tell(payload)
    return payload
  },

  /**
   * Keeps a stretch of a chat without gaps up to now, as read from the backend while this connection stood. What comes
   * from now on is stored behind it.
   */
  keepHistory(chatId: Id, rows: ChatMessage[], since: number): void {
    if (!isOwnersTurn()) return
    chatCache.replaceMessages(chatId, rows)
    if (since && since === connection && wsConnected) completeSince.set(String(chatId), connection)
  },

  /** Takes in what the backend has said on another way, as if it had come over the connection. */
  handleMessage: (frame: { type: 'chat_message'; data: ToldMessage }): void => handleMessage(frame),

  cacheMessage: chatCache.addMessage,
  getChatMessagesPage: chatCache.getMessagesPage,
  getChatMessages: chatCache.getMessages,
  hasMoreMessages: (chatId: Id, page = 1, size = 20): boolean => page * size < chatCache.getMessageCount(chatId),
  removeMessage: chatCache.removeMessage,
  clearChatMessages: chatCache.clearMessages,
  updateMessagesIndex: chatCache.updateMessagesIndex,
  removeMessagesIndex: chatCache.removeMessagesIndex,
}

onSessionBegin(connectAnew)
onSessionEnd(() => {
  currentChatId = null
  completeSince.clear()
  drop()
})
