import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { storage } from '../shell/storage'
import { chatCache, type ChatListItem } from './chat-cache'
import type { ChatMessage } from './chat-message'

const createRow = (id: string, fields: Partial<ChatListItem> = {}) =>
  ({ id, name: id, timestamp: 1, ...fields }) as ChatListItem
const createMessage = (id: string, timestamp: number, fields: Partial<ChatMessage> = {}) =>
  ({
    id,
    chatId: '7',
    messageType: 'TEXT',
    content: `${id}的内容`,
    timestamp,
    status: 'sent',
    ...fields,
  }) as ChatMessage
const getIds = (messages: ChatMessage[]) => messages.map(({ id }) => id)

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  storage.set('user_id', 1)
})
afterEach(() => {
  chatCache.removeAnswerChunks('7')
  vi.restoreAllMocks()
})

test('stores the chats of each user separately', () => {
  storage.remove('user_id')
  chatCache.saveChatListToCache([createRow('a')])
  chatCache.addMessage('a', createMessage('m', 1))
  storage.set('user_id', 2)
  expect([chatCache.getCachedChatList(), chatCache.getMessages('a'), chatCache.getAllChatIds()]).toEqual([null, [], []])
  chatCache.saveChatListToCache([createRow('b')])
  chatCache.updateLastSyncTime()
  expect(chatCache.cleanOtherUsersCache()).toBe(3)
  expect(chatCache.getCachedChatList()).toHaveLength(1)
  storage.set('user_points', 5)
  chatCache.clearAll()
  expect(storage.keys().sort()).toEqual(['user_id', 'user_points'])
})

test('removes a chat list that was stored by another version of the app', () => {
  storage.set('chat_list_cache_user_1', { version: 2, list: [createRow('a')] })
  storage.set('chat_list_cache_version', 2)
  chatCache.updateLastSyncTime()
  expect([chatCache.getCachedChatList(), chatCache.getLastSyncTime()]).toEqual([null, null])
  expect(storage.keys()).toEqual(['user_id'])
})

test('merges chat lists: the last message comes from the backend, and whether a chat is pinned or muted from the phone', () => {
  const cached = [
    createRow('1', { pinned: false, isMuted: true, lastMessage: 'old' }),
    createRow('2', { pinned: true }),
    createRow('3', { pinned: false }),
  ]
  const server = [
    createRow('4'),
    { ...createRow('1', { pinned: true, isMuted: false, lastMessage: 'new' }), id: 1 as never },
  ]
  const merged = chatCache.mergeChatLists(cached, server)
  expect(merged.map(({ id }) => String(id))).toEqual(['4', '1', '2'])
  expect(merged[1]).toMatchObject({ pinned: false, isMuted: true, lastMessage: 'new' })
  expect(chatCache.mergeChatLists(cached, [])).toBe(cached)
})

test('finds a chat by its id as number or text, and moves it up after a new message', () => {
  vi.setSystemTime(5000)
  chatCache.saveChatListToCache([
    createRow('1', { timestamp: 9 }),
    { ...createRow('2', { lastTime: '昨天' }), id: 2 as never },
  ])
  const changes: unknown[] = []
  const stop = chatCache.onMessage(({ action, chatId }) => changes.push([action, chatId]))
  expect(chatCache.updateChatListLastMessage('2', { content: '喵' })).toBe(true)
  expect(chatCache.updateChatItem(2, { unreadCount: 3 })).toBe(true)
  expect(chatCache.getCachedChatList()).toMatchObject([
    { id: '2', lastMessage: '喵', lastTime: '昨天', timestamp: 5000, unreadCount: 3 },
    { id: '1' },
  ])
  expect([chatCache.deleteChatItem(1), chatCache.deleteChatItem(1), chatCache.updateChatItem('1', {})]).toEqual([
    true,
    false,
    false,
  ])
  stop()
  chatCache.deleteChatItem('2')
  expect(changes).toEqual([
    ['chatListUpdate', '2'],
    ['chatItemUpdate', '2'],
    ['chatItemDelete', '1'],
  ])
  vi.useRealTimers()
})

test('stores each message once, sorted by time, with unsent ones at the end', () => {
  expect(chatCache.addMessage(7, createMessage('b', 20))).toBe(true)
  expect(
    chatCache.addMessages('7', [
      createMessage('a', 10),
      createMessage('mine', 5, { status: 'sending' }),
      createMessage('b', 30),
    ]),
  ).toBe(2)
  expect(chatCache.addMessage('7', createMessage('blank', 40, { content: ' \n' }))).toBe(false)
  expect(chatCache.addMessage('7', createMessage('kind', 40, { messageType: undefined }))).toBe(false)
  expect(getIds(chatCache.getMessages('7'))).toEqual(['a', 'b', 'mine'])
  chatCache.updateMessage('7', 'mine', { status: 'sent', timestamp: 15 })
  expect(getIds(chatCache.getMessages('7'))).toEqual(['a', 'mine', 'b'])
  expect(getIds(chatCache.getMessagesPage('7', 2, 2))).toEqual(['a'])
  expect([chatCache.removeMessage('7', 'a'), chatCache.deleteMessage('7', 'a')]).toEqual([true, false])
  expect(chatCache.getLatestMessage('7')?.id).toBe('b')
})

test('joins the chunks of an answer into one message, and stores only the complete answer', () => {
  const createChunk = (id: string, content: string, requestId: string, timestamp: number) =>
    createMessage(id, timestamp, { type: 'chat_delta', content, requestId, clientMessageId: 'local_1' })
  const write = vi.spyOn(Storage.prototype, 'setItem')
  for (const [place, text] of ['吃', ' ', '\n', '鱼', ''].entries())
    chatCache.addMessage('7', createChunk(`r1-${place}`, text, 'r1', place))
  chatCache.addMessage('7', createChunk('r2-0', '我也要', 'r2', 9))
  expect(chatCache.getMessagesPage('7')).toMatchObject([
    { id: 'r2', type: 'chat_message', content: '我也要', timestamp: 9 },
    { id: 'r1', type: 'chat_message', content: '吃 \n鱼', timestamp: 3 },
  ])
  expect(write).not.toHaveBeenCalled()
  chatCache.addMessage('7', createMessage('msg_52', 12, { content: '吃 \n鱼！', requestId: 'r1' }))
  expect(getIds(chatCache.getMessagesPage('7'))).toEqual(['msg_52', 'r2'])
  expect(getIds(storage.get('chat_messages_7_user_1')!)).toEqual(['msg_52'])
})

test('keeps the newest 200 messages of a chat, and all unsent ones', () => {
  chatCache.addMessage('7', createMessage('unsent', 0, { status: 'failed' }))
  chatCache.replaceMessages(
    '7',
    Array.from({ length: 500 }, (_, time) => createMessage(`msg_${time}`, time)),
  )
  const kept = getIds(chatCache.getMessages('7'))
  expect([kept.length, kept[0], kept.at(-1)]).toEqual([201, 'msg_300', 'unsent'])
})

test('removes messages from the chats that were not used for the longest time when the storage is full', () => {
  const long = '鱼'.repeat(1000)
  const fill = (chatId: string) =>
    Array.from({ length: 100 }, (_, time) => createMessage(`${chatId}-${time}`, time, { content: long }))
  const { setItem } = Storage.prototype
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, value) {
    const others = Object.keys(this).reduce((sum, one) => sum + (one === key ? 0 : this.getItem(one)!.length), 0)
    if (others + value.length > 300_000) throw new DOMException('', 'QuotaExceededError')
    setItem.call(this, key, value)
  })
  chatCache.replaceMessages('old', [...fill('old'), createMessage('unsent', 0, { status: 'sending' })])
  chatCache.replaceMessages('recent', fill('recent'))
  chatCache.addMessage('old', createMessage('new', 200))
  expect(chatCache.replaceMessages('now', fill('now'))).toBe(true)
  expect([
    chatCache.getMessageCount('recent'),
    chatCache.getMessageCount('old'),
    chatCache.getMessageCount('now'),
  ]).toEqual([20, 102, 100])
  chatCache.replaceMessages('next', fill('next'))
  expect(getIds(chatCache.getMessages('old'))).toHaveLength(21)
  expect(chatCache.getMessages('old').at(-1)!.id).toBe('unsent')
})

test('remembers the last message that was cleared from a chat', () => {
  chatCache.addMessages('7', [
    createMessage('msg_1', 1, { serverId: '1' }),
    createMessage('local_2', 2, { serverId: '2', isMine: true }),
  ])
  chatCache.clearMessagesPermanently('7')
  expect([chatCache.getMessages('7'), chatCache.getAllChatIds(), chatCache.getLastClearedMessageId(7)]).toEqual([
    [],
    [],
    '2',
  ])
  expect(chatCache.getLastClearedMessageId('8')).toBeUndefined()
})
