import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { chatCache } from '../../services/chat-cache'
import { toChatMessage } from '../../services/chat-message'
import { PET_CHAT } from '../../services/endpoints/chat'
import { clearAuthStorage, saveLoginData } from '../../services/session'
import { waitForNextFrame } from '../../shell/next-frame'
import { simulatedPhone } from '../../shell/simulated-phone'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton, unmountAll } from '../../testing/mount'
import { type FakeSocket, stubSockets } from '../../testing/socket'
import ChatPage from './ChatPage.vue'

const CHAT = `${PET_CHAT.CONVERSATIONS}/7`
const answerFields = { conversationId: 7, requestId: 'r1', clientMessageId: 'local_1', senderId: 3 }
const completeAnswer = {
  ...answerFields,
  clientMessageId: undefined,
  id: 52,
  senderType: 'PET',
  messageType: 'TEXT',
  content: '吃 鱼！',
  sendTime: 9,
}
const createDelta = (id: number, content: string) =>
  ['chat_delta', { ...answerFields, id: `r1-${id}`, content }] as const

let socket: FakeSocket
beforeEach(() => {
  const sockets = stubSockets()
  saveLoginData({ userId: 1, accessToken: 'secret' })
  socket = sockets[0]!
  socket.open()
  socket.sendToApp('points_update', { points: 5 })
})
afterEach(() => {
  clearAuthStorage()
  vi.unstubAllGlobals()
})

function openChat(replies: Record<string, unknown> = {}) {
  const requests = stubBackend({
    [`GET ${CHAT}`]: {
      code: 0,
      data: { name: '年糕', conversationType: 'SINGLE', participants: [{ id: 3, name: '年糕', catatoryId: 5 }] },
    },
    [`GET ${CHAT}/messages`]: { code: 0, data: { list: [], total: 0 } },
    [`POST ${PET_CHAT.MARK_READ}`]: { code: 0 },
    ...replies,
  })
  const { host, page } = mountPage(ChatPage, '/pages/test/test?chatId=7')
  const getField = () => host.querySelector('textarea')!
  return {
    requests,
    host,
    page,
    getField,
    getBubbleTexts: () => [...host.querySelectorAll('.row .bubble')].map((element) => element.textContent!.trim()),
    waitUntilReady: () => vi.waitFor(() => expect(host.textContent).toContain('说说话吧')),
    async enterText(text: string) {
      getField().value = text
      getField().dispatchEvent(new Event('input'))
      await nextTick()
    },
  }
}

test.each([
  [
    'in pieces',
    [
      ['chat_start', answerFields],
      createDelta(1, '吃'),
      createDelta(2, ' '),
      createDelta(3, '鱼！'),
      ['chat_message', completeAnswer],
      ['chat_complete', answerFields],
    ],
  ],
  [
    'in pieces, of which some are lost',
    [
      ['chat_start', answerFields],
      createDelta(1, '吃'),
      ['chat_message', completeAnswer],
      ['chat_complete', answerFields],
    ],
  ],
  [
    'in pieces without `chat_start`',
    [createDelta(1, '吃'), createDelta(2, ' 鱼！'), ['chat_message', completeAnswer], ['chat_complete', answerFields]],
  ],
  [
    'complete, but twice',
    [
      ['chat_message', completeAnswer],
      ['chat_message', completeAnswer],
      ['chat_complete', answerFields],
    ],
  ],
  [
    'completely only after `chat_complete`',
    [
      ['chat_start', answerFields],
      createDelta(1, '吃'),
      ['chat_complete', answerFields],
      ['chat_message', completeAnswer],
    ],
  ],
  [
    'in pieces, with a complete message without `requestId`',
    [['chat_start', answerFields], createDelta(1, '吃'), ['chat_message', { ...completeAnswer, requestId: undefined }]],
  ],
] as [string, [string, object][]][])('an answer that arrives %s is shown once and completely', async (_, frames) => {
  const { getBubbleTexts, waitUntilReady } = openChat()
  await waitUntilReady()
  for (const [type, data] of frames) socket.sendToApp(type, data)
  await vi.waitFor(() => expect(getBubbleTexts()).toEqual(['吃 鱼！']))
})

test('keeps the beginning of an answer visible that is longer than the screen', async () => {
  const { host, waitUntilReady } = openChat()
  await waitUntilReady()
  socket.sendToApp('chat_start', answerFields)
  const list = host.querySelector('.messages')!
  for (let chunk = 1; chunk <= 3; chunk++) {
    const height = list.scrollHeight
    socket.sendToApp(...createDelta(chunk, '现在就打120。'.repeat(200)))
    await vi.waitFor(() => expect(list.scrollHeight).toBeGreaterThan(height + 500))
  }
  const top = host.querySelector('.row .bubble')!.getBoundingClientRect().top - list.getBoundingClientRect().top
  expect(top).toBeGreaterThan(0)
  expect(top).toBeLessThan(100)
})

test('scrolls to the answer after a long text was sent', async () => {
  const { enterText, host, waitUntilReady } = openChat()
  await waitUntilReady()
  const list = host.querySelector('.messages')!
  const isAtEnd = () => expect(list.scrollHeight - list.clientHeight - list.scrollTop).toBeLessThan(2)
  // These messages fill the screen while a long text makes the input bar higher.
  for (let id = 60; id < 70; id++) socket.sendToApp('chat_message', { ...completeAnswer, id, content: '早' })
  await vi.waitFor(() => expect(host.querySelectorAll('.row')).toHaveLength(10))
  await enterText('它今天没怎么吃东西。'.repeat(40))
  await vi.waitFor(isAtEnd)
  // After two frames, the browser has sent the scroll event.
  const waitForTwoFrames = () => waitForNextFrame().then(waitForNextFrame)
  await waitForTwoFrames()
  await tapButton('发送')
  await waitForTwoFrames()
  socket.sendToApp('chat_message', {
    ...socket.getSentData('chat_message')[0],
    id: 90,
    sendTime: 10,
    status: 'SUCCESS',
  })
  socket.sendToApp('chat_message', { ...completeAnswer, id: 91, sendTime: 11 })
  await vi.waitFor(() => expect(host.textContent).toContain(completeAnswer.content))
  await vi.waitFor(isAtEnd)
})

test('shows a complete answer character by character, or at once if the app is in the background', async () => {
  const { getBubbleTexts, waitUntilReady } = openChat()
  await waitUntilReady()
  socket.sendToApp('chat_message', { ...completeAnswer, content: '👨‍👩‍👧'.repeat(100) })
  await vi.waitFor(() => expect(getBubbleTexts()[0]).toMatch(/^\p{Emoji}/u))
  expect(getBubbleTexts()[0]!.length).toBeLessThan(200)
  simulatedPhone.hideApp()
  await vi.waitFor(() => expect(getBubbleTexts()).toEqual(['👨‍👩‍👧'.repeat(100)]))
  simulatedPhone.showApp()
})

test('sends a text once, shows if the backend refuses it, and sends it again with the same id', async () => {
  const { enterText, getField, getBubbleTexts, host, waitUntilReady } = openChat()
  await waitUntilReady()
  await enterText('  吃饭了  ')
  await tapButton('发送')
  getField().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  const [sent, ...otherMessages] = socket.getSentData('chat_message')
  expect([sent.content, otherMessages, getField().value]).toEqual(['吃饭了', [], ''])
  const serverCopy = { ...sent, id: 'x', sendTime: 5 }
  socket.sendToApp('chat_message', { ...serverCopy, status: 'FAILED' })
  await vi.waitFor(() => expect(host.textContent).toContain('发送失败'))
  socket.sendToApp('points_update', { points: 0 })
  await tapButton('发送失败，点击重试')
  expect(document.body.textContent).toContain('积分不足')
  socket.sendToApp('points_update', { points: 5 })
  await tapButton('发送失败，点击重试')
  expect(socket.getSentData('chat_message').map(({ id }) => id)).toEqual([sent.id, sent.id])
  socket.sendToApp('chat_message', { ...serverCopy, id: 51, status: 'SUCCESS' })
  await vi.waitFor(() => expect(host.textContent).toContain('AI正在处理中'))
  expect([getBubbleTexts(), host.textContent!.includes('发送失败')]).toEqual([['吃饭了'], false])
})

test('reports a missing answer only after loading the history, and long after the question has arrived', async () => {
  const createQuestion = (minutesAgo: number, status: 'sent' | 'sending') => {
    const id = `local_${Date.now() - minutesAgo * 60_000}`
    const messageData = {
      id,
      clientMessageId: id,
      conversationId: 7,
      senderType: 'USER',
      messageType: 'TEXT',
      content: id,
    }
    return { ...toChatMessage({ ...messageData, sendTime: Date.now() - minutesAgo * 60_000 }, '7'), status }
  }
  const lateQuestion = createQuestion(5, 'sending')
  chatCache.replaceMessages('7', [createQuestion(10, 'sent'), lateQuestion])
  let sendReply = (_: object) => {}
  const { host } = openChat({ [`GET ${CHAT}/messages`]: () => new Promise((resolve) => (sendReply = resolve)) })
  await vi.waitFor(() => expect(host.textContent).toContain(lateQuestion.content))
  expect(host.textContent).not.toContain('回复失败')
  sendReply({ code: 0, data: { list: [], total: 0 } })
  await vi.waitFor(() => expect(host.textContent).toContain('回复失败'))
  socket.sendToApp('chat_message', {
    ...lateQuestion,
    conversationId: 7,
    senderType: 'USER',
    id: 60,
    status: 'SUCCESS',
  })
  await vi.waitFor(() => expect(host.textContent).toContain('AI正在处理中'))
})

test('closes the page with a toast if the chat was deleted on another phone', async () => {
  let reply: object = { code: 0, data: { name: '年糕' } }
  const { page, enterText, waitUntilReady } = openChat({ [`GET ${CHAT}`]: () => reply })
  await waitUntilReady()
  reply = { code: 404, msg: '会话不存在或已被删除' }
  await enterText('在吗')
  await tapButton('发送')
  const [sent] = socket.getSentData('chat_message')
  socket.sendToApp('chat_message', { ...sent, id: 'x', sendTime: 5, status: 'FAILED' })
  await vi.waitFor(() => expect(document.body.textContent).toContain('已删除'))
  await vi.waitFor(() => expect(page.isClosed).toBe(true))
})

test('sends nothing without points, and keeps the unsent text for the same user', async () => {
  const { enterText, getField, waitUntilReady } = openChat()
  await waitUntilReady()
  socket.sendToApp('points_update', { points: 0 })
  await enterText('还没写完')
  await tapButton('发送')
  expect([socket.getSentData('chat_message'), getField().value]).toEqual([[], '还没写完'])
  expect(document.body.textContent).toContain('积分不足')
  unmountAll()
  const reopenedChat = openChat()
  await reopenedChat.waitUntilReady()
  expect(reopenedChat.getField().value).toBe('还没写完')
  unmountAll()
  saveLoginData({ userId: 2, accessToken: 'other' })
  const otherUsersChat = openChat()
  await otherUsersChat.waitUntilReady()
  expect(otherUsersChat.getField().value).toBe('')
})
