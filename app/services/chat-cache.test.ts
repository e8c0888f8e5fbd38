import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { storage } from '../shell/storage'
import { chatCache, type ChatListItem } from './chat-cache'
import type { ChatMessage } from './chat-message'

const row = (id: string, fields: Partial<ChatListItem> = {}) =>
  ({ id, name: id, timestamp: 1, ...fields }) as ChatListItem
const said = (id: string, timestamp: number, fields: Partial<ChatMessage> = {}) =>
  ({
    id,
    chatId: '7',
    messageType: 'TEXT',
    content: `${id}的内容`,
    timestamp,
    status: 'sent',
    ...fields,
  }) as ChatMessage
const ids = (messages: ChatMessage[]) => messages.map(({ id }) => id)

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  storage.set('user_id', 1)
})
afterEach(() => {
  chatCache.dropChunks('7')
  vi.restoreAllMocks()
})

test('each user has chats of their own, and nobody sees those of whoever used the phone before', () => {
  storage.remove('user_id')
  chatCache.saveChatListToCache([row('a')])
  chatCache.addMessage('a', said('m', 1))
  storage.set('user_id', 2)
  expect([chatCache.getCachedChatList(), chatCache.getMessages('a'), chatCache.getAllChatIds()]).toEqual([null, [], []])
  chatCache.saveChatListToCache([row('b')])
  chatCache.updateLastSyncTime()
  expect(chatCache.cleanOtherUsersCache()).toBe(3)
  expect(chatCache.getCachedChatList()).toHaveLength(1)
  storage.set('user_points', 5)
  chatCache.clearAll()
  expect(storage.keys().sort()).toEqual(['user_id', 'user_points'])
})

test('a list of another version is forgotten with all that belongs to it', () => {
  storage.set('chat_list_cache_user_1', { version: 2, list: [row('a')] })
  storage.set('chat_list_cache_version', 2)
  chatCache.updateLastSyncTime()
  expect([chatCache.getCachedChatList(), chatCache.getLastSyncTime()]).toEqual([null, null])
  expect(storage.keys()).toEqual(['user_id'])
})

test('the backend knows what was said last, the phone what was pinned and muted on it', () => {
  const cached = [
    row('1', { pinned: false, isMuted: true, lastMessage: 'old' }),
    row('2', { pinned: true }),
    row('3', { pinned: false }),
  ]
  const server = [row('4'), { ...row('1', { pinned: true, isMuted: false, lastMessage: 'new' }), id: 1 as never }]
  const joined = chatCache.mergeChatLists(cached, server)
  expect(joined.map(({ id }) => String(id))).toEqual(['4', '1', '2'])
  expect(joined[1]).toMatchObject({ pinned: false, isMuted: true, lastMessage: 'new' })
  expect(chatCache.mergeChatLists(cached, [])).toBe(cached)
})

test('a row is found by the text of its id, and the chat that was written to last moves up', () => {
  vi.setSystemTime(5000)
  chatCache.saveChatListToCache([row('1', { timestamp: 9 }), { ...row('2', { lastTime: '昨天' }), id: 2 as never }])
  const heard: unknown[] = []
  const stop = chatCache.onMessage(({ action, chatId }) => heard.push([action, chatId]))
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
  expect(heard).toEqual([
    ['chatListUpdate', '2'],
    ['chatItemUpdate', '2'],
    ['chatItemDelete', '1'],
  ])
  vi.useRealTimers()
})

test('messages stand once, by the time of the backend; what it does not have yet stands last', () => {
  expect(chatCache.addMessage(7, said('b', 20))).toBe(true)
  expect(chatCache.addMessages('7', [said('a', 10), said('mine', 5, { status: 'sending' }), said('b', 30)])).toBe(2)
  expect(chatCache.addMessage('7', said('blank', 40, { content: ' \n' }))).toBe(false)
  expect(chatCache.addMessage('7', said('kind', 40, { messageType: undefined }))).toBe(false)
  expect(ids(chatCache.getMessages('7'))).toEqual(['a', 'b', 'mine'])
  chatCache.updateMessage('7', 'mine', { status: 'sent', timestamp: 15 })
  expect(ids(chatCache.getMessages('7'))).toEqual(['a', 'mine', 'b'])
  expect(ids(chatCache.getMessagesPage('7', 2, 2))).toEqual(['a'])
  expect([chatCache.removeMessage('7', 'a'), chatCache.deleteMessage('7', 'a')]).toEqual([true, false])
  expect(chatCache.getLatestMessage('7')?.id).toBe('b')
})

test('an answer is one message while it is being written, and touches the storage only once it is complete', () => {
  const piece = (id: string, content: string, requestId: string, timestamp: number) =>
    said(id, timestamp, { type: 'chat_delta', content, requestId, clientMessageId: 'local_1' })
  const write = vi.spyOn(Storage.prototype, 'setItem')
  for (const [place, text] of ['吃', ' ', '\n', '鱼', ''].entries())
    chatCache.addMessage('7', piece(`r1-${place}`, text, 'r1', place))
  chatCache.addMessage('7', piece('r2-0', '我也要', 'r2', 9))
  expect(chatCache.getMessagesPage('7')).toMatchObject([
    { id: 'r2', type: 'chat_message', content: '我也要', timestamp: 9 },
    { id: 'r1', type: 'chat_message', content: '吃 \n鱼', timestamp: 3 },
  ])
  expect(write).not.toHaveBeenCalled()
  chatCache.addMessage('7', said('msg_52', 12, { content: '吃 \n鱼！', requestId: 'r1' }))
  expect(ids(chatCache.getMessagesPage('7'))).toEqual(['msg_52', 'r2'])
  expect(ids(storage.get('chat_messages_7_user_1')!)).toEqual(['msg_52'])
})

test('the newest 200 of a chat are kept, and what is unsent however old it is', () => {
  chatCache.addMessage('7', said('unsent', 0, { status: 'failed' }))
  chatCache.replaceMessages(
    '7',
    Array.from({ length: 500 }, (_, time) => said(`msg_${time}`, time)),
  )
  const kept = ids(chatCache.getMessages('7'))
  expect([kept.length, kept[0], kept.at(-1)]).toEqual([201, 'msg_300', 'unsent'])
})

test('on a full phone the chats that were used longest ago make room', () => {
  const long = '鱼'.repeat(1000)
  const fill = (chatId: string) =>
    Array.from({ length: 100 }, (_, time) => said(`${chatId}-${time}`, time, { content: long }))
  const { setItem } = Storage.prototype
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, value) {
    const others = Object.keys(this).reduce((sum, one) => sum + (one === key ? 0 : this.getItem(one)!.length), 0)
    if (others + value.length > 300_000) throw new DOMException('', 'QuotaExceededError')
    setItem.call(this, key, value)
  })
  chatCache.replaceMessages('old', [...fill('old'), said('unsent', 0, { status: 'sending' })])
  chatCache.replaceMessages('recent', fill('recent'))
  chatCache.addMessage('old', said('new', 200))
  expect(chatCache.replaceMessages('now', fill('now'))).toBe(true)
  expect([
    chatCache.getMessageCount('recent'),
    chatCache.getMessageCount('old'),
    chatCache.getMessageCount('now'),
  ]).toEqual([20, 102, 100])
  chatCache.replaceMessages('next', fill('next'))
  expect(ids(chatCache.getMessages('old'))).toHaveLength(21)
  expect(chatCache.getMessages('old').at(-1)!.id).toBe('unsent')
})

test('a chat that was emptied remembers up to where', () => {
  chatCache.addMessages('7', [said('msg_1', 1, { serverId: '1' }), said('local_2', 2, { serverId: '2', isMine: true })])
  chatCache.clearHistory('7')
  expect([chatCache.getMessages('7'), chatCache.getAllChatIds(), chatCache.getLastClearedId(7)]).toEqual([[], [], '2'])
  expect(chatCache.getLastClearedId('8')).toBeUndefined()
})
