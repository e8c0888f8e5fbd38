import { beforeEach, expect, test } from 'vitest'
import { chatCache, type ChatListItem } from '../../services/chat-cache'
import { chatWebSocketManager } from '../../services/chat-connection'
import { startChatListUpdates, mergeServerChats, putChatFirst, toChatListItem } from './chat-list'

const row = (id: number, fields: Partial<ChatListItem> = {}): ChatListItem => ({
  ...toChatListItem({
    id,
    name: `chat ${id}`,
    conversationType: 'SINGLE',
    mute: false,
    pinned: false,
    lastMessageTime: id,
  }),
  ...fields,
})
const saved = () => chatCache.getCachedChatList()!

beforeEach(() => {
  chatCache.saveChatListToCache([row(3, { unreadCount: 2 }), row(2, { unreadCount: 1, pinned: true }), row(1)])
})

test('a late reply of the backend does not undo newer changes on the phone', () => {
  const rowsBeforeRequest = saved()
  const serverRows = [row(3, { unreadCount: 2 }), row(2, { unreadCount: 1 }), row(1, { name: 'renamed' })]
  chatCache.updateChatItem(3, { unreadCount: 0 })
  chatCache.deleteChatItem(2)
  chatCache.updateChatListLastMessage(1, { content: 'news', timestamp: 9 })
  putChatFirst(row(4, { timestamp: 10 }))
  expect(mergeServerChats(serverRows, rowsBeforeRequest)).toMatchObject([
    { id: '4' },
    { id: '1', name: 'renamed', lastMessage: 'news' },
    { id: '3', unreadCount: 0 },
  ])
})

test('a chat that is started again moves to the top and keeps its settings', () => {
  putChatFirst(row(2, { lastMessage: '', unreadCount: 0 }))
  expect(saved().map(({ id }) => id)).toEqual(['2', '3', '1'])
  expect(saved()[0]).toMatchObject({ pinned: true, unreadCount: 1 })
})

test('each message of a companion counts as unread once, except in the open chat', () => {
  startChatListUpdates()
  const receiveMessage = (conversationId: number, sendTime: number, senderType = 'PET') =>
    chatWebSocketManager.handleMessage({
      type: 'chat_message',
      data: { id: sendTime, conversationId, content: `at ${sendTime}`, messageType: 'TEXT', senderType, sendTime },
    })
  receiveMessage(1, 100)
  receiveMessage(1, 100)
  receiveMessage(1, 101, 'USER')
  chatWebSocketManager.setCurrentChat(3)
  receiveMessage(3, 102)
  expect(saved()).toMatchObject([
    { id: '3', unreadCount: 2, lastMessage: 'at 102' },
    { id: '1', unreadCount: 1, lastMessage: 'at 101' },
    { id: '2' },
  ])
  // The list does not contain chat 7, so it is marked for a new request.
  chatCache.updateLastSyncTime()
  receiveMessage(7, 103)
  expect(chatCache.getLastSyncTime()).toBeNull()
})
