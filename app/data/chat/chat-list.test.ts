import { beforeEach, expect, test } from 'vitest'
import { chatCache, type ChatListItem } from '../../services/chat-cache'
import { chatWebSocketManager } from '../../services/chat-connection'
import { followChats, joinChats, putChatFirst, rowOf } from './chat-list'

const row = (id: number, more: Partial<ChatListItem> = {}): ChatListItem => ({
  ...rowOf({ id, name: `chat ${id}`, conversationType: 'SINGLE', mute: false, pinned: false, lastMessageTime: id }),
  ...more,
})
const saved = () => chatCache.getCachedChatList()!

beforeEach(() => {
  chatCache.saveChatListToCache([row(3, { unreadCount: 2 }), row(2, { unreadCount: 1, pinned: true }), row(1)])
})

test('an answer that was on its way does not undo what has happened meanwhile', () => {
  const before = saved()
  const told = [row(3, { unreadCount: 2 }), row(2, { unreadCount: 1 }), row(1, { name: 'renamed' })]
  chatCache.updateChatItem(3, { unreadCount: 0 })
  chatCache.deleteChatItem(2)
  chatCache.updateChatListLastMessage(1, { content: 'news', timestamp: 9 })
  putChatFirst(row(4, { timestamp: 10 }))
  expect(joinChats(told, before)).toMatchObject([
    { id: '4' },
    { id: '1', name: 'renamed', lastMessage: 'news' },
    { id: '3', unreadCount: 0 },
  ])
})

test('a chat that is begun again moves up and stays as it was set', () => {
  putChatFirst(row(2, { lastMessage: '', unreadCount: 0 }))
  expect(saved().map(({ id }) => id)).toEqual(['2', '3', '1'])
  expect(saved()[0]).toMatchObject({ pinned: true, unreadCount: 1 })
})

test('each message of a companion counts once, except in the chat that is in view', () => {
  followChats()
  const hear = (conversationId: number, sendTime: number, senderType = 'PET') =>
    chatWebSocketManager.handleMessage({
      type: 'chat_message',
      data: { id: sendTime, conversationId, content: `at ${sendTime}`, messageType: 'TEXT', senderType, sendTime },
    })
  hear(1, 100)
  hear(1, 100)
  hear(1, 101, 'USER')
  chatWebSocketManager.setCurrentChat(3)
  hear(3, 102)
  expect(saved()).toMatchObject([
    { id: '3', unreadCount: 2, lastMessage: 'at 102' },
    { id: '1', unreadCount: 1, lastMessage: 'at 101' },
    { id: '2' },
  ])
  // One that the list does not have yet makes it ask.
  chatCache.updateLastSyncTime()
  hear(7, 103)
  expect(chatCache.getLastSyncTime()).toBeNull()
})
