import { createListeners } from '../shell/listeners'
import { log } from '../shell/log'
import { storage } from '../shell/storage'
import { isBlank, isUnsent, joinMessages, type ChatMessage } from './chat-message'
import { onSessionEnd } from './session'

const PLACE = 'services/chat-cache'

const LIST = 'chat_list_cache'
const SYNC_TIME = 'chat_list_last_sync_time'
const INDEX = 'chat_messages_index'
const MESSAGES = 'chat_messages_'
const OLD_VERSION = 'chat_list_cache_version'
const CLEARED = 'chat_cleared_messages'

const LIST_VERSION = 1
/** Messages kept of each chat; older ones come from the backend. */
const KEPT = 200
/** What is left of a chat when the phone runs out of room. */
const KEPT_IN_NEED = 20

type Id = string | number

export interface ChatMember {
  id: string
  username: string
  avatar: string
  cartoonImg?: string
  type?: number
  varietyId?: Id
  catatoryId?: Id
}

/** One row of the chat list. */
export interface ChatListItem {
  id: string
  name: string
  avatar: string
  lastMessage: string
  /** Label of the last message's time. */
  lastTime: string
  /** Milliseconds of the last message. */
  timestamp: number
  unreadCount: number
  chatType: 'single' | 'group'
  singlePetId?: Id | null
  pinned: boolean
  isMuted: boolean
  isDraft: boolean
  groupMembers: ChatMember[]
  userId?: Id
  memberCount?: number
}

type ToldMember = Partial<Record<'id' | 'userId' | 'varietyId' | 'catatoryId', Id | null>> &
  Partial<Record<'name' | 'username' | 'userName' | 'avatar' | 'avatarUrl' | 'cartoonImg', string | null>> & {
    type?: number
  }

/** The one form in which members are kept: the backend has several. */
export const readMember = (told: ToldMember): ChatMember => ({
  id: String(told.id ?? told.userId ?? ''),
  username: told.name || told.username || told.userName || '',
  avatar: told.avatar || told.avatarUrl || told.cartoonImg || '',
  cartoonImg: told.cartoonImg ?? undefined,
  type: told.type,
  varietyId: told.varietyId ?? undefined,
  catatoryId: told.catatoryId ?? undefined,
})

interface ListEnvelope {
  version: number
  list?: ChatListItem[]
  saveTime: number
}

interface CacheChange {
  action:
    | 'chatItemUpdate'
    | 'chatItemDelete'
    | 'chatListUpdate'
    | 'messageAdd'
    | 'messageRemove'
    | 'messageDelete'
    | 'messagesClear'
  chatId: string
  data?: unknown
}

/** Whose chats are read and written; read afresh each time, so nobody sees those of the user before. */
export const getChatUserId = (): string => String(storage.get('user_id') || 'anonymous')
export const getUserScopedKey = (base: string): string => `${base}_user_${getChatUserId()}`

const messagesKey = (chatId: Id) => getUserScopedKey(MESSAGES + chatId)
const isSame = (one: Id | undefined, other: Id) => String(one) === String(other)

const changes = createListeners<CacheChange>(PLACE)
const tell = (action: CacheChange['action'], chatId: Id, data?: unknown): true => {
  changes.tell({ action, chatId: String(chatId), data })
  return true
}

/** Pieces of answers that are being written, by the key of their chat. They are stored once the answer is complete. */
const pieces = new Map<string, ChatMessage[]>()
onSessionEnd(() => pieces.clear())

/** Chats by their messages' keys as they were read last: they are asked for at every letter of a search. */
const read = new Map<string, { text: string; messages: ChatMessage[] }>()

function storedMessages(chatId: Id): ChatMessage[] {
  const key = messagesKey(chatId)
  const text = storage.getText(key)
  const known = read.get(key)
  if (known && known.text === text) return known.messages
  const stored = storage.get<ChatMessage[]>(key)
  const messages = Array.isArray(stored) ? stored : []
  if (text) read.set(key, { text, messages })
  return messages
}

/** Makes room by shortening the chats that were used longest ago; unsent messages stay. */
function shrinkOthers(chatId: Id, isEnough: () => boolean): boolean {
  return chatCache.getAllChatIds().some((other) => {
    if (isSame(other, chatId)) return false
    const messages = storedMessages(other)
    const fewer = newest(messages, KEPT_IN_NEED)
    return fewer.length < messages.length && storage.trySet(messagesKey(other), fewer) && isEnough()
  })
}

/** The newest messages, and all that the backend does not have yet. */
function newest(messages: ChatMessage[], count: number): ChatMessage[] {
  const sent = messages.filter((one) => !isUnsent(one))
  return sent.length <= count ? messages : [...sent.slice(-count), ...messages.filter(isUnsent)]
}

function write(chatId: Id, messages: ChatMessage[]): boolean {
  const key = messagesKey(chatId)
  const kept = newest(messages, KEPT)
  const store = () => storage.trySet(key, kept)
  const isStored = store() || shrinkOthers(chatId, store) || storage.trySet(key, newest(messages, KEPT_IN_NEED))
  if (isStored) chatCache.updateMessagesIndex(chatId)
  else log('error', PLACE, '添加消息失败:', '存储空间不足')
  return isStored
}

function fault(message: ChatMessage): string {
  if (!message || typeof message !== 'object') return '消息对象无效'
  if (!message.type && !message.messageType) return '消息缺少 type/messageType 字段:'
  return isBlank(message) ? '消息内容为空，已过滤:' : ''
}

/** What one piece of an answer belongs to. In a group several companions may answer one message. */
const answerOf = ({ requestId, clientMessageId, id }: ChatMessage) => requestId ?? clientMessageId ?? id

function readEnvelope(): ListEnvelope | undefined {
  const stored = storage.get<ListEnvelope>(getUserScopedKey(LIST))
  if (!stored || stored.version === LIST_VERSION) return stored
  log('warn', PLACE, '缓存版本不匹配，清除旧缓存')
  chatCache.clearChatListCache()
  return undefined
}

/** Removes a message from those that `from` answers. */
function takeOut(chatId: Id, id: string, action: 'messageRemove' | 'messageDelete', from: ChatMessage[]): boolean {
  const rest = from.filter((one) => one.id !== id)
  if (rest.length === from.length) return false
  return write(chatId, rest) && tell(action, chatId, id)
}

const OWN_KEYS = [LIST, INDEX, SYNC_TIME].map((base) => `${base}_user_`)
const isChatKey = (key: string) =>
  OWN_KEYS.some((start) => key.startsWith(start)) || (key.startsWith(MESSAGES) && key.includes('_user_'))

/**
 * The chats that this phone keeps, apart for each user: the rows of the chat list, and the newest messages of each chat.
 * No operation throws. Ids of chats are compared as text.
 */
export const chatCache = {
  /** Hears of every change until the returned function is called. */
  onMessage: changes.add,

  // ---- The list -----------------------------------------------------------------------------------------------------

  getCachedChatList(): ChatListItem[] | null {
    const envelope = readEnvelope()
    return envelope ? (envelope.list ?? []) : null
  },

  saveChatListToCache(list: ChatListItem[]): void {
    const rows = list.map((row) => ({ ...row, id: String(row.id) }))
    const envelope: ListEnvelope = { version: LIST_VERSION, list: rows, saveTime: Date.now() }
    const store = () => storage.trySet(getUserScopedKey(LIST), envelope)
    if (!store() && !shrinkOthers('', store)) log('error', PLACE, '保存聊天列表缓存失败:', '存储空间不足')
  },

  getLastSyncTime: (): number | null => Number(storage.get(getUserScopedKey(SYNC_TIME))) || null,
  updateLastSyncTime: (): void => void storage.trySet(getUserScopedKey(SYNC_TIME), Date.now()),
  /** The list may have missed something. */
  forgetSyncTime: (): void => storage.remove(getUserScopedKey(SYNC_TIME)),

  /** The backend's rows in its order; what was set on this phone stands, and so do pinned rows that it leaves out. */
  mergeChatLists(cached: ChatListItem[] | null, server: ChatListItem[] | null): ChatListItem[] {
    if (!cached?.length) return server ?? []
    if (!server?.length) return cached
    const joined = server.map((row) => {
      const held = cached.find(({ id }) => isSame(id, row.id))
      if (!held) return { ...row }
      const { pinned = row.pinned, isMuted = row.isMuted, isDraft = row.isDraft, groupMembers } = held
      return { ...row, pinned, isMuted, isDraft, groupMembers: groupMembers ?? row.groupMembers }
    })
    const isLeftOut = ({ id }: ChatListItem) => !server.some((row) => isSame(row.id, id))
    return [...joined, ...cached.filter((row) => row.pinned && isLeftOut(row))]
  },

  clearChatListCache(): void {
    for (const key of [getUserScopedKey(LIST), getUserScopedKey(SYNC_TIME), OLD_VERSION]) storage.remove(key)
  },

  updateChatItem(chatId: Id, fields: Partial<ChatListItem>): boolean {
    const list = chatCache.getCachedChatList()
    if (!list?.some(({ id }) => isSame(id, chatId))) return false
    chatCache.saveChatListToCache(list.map((row) => (isSame(row.id, chatId) ? { ...row, ...fields } : row)))
    return tell('chatItemUpdate', chatId, fields)
  },

  /** Its messages stay. */
  deleteChatItem(chatId: Id): boolean {
    const list = chatCache.getCachedChatList()
    const rest = list?.filter(({ id }) => !isSame(id, chatId))
    if (!rest || rest.length === list!.length) return false
    chatCache.saveChatListToCache(rest)
    return tell('chatItemDelete', chatId)
  },

  /** Shows a message as the last of its chat, and puts the list in the order of the last messages. */
  updateChatListLastMessage(
    chatId: Id,
    message: Pick<ChatMessage, 'content'> & Partial<Pick<ChatMessage, 'time' | 'timestamp'>>,
  ): boolean {
    const list = chatCache.getCachedChatList()
    if (!list) log('warn', PLACE, '聊天列表不存在，无法更新列表显示')
    if (!list?.some(({ id }) => isSame(id, chatId))) return false
    const { content, time, timestamp = Date.now() } = message
    const changed = list.map((row) =>
      isSame(row.id, chatId) ? { ...row, lastMessage: content, lastTime: time || row.lastTime, timestamp } : row,
    )
    chatCache.saveChatListToCache(changed.sort((one, other) => (other.timestamp || 0) - (one.timestamp || 0)))
    return tell('chatListUpdate', chatId, message)
  },

  // ---- Messages -----------------------------------------------------------------------------------------------------

  /** False for a message that is there already, or that nobody could read. */
  addMessage(chatId: Id, message: ChatMessage): boolean {
    const wrong = fault(message)
    if (wrong) {
      log('warn', PLACE, wrong, message?.id)
      return false
    }
    const key = messagesKey(chatId)
    const isPiece = message.type === 'chat_delta'
    const held = isPiece ? (pieces.get(key) ?? []) : storedMessages(chatId)
    if (message.id !== undefined && held.some(({ id }) => id === message.id)) return false
    if (isPiece) pieces.set(key, [...held, message])
    else if (!write(chatId, joinMessages(held, [message]))) return false
    else if (message.requestId) chatCache.dropPieces(chatId, message.requestId)
    return tell('messageAdd', chatId, message)
  },

  addMessages: (chatId: Id, messages: ChatMessage[]): number =>
    messages.filter((one) => chatCache.addMessage(chatId, one)).length,

  /** Changes what is known of a stored message, such as that the backend has it now. */
  updateMessage(chatId: Id, id: string, fields: Partial<ChatMessage>): boolean {
    const messages = storedMessages(chatId)
    const held = messages.find((one) => one.id === id)
    if (!held) return false
    const isKnown = Object.entries(fields).every(([name, value]) => held[name as keyof ChatMessage] === value)
    return isKnown || write(chatId, joinMessages(messages, [{ ...held, ...fields }]))
  },

  /** Puts these in the place of all that is stored of a chat, except what the backend does not have yet. */
  replaceMessages(chatId: Id, messages: ChatMessage[]): boolean {
    const stored = storedMessages(chatId)
    const whole = pieces.has(messagesKey(chatId)) ? messages : []
    for (const { requestId } of whole) if (requestId) chatCache.dropPieces(chatId, requestId)
    const now = newest(joinMessages(stored.filter(isUnsent), messages), KEPT)
    // To write them takes an old phone longer than to look.
    const isKnown = now.length === stored.length && joinMessages(stored, now) === stored
    return isKnown || write(chatId, now)
  },

  /** Forgets the pieces of an answer that is complete, those of a chat, or all. */
  dropPieces(chatId?: Id, requestId?: string): void {
    if (chatId === undefined) return pieces.clear()
    const rest = requestId ? (pieces.get(messagesKey(chatId)) ?? []).filter((one) => answerOf(one) !== requestId) : []
    if (rest.length) pieces.set(messagesKey(chatId), rest)
    else pieces.delete(messagesKey(chatId))
  },

  getMessages(chatId: Id): ChatMessage[] {
    const valid = storedMessages(chatId).filter((one) => !fault(one))
    return joinMessages([], [...valid, ...(pieces.get(messagesKey(chatId)) ?? [])])
  },

  /** Page 1 has the newest; the pieces of an answer stand as one message. */
  getMessagesPage(chatId: Id, page = 1, size = 20): ChatMessage[] {
    const all = joinMessages([], chatCache.mergeDeltaMessages(chatCache.getMessages(chatId))).reverse()
    return all.slice((page - 1) * size, page * size)
  },

  /** Joins the pieces of each answer into one message, behind all others. */
  mergeDeltaMessages(messages: ChatMessage[]): ChatMessage[] {
    const answers = new Map<string, ChatMessage>()
    for (const piece of messages) {
      if (piece.type !== 'chat_delta') continue
      const id = answerOf(piece)
      const { content, timestamp } = answers.get(id) ?? { content: '', timestamp: 0 }
      answers.set(id, {
        ...(answers.get(id) ?? piece),
        id,
        type: 'chat_message',
        content: content + (piece.content ?? ''),
        timestamp: Math.max(timestamp, piece.timestamp || 0),
      })
    }
    return [...messages.filter(({ type }) => type !== 'chat_delta'), ...answers.values()]
  },

  /** The newest message that can be read; cheap enough for every row of a list at every letter of a search. */
  getLatestMessage: (chatId: Id): ChatMessage | null =>
    storedMessages(chatId).findLast((one) => typeof one?.content === 'string' && !isBlank(one)) ?? null,

  getMessageCount: (chatId: Id): number => chatCache.getMessages(chatId).length,

  removeMessage: (chatId: Id, messageId: string): boolean =>
    takeOut(chatId, messageId, 'messageRemove', storedMessages(chatId)),

  /** The same, and what is not valid goes too. */
  deleteMessage: (chatId: Id, messageId: string): boolean =>
    takeOut(
      chatId,
      messageId,
      'messageDelete',
      storedMessages(chatId).filter((one) => !fault(one)),
    ),

  clearMessages(chatId: Id): true {
    storage.remove(messagesKey(chatId))
    chatCache.dropPieces(chatId)
    chatCache.removeMessagesIndex(chatId)
    return tell('messagesClear', chatId)
  },

  /** Has the user see nothing of a chat that is older than now, also when the backend tells it again. */
  emptyChat(chatId: Id): true {
    const last = storedMessages(chatId).findLast(({ serverId }) => serverId)?.serverId
    const key = getUserScopedKey(CLEARED)
    if (last) storage.trySet(key, { ...storage.get<Record<string, string>>(key), [chatId]: last })
    return chatCache.clearMessages(chatId)
  },

  /** The backend's id of the newest message that the user has cleared away, with all before it. */
  clearedUpTo: (chatId: Id): string | undefined =>
    storage.get<Record<string, string>>(getUserScopedKey(CLEARED))?.[chatId],

  /** The chat that was used last stands last. */
  updateMessagesIndex(chatId: Id): void {
    const ids = chatCache.getAllChatIds()
    if (ids.at(-1) === String(chatId)) return
    storage.trySet(getUserScopedKey(INDEX), [...ids.filter((id) => !isSame(id, chatId)), String(chatId)])
  },

  removeMessagesIndex: (chatId: Id): void =>
    void storage.trySet(
      getUserScopedKey(INDEX),
      chatCache.getAllChatIds().filter((id) => !isSame(id, chatId)),
    ),

  getAllChatIds(): string[] {
    const ids = storage.get<Id[]>(getUserScopedKey(INDEX))
    return Array.isArray(ids) ? ids.map(String) : []
  },

  // ---- Upkeep -------------------------------------------------------------------------------------------------------

  /** Removes what nobody can read from the chats of this user; answers how many messages went. */
  cleanInvalidMessages(): number {
    return chatCache.getAllChatIds().reduce((removed, chatId) => {
      const messages = storedMessages(chatId)
      const rest = messages.filter((one) => one && !isBlank(one))
      if (rest.length < messages.length) storage.trySet(messagesKey(chatId), rest)
      return removed + messages.length - rest.length
    }, 0)
  },

  /** Forgets the chats of everybody who ever used this phone. */
  clearAll(): void {
    const keys = storage.keys().filter(isChatKey)
    for (const key of keys) storage.remove(key)
    log('log', PLACE, `已清理${keys.length}项`)
  },

  /** Forgets the chats of everybody but the current user; answers how many values went. */
  cleanOtherUsersCache(): number {
    const keys = storage.keys().filter((key) => isChatKey(key) && !key.endsWith(`_user_${getChatUserId()}`))
    for (const key of keys) storage.remove(key)
    log('log', PLACE, `已清理其他用户的${keys.length}项`)
    return keys.length
  },
}

setTimeout(() => {
  const removed = chatCache.cleanInvalidMessages()
  if (removed) log('log', PLACE, `已清理${removed}条空白消息`)
}, 1000)
