import { createListeners } from '../shell/listeners'
import { log } from '../shell/log'
import { storage } from '../shell/storage'
import { isBlank, isUnsent, mergeMessages, type ChatMessage } from './chat-message'
import { onSessionEnd } from './session'

const LOG_SOURCE = 'services/chat-cache'

const LIST = 'chat_list_cache'
const SYNC_TIME = 'chat_list_last_sync_time'
const INDEX = 'chat_messages_index'
const MESSAGES = 'chat_messages_'
const OLD_VERSION = 'chat_list_cache_version'
const LAST_CLEARED = 'chat_cleared_messages'

const LIST_VERSION = 1
/** Number of messages that are stored for each chat. Older ones are requested from the backend. */
const MAX_MESSAGES = 200
/** Number of messages that are left in a chat when the storage is full. */
const MAX_MESSAGES_WHEN_FULL = 20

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
  /** Time of the last message as it is shown in the list. */
  lastTime: string
  /** Time of the last message, in milliseconds since the epoch. */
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

type ServerMember = Partial<Record<'id' | 'userId' | 'varietyId' | 'catatoryId', Id | null>> &
  Partial<Record<'name' | 'username' | 'userName' | 'avatar' | 'avatarUrl' | 'cartoonImg', string | null>> & {
    type?: number
  }

/** Converts a chat member from the backend, which uses several names for the same fields. */
export const toChatMember = (member: ServerMember): ChatMember => ({
  id: String(member.id ?? member.userId ?? ''),
  username: member.name || member.username || member.userName || '',
  avatar: member.avatar || member.avatarUrl || member.cartoonImg || '',
  cartoonImg: member.cartoonImg ?? undefined,
  type: member.type,
  varietyId: member.varietyId ?? undefined,
  catatoryId: member.catatoryId ?? undefined,
})

interface StoredChatList {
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

/**
 * Returns the id of the user whose chats are read and written. Call it each time, because another user may sign in.
 */
export const getChatUserId = (): string => String(storage.get('user_id') || 'anonymous')
export const getUserScopedKey = (baseKey: string): string => `${baseKey}_user_${getChatUserId()}`

const getMessagesKey = (chatId: Id) => getUserScopedKey(MESSAGES + chatId)
const isSameId = (first: Id | undefined, second: Id) => String(first) === String(second)

const changeListeners = createListeners<CacheChange>(LOG_SOURCE)
/** Returns true, because callers return whether they have changed something. */
const notifyChangeListeners = (action: CacheChange['action'], chatId: Id, data?: unknown): true => {
  changeListeners.notify({ action, chatId: String(chatId), data })
  return true
}

/**
 * Chunks of answers that are still being generated, by the storage key of their chat. They are kept only in memory. The
 * complete answer is stored when it arrives.
 */
const answerChunks = new Map<string, ChatMessage[]>()
onSessionEnd(() => answerChunks.clear())

/** Parsed messages by storage key, because a search reads all chats again after every typed letter. */
const parsedMessages = new Map<string, { text: string; messages: ChatMessage[] }>()

function readStoredMessages(chatId: Id): ChatMessage[] {
  const key = getMessagesKey(chatId)
  const text = storage.getText(key)
  const parsed = parsedMessages.get(key)
  if (parsed && parsed.text === text) return parsed.messages
  const stored = storage.get<ChatMessage[]>(key)
  const messages = Array.isArray(stored) ? stored : []
  if (text) parsedMessages.set(key, { text, messages })
  return messages
}

/**
 * Frees storage by removing old messages from other chats, starting with the chat that was not used for the longest
 * time. Stops as soon as `retrySave` succeeds. Unsent messages are kept.
 */
function freeSpaceInOtherChats(chatId: Id, retrySave: () => boolean): boolean {
  return chatCache.getAllChatIds().some((otherId) => {
    if (isSameId(otherId, chatId)) return false
    const messages = readStoredMessages(otherId)
    const fewer = selectNewestMessages(messages, MAX_MESSAGES_WHEN_FULL)
    return fewer.length < messages.length && storage.trySet(getMessagesKey(otherId), fewer) && retrySave()
  })
}

/** Returns the newest `count` messages, plus all unsent ones. */
function selectNewestMessages(messages: ChatMessage[], count: number): ChatMessage[] {
  const sent = messages.filter((message) => !isUnsent(message))
  return sent.length <= count ? messages : [...sent.slice(-count), ...messages.filter(isUnsent)]
}

function writeMessages(chatId: Id, messages: ChatMessage[]): boolean {
  const key = getMessagesKey(chatId)
  const kept = selectNewestMessages(messages, MAX_MESSAGES)
  const trySaveMessages = () => storage.trySet(key, kept)
  const isStored =
    trySaveMessages() ||
    freeSpaceInOtherChats(chatId, trySaveMessages) ||
    storage.trySet(key, selectNewestMessages(messages, MAX_MESSAGES_WHEN_FULL))
  if (isStored) markChatAsLastUsed(chatId)
  else log('error', LOG_SOURCE, '添加消息失败:', '存储空间不足')
  return isStored
}

function getInvalidReason(message: ChatMessage): string {
  if (!message || typeof message !== 'object') return '消息对象无效'
  if (!message.type && !message.messageType) return '消息缺少 type/messageType 字段:'
  return isBlank(message) ? '消息内容为空，已过滤:' : ''
}

/**
 * Returns the id of the answer to which a chunk belongs. `requestId` comes first, because in a group several pets may
 * answer the same message.
 */
const getAnswerIdOfChunk = (chunk: ChatMessage) => chunk.requestId ?? chunk.clientMessageId ?? chunk.id

/** Joins the chunks of each answer into one message. These messages are at the end of the result. */
function joinAnswerChunks(messages: ChatMessage[]): ChatMessage[] {
  const answers = new Map<string, ChatMessage>()
  for (const chunk of messages) {
    if (chunk.type !== 'chat_delta') continue
    const id = getAnswerIdOfChunk(chunk)
    const { content, timestamp } = answers.get(id) ?? { content: '', timestamp: 0 }
    answers.set(id, {
      ...(answers.get(id) ?? chunk),
      id,
      type: 'chat_message',
      content: content + (chunk.content ?? ''),
      timestamp: Math.max(timestamp, chunk.timestamp || 0),
    })
  }
  return [...messages.filter(({ type }) => type !== 'chat_delta'), ...answers.values()]
}

/** Moves a chat to the end of the index, which lists all chats with stored messages by the time of their last use. */
function markChatAsLastUsed(chatId: Id): void {
  const ids = chatCache.getAllChatIds()
  if (ids.at(-1) === String(chatId)) return
  storage.trySet(getUserScopedKey(INDEX), [...ids.filter((id) => !isSameId(id, chatId)), String(chatId)])
}

function readStoredChatList(): StoredChatList | undefined {
  const stored = storage.get<StoredChatList>(getUserScopedKey(LIST))
  if (!stored || stored.version === LIST_VERSION) return stored
  log('warn', LOG_SOURCE, '缓存版本不匹配，清除旧缓存')
  chatCache.clearChatListCache()
  return undefined
}

/** Removes a message from `messages` and stores the rest. Returns false if it is not there. */
function removeMessageFrom(
  chatId: Id,
  id: string,
  action: 'messageRemove' | 'messageDelete',
  messages: ChatMessage[],
): boolean {
  const rest = messages.filter((message) => message.id !== id)
  if (rest.length === messages.length) return false
  return writeMessages(chatId, rest) && notifyChangeListeners(action, chatId, id)
}

const LIST_KEY_PREFIXES = [LIST, INDEX, SYNC_TIME].map((base) => `${base}_user_`)
const isChatStorageKey = (key: string) =>
  LIST_KEY_PREFIXES.some((start) => key.startsWith(start)) || (key.startsWith(MESSAGES) && key.includes('_user_'))

function removeChatsOfAllUsers(): void {
  const keys = storage.keys().filter(isChatStorageKey)
  for (const key of keys) storage.remove(key)
  log('log', LOG_SOURCE, `已清理${keys.length}项`)
}

/**
 * Stores the chat list and the newest messages of each chat on the phone, separately for each user. No function throws.
 * Chat ids may be numbers or strings.
 */
export const chatCache = {
  /** Adds a listener for all changes of the chat list and of messages. The returned function removes it. */
  onMessage: changeListeners.add,

  // ---- The list -----------------------------------------------------------------------------------------------------

  getCachedChatList(): ChatListItem[] | null {
    const envelope = readStoredChatList()
    return envelope ? (envelope.list ?? []) : null
  },

  saveChatListToCache(list: ChatListItem[]): void {
    const rows = list.map((row) => ({ ...row, id: String(row.id) }))
    const envelope: StoredChatList = { version: LIST_VERSION, list: rows, saveTime: Date.now() }
    const trySaveList = () => storage.trySet(getUserScopedKey(LIST), envelope)
    if (!trySaveList() && !freeSpaceInOtherChats('', trySaveList))
      log('error', LOG_SOURCE, '保存聊天列表缓存失败:', '存储空间不足')
  },

  getLastSyncTime: (): number | null => Number(storage.get(getUserScopedKey(SYNC_TIME))) || null,
  updateLastSyncTime: (): void => void storage.trySet(getUserScopedKey(SYNC_TIME), Date.now()),
  /** Makes the app load the chat list again. Call this when the cached list may be incomplete. */
  removeLastSyncTime: (): void => storage.remove(getUserScopedKey(SYNC_TIME)),

  /**
   * Merges the chat list of the backend into the cached one. The order is the backend's. Settings that were made on
   * this phone are kept, and so are pinned chats that the backend doesn't return.
   */
  mergeChatLists(cached: ChatListItem[] | null, server: ChatListItem[] | null): ChatListItem[] {
    if (!cached?.length) return server ?? []
    if (!server?.length) return cached
    const merged = server.map((row) => {
      const cachedRow = cached.find(({ id }) => isSameId(id, row.id))
      if (!cachedRow) return { ...row }
      const { pinned = row.pinned, isMuted = row.isMuted, isDraft = row.isDraft, groupMembers } = cachedRow
      return { ...row, pinned, isMuted, isDraft, groupMembers: groupMembers ?? row.groupMembers }
    })
    const isMissingOnServer = ({ id }: ChatListItem) => !server.some((row) => isSameId(row.id, id))
    return [...merged, ...cached.filter((row) => row.pinned && isMissingOnServer(row))]
  },

  clearChatListCache(): void {
    for (const key of [getUserScopedKey(LIST), getUserScopedKey(SYNC_TIME), OLD_VERSION]) storage.remove(key)
  },

  updateChatItem(chatId: Id, fields: Partial<ChatListItem>): boolean {
    const list = chatCache.getCachedChatList()
    if (!list?.some(({ id }) => isSameId(id, chatId))) return false
    chatCache.saveChatListToCache(list.map((row) => (isSameId(row.id, chatId) ? { ...row, ...fields } : row)))
    return notifyChangeListeners('chatItemUpdate', chatId, fields)
  },

  /** Removes a chat from the list, but not its messages. */
  deleteChatItem(chatId: Id): boolean {
    const list = chatCache.getCachedChatList()
    const rest = list?.filter(({ id }) => !isSameId(id, chatId))
    if (!rest || rest.length === list!.length) return false
    chatCache.saveChatListToCache(rest)
    return notifyChangeListeners('chatItemDelete', chatId)
  },

  /** Shows a message as the latest one of its chat, and sorts the list by the time of the latest messages. */
  updateChatListLastMessage(
    chatId: Id,
    message: Pick<ChatMessage, 'content'> & Partial<Pick<ChatMessage, 'time' | 'timestamp'>>,
  ): boolean {
    const list = chatCache.getCachedChatList()
    if (!list) log('warn', LOG_SOURCE, '聊天列表不存在，无法更新列表显示')
    if (!list?.some(({ id }) => isSameId(id, chatId))) return false
    const { content, time, timestamp = Date.now() } = message
    const changed = list.map((row) =>
      isSameId(row.id, chatId) ? { ...row, lastMessage: content, lastTime: time || row.lastTime, timestamp } : row,
    )
    chatCache.saveChatListToCache(changed.sort((a, b) => (b.timestamp || 0) - (a.timestamp || 0)))
    return notifyChangeListeners('chatListUpdate', chatId, message)
  },

  // ---- Messages -----------------------------------------------------------------------------------------------------

  /** Stores a message. Returns false if it is invalid or already there. */
  addMessage(chatId: Id, message: ChatMessage): boolean {
    const invalidReason = getInvalidReason(message)
    if (invalidReason) {
      log('warn', LOG_SOURCE, invalidReason, message?.id)
      return false
    }
    const key = getMessagesKey(chatId)
    const isChunk = message.type === 'chat_delta'
    const knownMessages = isChunk ? (answerChunks.get(key) ?? []) : readStoredMessages(chatId)
    if (message.id !== undefined && knownMessages.some(({ id }) => id === message.id)) return false
    if (isChunk) answerChunks.set(key, [...knownMessages, message])
    else if (!writeMessages(chatId, mergeMessages(knownMessages, [message]))) return false
    else if (message.requestId) chatCache.removeAnswerChunks(chatId, message.requestId)
    return notifyChangeListeners('messageAdd', chatId, message)
  },

  addMessages: (chatId: Id, messages: ChatMessage[]): number =>
    messages.filter((message) => chatCache.addMessage(chatId, message)).length,

  /** Changes fields of a stored message, such as its status. */
  updateMessage(chatId: Id, id: string, fields: Partial<ChatMessage>): boolean {
    const messages = readStoredMessages(chatId)
    const storedMessage = messages.find((message) => message.id === id)
    if (!storedMessage) return false
    const isUnchanged = Object.entries(fields).every(
      ([name, value]) => storedMessage[name as keyof ChatMessage] === value,
    )
    return isUnchanged || writeMessages(chatId, mergeMessages(messages, [{ ...storedMessage, ...fields }]))
  },

  /** Replaces the stored messages of a chat, except for the unsent ones. */
  replaceMessages(chatId: Id, messages: ChatMessage[]): boolean {
    const stored = readStoredMessages(chatId)
    const completeAnswers = answerChunks.has(getMessagesKey(chatId)) ? messages : []
    for (const { requestId } of completeAnswers) if (requestId) chatCache.removeAnswerChunks(chatId, requestId)
    const newest = selectNewestMessages(mergeMessages(stored.filter(isUnsent), messages), MAX_MESSAGES)
    // Compare first, because on an old phone writing takes longer than comparing.
    const isUnchanged = newest.length === stored.length && mergeMessages(stored, newest) === stored
    return isUnchanged || writeMessages(chatId, newest)
  },

  /**
   * Removes the chunks of one answer. Without `requestId`, removes the chunks of the whole chat. Without `chatId`,
   * removes those of all chats.
   */
  removeAnswerChunks(chatId?: Id, requestId?: string): void {
    if (chatId === undefined) return answerChunks.clear()
    const rest = requestId
      ? (answerChunks.get(getMessagesKey(chatId)) ?? []).filter((chunk) => getAnswerIdOfChunk(chunk) !== requestId)
      : []
    if (rest.length) answerChunks.set(getMessagesKey(chatId), rest)
    else answerChunks.delete(getMessagesKey(chatId))
  },

  getMessages(chatId: Id): ChatMessage[] {
    const valid = readStoredMessages(chatId).filter((message) => !getInvalidReason(message))
    return mergeMessages([], [...valid, ...(answerChunks.get(getMessagesKey(chatId)) ?? [])])
  },

  /** Returns one page of messages, newest first. The chunks of an answer are joined into one message. */
  getMessagesPage(chatId: Id, page = 1, size = 20): ChatMessage[] {
    const all = mergeMessages([], joinAnswerChunks(chatCache.getMessages(chatId))).reverse()
    return all.slice((page - 1) * size, page * size)
  },

  mergeDeltaMessages: joinAnswerChunks,

  /** Returns the newest message with text. Fast enough to call for every chat after every typed letter of a search. */
  getLatestMessage: (chatId: Id): ChatMessage | null =>
    readStoredMessages(chatId).findLast((message) => typeof message?.content === 'string' && !isBlank(message)) ?? null,

  getMessageCount: (chatId: Id): number => chatCache.getMessages(chatId).length,

  removeMessage: (chatId: Id, messageId: string): boolean =>
    removeMessageFrom(chatId, messageId, 'messageRemove', readStoredMessages(chatId)),

  /** Like `removeMessage()`, but also removes all invalid messages of the chat. */
  deleteMessage: (chatId: Id, messageId: string): boolean =>
    removeMessageFrom(
      chatId,
      messageId,
      'messageDelete',
      readStoredMessages(chatId).filter((message) => !getInvalidReason(message)),
    ),

  /** Removes all messages of a chat from this phone. They can be loaded again. */
  clearMessages(chatId: Id): true {
    storage.remove(getMessagesKey(chatId))
    chatCache.removeAnswerChunks(chatId)
    chatCache.removeMessagesIndex(chatId)
    return notifyChangeListeners('messagesClear', chatId)
  },

  /**
   * Like `clearMessages()`, but stores the id of the last message, so that it and all older ones are never shown again.
   */
  clearMessagesPermanently(chatId: Id): true {
    const last = readStoredMessages(chatId).findLast(({ serverId }) => serverId)?.serverId
    const key = getUserScopedKey(LAST_CLEARED)
    if (last) storage.trySet(key, { ...storage.get<Record<string, string>>(key), [chatId]: last })
    return chatCache.clearMessages(chatId)
  },

  /**
   * Returns the `serverId` of the last message that `clearMessagesPermanently` has removed. This and all older ones
   * stay hidden.
   */
  getLastClearedMessageId: (chatId: Id): string | undefined =>
    storage.get<Record<string, string>>(getUserScopedKey(LAST_CLEARED))?.[chatId],

  updateMessagesIndex: markChatAsLastUsed,

  /** Removes a chat from the index, which lists all chats with stored messages. */
  removeMessagesIndex: (chatId: Id): void =>
    void storage.trySet(
      getUserScopedKey(INDEX),
      chatCache.getAllChatIds().filter((id) => !isSameId(id, chatId)),
    ),

  getAllChatIds(): string[] {
    const ids = storage.get<Id[]>(getUserScopedKey(INDEX))
    return Array.isArray(ids) ? ids.map(String) : []
  },

  // ---- Cleanup ------------------------------------------------------------------------------------------------------

  /** Removes blank messages from all chats of the user, and returns their number. */
  cleanInvalidMessages(): number {
    return chatCache.getAllChatIds().reduce((removed, chatId) => {
      const messages = readStoredMessages(chatId)
      const rest = messages.filter((message) => message && !isBlank(message))
      if (rest.length < messages.length) storage.trySet(getMessagesKey(chatId), rest)
      return removed + messages.length - rest.length
    }, 0)
  },

  clearAll: removeChatsOfAllUsers,

  /** Removes the chats of all users except the current one, and returns the number of deleted storage keys. */
  cleanOtherUsersCache(): number {
    const keys = storage.keys().filter((key) => isChatStorageKey(key) && !key.endsWith(`_user_${getChatUserId()}`))
    for (const key of keys) storage.remove(key)
    log('log', LOG_SOURCE, `已清理其他用户的${keys.length}项`)
    return keys.length
  },
}

function removeBlankMessages(): void {
  const removed = chatCache.cleanInvalidMessages()
  if (removed) log('log', LOG_SOURCE, `已清理${removed}条空白消息`)
}
setTimeout(removeBlankMessages, 1000)
