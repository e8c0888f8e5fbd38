import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { storage } from '../shell/storage'
import { stubBackend } from '../testing/backend'
import { type FakeSocket, stubSockets } from '../testing/socket'
import { chatCache } from './chat-cache'
import { chatWebSocketManager } from './chat-connection'
import type { ChatMessage } from './chat-message'
import { AUTH } from './endpoints/users'
import { clearAuthStorage, getAccessToken, saveLoginData } from './session'

let sockets: FakeSocket[] = []

beforeEach(() => {
  vi.useFakeTimers()
  sockets = stubSockets()
  saveLoginData({ userId: 1, accessToken: 'secret' })
})
afterEach(() => {
  clearAuthStorage()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('opens the connection at sign-in and closes it at sign-out', () => {
  expect(sockets[0].url).toMatch(/\/api\/pet\/chat\/ws\/secret$/)
  clearAuthStorage()
  expect(sockets[0].readyState).toBe(3)
  vi.advanceTimersByTime(600_000)
  chatWebSocketManager.onAppShow()
  expect(sockets).toHaveLength(1)
})

test('reconnects ten times with increasing delays, and again when the app is shown', () => {
  const waits = [2, 4, 8, 16, 30, 30, 30, 30, 30, 30]
  for (const [index, seconds] of waits.entries()) {
    sockets.at(-1)!.close()
    vi.advanceTimersByTime(seconds * 1000 - 1)
    expect(sockets).toHaveLength(index + 1)
    vi.advanceTimersByTime(1)
    expect(sockets).toHaveLength(index + 2)
  }
  sockets.at(-1)!.close()
  vi.advanceTimersByTime(600_000)
  expect(sockets).toHaveLength(11)
  chatWebSocketManager.onAppShow()
  sockets.at(-1)!.open()
  sockets.at(-1)!.close()
  vi.advanceTimersByTime(2000)
  expect(sockets).toHaveLength(13)
})

test('renews a refused token, and reconnects with increasing delays if the new one is refused too', async () => {
  const calls = stubBackend({
    [`POST ${AUTH.REFRESH_TOKEN}`]: () => ({ code: 0, data: { accessToken: `new-${calls.length}` } }),
  })
  saveLoginData({ refreshToken: 'good' })
  for (const [index, seconds] of [2, 4, 8].entries()) {
    sockets.at(-1)!.open()
    sockets.at(-1)!.close(1008)
    await vi.waitFor(() => expect([getAccessToken(), vi.getTimerCount()]).toEqual([`new-${index + 1}`, 1]), {
      interval: 0,
    })
    vi.advanceTimersByTime(seconds * 1000 - 1)
    expect(sockets).toHaveLength(index + 1)
    vi.advanceTimersByTime(1)
    expect(sockets.at(-1)!.url).toMatch(`/new-${index + 1}`)
  }
})

test('sends a heartbeat when the app is shown, and does not reconnect in the background', () => {
  sockets[0].open()
  chatWebSocketManager.onAppHide()
  chatWebSocketManager.onAppShow()
  expect(sockets[0].getSentData('heartbeat')).toEqual([{ timestamp: Date.now() }])
  sockets[0].close()
  chatWebSocketManager.onAppHide()
  vi.advanceTimersByTime(600_000)
  expect(sockets).toHaveLength(1)
})

const createOwnMessage = (id: string, content: string) =>
  ({
    id,
    chatId: '7',
    messageType: 'TEXT',
    content,
    timestamp: Date.now(),
    isMine: true,
    status: 'sending',
  }) as ChatMessage
const collectEvents = () => {
  const events: unknown[] = []
  removeListeners.push(chatWebSocketManager.onMessage(({ type, ...event }) => events.push([type, event])))
  return events
}
const removeListeners: (() => void)[] = []
afterEach(() => removeListeners.splice(0).forEach((stop) => stop()))
const getSentIds = (socket: FakeSocket) => socket.getSentData('chat_message').map(({ id }) => id)
const getStoredStates = () => chatCache.getMessages('7').map(({ id, status }) => `${id} ${status}`)

test('sends unsent messages after the next connection, in the same order and with the same ids', () => {
  const events = collectEvents()
  for (const [id, content] of [
    ['local_1', '在吗'],
    ['local_2', '吃饭了'],
  ]) {
    chatWebSocketManager.cacheMessage('7', createOwnMessage(id, content))
    chatWebSocketManager.sendMessage('7', { clientMessageId: id, content })
  }
  expect(events).toMatchObject([
    [undefined, { id: 'local_1', chatId: '7' }],
    [undefined, { id: 'local_2' }],
  ])
  expect(chatWebSocketManager.sendMessage('7', { content: ' \n' })).toBeNull()
  sockets[0].open()
  expect(getSentIds(sockets[0])).toEqual(['local_1', 'local_2'])
  const echo = { conversationId: 7, senderType: 'USER', messageType: 'TEXT', content: '在吗' }
  sockets[0].sendToApp('chat_message', { ...echo, id: 51, clientMessageId: 'local_1', sendTime: 5, status: 'SUCCESS' })
  sockets[0].sendToApp('chat_message', { ...echo, id: 'x', clientMessageId: 'local_2', status: 'FAILED' })
  expect(getStoredStates()).toEqual(['local_1 apart', 'local_2 failed'])
  // A failed message is sent again only when the user asks for it.
  sockets[0].close()
  vi.advanceTimersByTime(2000)
  sockets[1].open()
  expect(getSentIds(sockets[1])).toEqual([])
})

test('replaces a connection on which nothing is received after a message was sent', () => {
  sockets[0].open()
  chatWebSocketManager.cacheMessage('7', createOwnMessage('local_1', '在吗'))
  chatWebSocketManager.sendMessage('7', { clientMessageId: 'local_1', content: '在吗' })
  vi.advanceTimersByTime(12_000)
  sockets[1].open()
  expect(getSentIds(sockets[1])).toEqual(['local_1'])
  sockets[1].sendToApp('points_update', { points: 3 })
  vi.advanceTimersByTime(60_000)
  expect([sockets.length, chatWebSocketManager.getCurrentPoints()]).toEqual([2, 3])
})

test('stores new messages only if no earlier message is missing', () => {
  const reply = (id: number) => ({ id, conversationId: 7, senderType: 'PET', senderId: 1, content: '喵', sendTime: id })
  const history = [{ ...createOwnMessage('msg_1', '喵'), timestamp: 1, isMine: false, status: 'sent' } as ChatMessage]
  const events = collectEvents()
  sockets[0].open()
  sockets[0].sendToApp('chat_message', reply(2))
  expect(getStoredStates()).toEqual([])
  chatWebSocketManager.saveHistory('7', history, chatWebSocketManager.getConnectionId())
  sockets[0].sendToApp('chat_message', reply(3))
  sockets[0].sendToApp('chat_message', reply(3))
  expect(getStoredStates()).toEqual(['msg_1 sent', 'msg_3 sent'])

  const before = chatWebSocketManager.getConnectionId()
  sockets[0].close()
  vi.advanceTimersByTime(2000)
  sockets[1].open()
  // This history was requested before the connection was lost, so later messages may be missing.
  chatWebSocketManager.saveHistory('7', history, before)
  sockets[1].sendToApp('chat_message', reply(5))
  expect(getStoredStates()).toEqual(['msg_1 sent'])
  expect(events).toHaveLength(4)
})

test('passes messages to the listeners with their chat id, and ignores invalid ones', () => {
  const events = collectEvents()
  const infos: unknown[] = []
  removeListeners.push(chatWebSocketManager.onChatInfoUpdate((info) => infos.push(info)))
  chatCache.saveChatListToCache([{ id: '7', name: '咪咪', pinned: true } as never])
  const [socket] = sockets
  socket.open()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  for (const data of ['{', '"text"', '{"type":"news"}', '{"type":"chat_start","data":{"requestId":"r1"}}'])
    socket.onmessage?.({ data })
  socket.sendToApp('chat_message', { conversationId: 7, content: ' ' })
  socket.sendToApp('chat_info_update', { conversationId: 7, name: '谁' })
  expect([events, infos]).toEqual([[], []])

  socket.sendToApp('chat_delta', { conversationId: 7, requestId: 'r1', id: 'a', content: '', senderId: 1 })
  socket.sendToApp('chat_delta', { conversationId: 7, requestId: 'r1', id: 'b', content: ' ', senderId: 1 })
  // The companion has the same id as the user.
  socket.sendToApp('chat_message', { conversationId: 7, id: 9, content: '喵', senderType: 'PET', senderId: 1 })
  expect(events).toMatchObject([
    ['chat_delta', { data: { chatId: '7', content: '' } }],
    ['chat_delta', { data: { chatId: '7', content: ' ' } }],
    ['chat_message', { data: { chatId: '7', isMine: false } }],
  ])
  expect(chatCache.getMessages('7')).toHaveLength(1)

  socket.sendToApp('chat_info_update', {
    chatId: 7,
    pinned: false,
    groupMembers: [{ id: 3, name: '团子', avatarUrl: 'a' }],
  })
  expect(chatCache.getCachedChatList()).toMatchObject([
    { name: '咪咪', pinned: false, groupMembers: [{ id: '3', username: '团子', avatar: 'a' }] },
  ])
  expect(infos).toHaveLength(1)
})

test('ignores messages for the previous user, even before this browser window knows that the user has changed', () => {
  sockets[0].open()
  chatWebSocketManager.saveHistory('7', [], chatWebSocketManager.getConnectionId())
  storage.set('user_id', 2)
  sockets[0].sendToApp('chat_message', { id: 9, conversationId: 7, senderType: 'PET', content: '喵' })
  chatWebSocketManager.saveHistory('7', [createOwnMessage('msg_1', '喵')], chatWebSocketManager.getConnectionId())
  expect(storage.keys().filter((key) => key.endsWith('_user_2'))).toEqual([])
})
