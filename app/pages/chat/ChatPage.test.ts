import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { chatCache } from '../../services/chat-cache'
import { toChatMessage } from '../../services/chat-message'
import { PET_CHAT } from '../../services/endpoints/chat'
import { clearAuthStorage, saveLoginData } from '../../services/session'
import { nextFrame } from '../../shell/next-frame'
import { simulatedPhone } from '../../shell/simulated-phone'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton, unmountAll } from '../../testing/mount'
import { type FakeSocket, stubSockets } from '../../testing/socket'
import ChatPage from './ChatPage.vue'

const CHAT = `${PET_CHAT.CONVERSATIONS}/7`
const part = { conversationId: 7, requestId: 'r1', clientMessageId: 'local_1', senderId: 3 }
const whole = {
  ...part,
  clientMessageId: undefined,
  id: 52,
  senderType: 'PET',
  messageType: 'TEXT',
  content: '吃 鱼！',
  sendTime: 9,
}
const delta = (id: number, content: string) => ['chat_delta', { ...part, id: `r1-${id}`, content }] as const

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

function open(answers: Record<string, unknown> = {}) {
  const calls = stubBackend({
    [`GET ${CHAT}`]: {
      code: 0,
      data: { name: '年糕', conversationType: 'SINGLE', participants: [{ id: 3, name: '年糕', catatoryId: 5 }] },
    },
    [`GET ${CHAT}/messages`]: { code: 0, data: { list: [], total: 0 } },
    [`POST ${PET_CHAT.MARK_READ}`]: { code: 0 },
    ...answers,
  })
  const { host, page } = mountPage(ChatPage, '/pages/test/test?chatId=7')
  const field = () => host.querySelector('textarea')!
  return {
    calls,
    host,
    page,
    field,
    bubbles: () => [...host.querySelectorAll('.row .bubble')].map((one) => one.textContent!.trim()),
    isReady: () => vi.waitFor(() => expect(host.textContent).toContain('说说话吧')),
    async write(text: string) {
      field().value = text
      field().dispatchEvent(new Event('input'))
      await nextTick()
    },
  }
}

test.each([
  [
    'word by word',
    [
      ['chat_start', part],
      delta(1, '吃'),
      delta(2, ' '),
      delta(3, '鱼！'),
      ['chat_message', whole],
      ['chat_complete', part],
    ],
  ],
  ['with lost pieces', [['chat_start', part], delta(1, '吃'), ['chat_message', whole], ['chat_complete', part]]],
  ['without a beginning', [delta(1, '吃'), delta(2, ' 鱼！'), ['chat_message', whole], ['chat_complete', part]]],
  [
    'in one piece, twice',
    [
      ['chat_message', whole],
      ['chat_message', whole],
      ['chat_complete', part],
    ],
  ],
  ['complete too late', [['chat_start', part], delta(1, '吃'), ['chat_complete', part], ['chat_message', whole]]],
  [
    'without the name of the stream',
    [['chat_start', part], delta(1, '吃'), ['chat_message', { ...whole, requestId: undefined }]],
  ],
] as [string, [string, object][]][])('an answer that comes %s stands there once and whole', async (_, frames) => {
  const { bubbles, isReady } = open()
  await isReady()
  for (const [type, data] of frames) socket.sendToApp(type, data)
  await vi.waitFor(() => expect(bubbles()).toEqual(['吃 鱼！']))
})

test('an answer that is longer than the screen stays where it begins', async () => {
  const { host, isReady } = open()
  await isReady()
  socket.sendToApp('chat_start', part)
  const list = host.querySelector('.messages')!
  for (let piece = 1; piece <= 3; piece++) {
    const height = list.scrollHeight
    socket.sendToApp(...delta(piece, '现在就打120。'.repeat(200)))
    await vi.waitFor(() => expect(list.scrollHeight).toBeGreaterThan(height + 500))
  }
  const top = host.querySelector('.row .bubble')!.getBoundingClientRect().top - list.getBoundingClientRect().top
  expect(top).toBeGreaterThan(0)
  expect(top).toBeLessThan(100)
})

test('the answer to a long text is in sight', async () => {
  const { write, host, isReady } = open()
  await isReady()
  const list = host.querySelector('.messages')!
  const isAtEnd = () => expect(list.scrollHeight - list.clientHeight - list.scrollTop).toBeLessThan(2)
  // They fill the screen as long as a long text takes room below them.
  for (let id = 60; id < 70; id++) socket.sendToApp('chat_message', { ...whole, id, content: '早' })
  await vi.waitFor(() => expect(host.querySelectorAll('.row')).toHaveLength(10))
  await write('它今天没怎么吃东西。'.repeat(40))
  await vi.waitFor(isAtEnd)
  // By then the browser has told that the list has scrolled.
  const settled = () => nextFrame().then(nextFrame)
  await settled()
  await tapButton('发送')
  await settled()
  socket.sendToApp('chat_message', {
    ...socket.getSentData('chat_message')[0],
    id: 90,
    sendTime: 10,
    status: 'SUCCESS',
  })
  socket.sendToApp('chat_message', { ...whole, id: 91, sendTime: 11 })
  await vi.waitFor(() => expect(host.textContent).toContain(whole.content))
  await vi.waitFor(isAtEnd)
})

test('an answer in one piece is revealed character by character, and at once when nobody watches', async () => {
  const { bubbles, isReady } = open()
  await isReady()
  socket.sendToApp('chat_message', { ...whole, content: '👨‍👩‍👧'.repeat(100) })
  await vi.waitFor(() => expect(bubbles()[0]).toMatch(/^\p{Emoji}/u))
  expect(bubbles()[0]!.length).toBeLessThan(200)
  simulatedPhone.hide()
  await vi.waitFor(() => expect(bubbles()).toEqual(['👨‍👩‍👧'.repeat(100)]))
  simulatedPhone.show()
})

test('a text is sent once, fails visibly when refused, and is sent again under its name', async () => {
  const { write, field, bubbles, host, isReady } = open()
  await isReady()
  await write('  吃饭了  ')
  await tapButton('发送')
  field().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  const [sent, ...more] = socket.getSentData('chat_message')
  expect([sent.content, more, field().value]).toEqual(['吃饭了', [], ''])
  const echo = { ...sent, id: 'x', sendTime: 5 }
  socket.sendToApp('chat_message', { ...echo, status: 'FAILED' })
  await vi.waitFor(() => expect(host.textContent).toContain('发送失败'))
  socket.sendToApp('points_update', { points: 0 })
  await tapButton('发送失败，点击重试')
  expect(document.body.textContent).toContain('积分不足')
  socket.sendToApp('points_update', { points: 5 })
  await tapButton('发送失败，点击重试')
  expect(socket.getSentData('chat_message').map(({ id }) => id)).toEqual([sent.id, sent.id])
  socket.sendToApp('chat_message', { ...echo, id: 51, status: 'SUCCESS' })
  await vi.waitFor(() => expect(host.textContent).toContain('AI正在处理中'))
  expect([bubbles(), host.textContent!.includes('发送失败')]).toEqual([['吃饭了'], false])
})

test('an answer is missed only once the backend has none, and long after the question has arrived', async () => {
  const asked = (minutesAgo: number, status: 'sent' | 'sending') => {
    const id = `local_${Date.now() - minutesAgo * 60_000}`
    const told = { id, clientMessageId: id, conversationId: 7, senderType: 'USER', messageType: 'TEXT', content: id }
    return { ...toChatMessage({ ...told, sendTime: Date.now() - minutesAgo * 60_000 }, '7'), status }
  }
  const late = asked(5, 'sending')
  chatCache.replaceMessages('7', [asked(10, 'sent'), late])
  let answer = (_: object) => {}
  const { host } = open({ [`GET ${CHAT}/messages`]: () => new Promise((resolve) => (answer = resolve)) })
  await vi.waitFor(() => expect(host.textContent).toContain(late.content))
  expect(host.textContent).not.toContain('回复失败')
  answer({ code: 0, data: { list: [], total: 0 } })
  await vi.waitFor(() => expect(host.textContent).toContain('回复失败'))
  socket.sendToApp('chat_message', { ...late, conversationId: 7, senderType: 'USER', id: 60, status: 'SUCCESS' })
  await vi.waitFor(() => expect(host.textContent).toContain('AI正在处理中'))
})

test('whoever writes into a chat that was deleted meanwhile reads so, and does not stay there', async () => {
  let answer: object = { code: 0, data: { name: '年糕' } }
  const { page, write, isReady } = open({ [`GET ${CHAT}`]: () => answer })
  await isReady()
  answer = { code: 404, msg: '会话不存在或已被删除' }
  await write('在吗')
  await tapButton('发送')
  const [sent] = socket.getSentData('chat_message')
  socket.sendToApp('chat_message', { ...sent, id: 'x', sendTime: 5, status: 'FAILED' })
  await vi.waitFor(() => expect(document.body.textContent).toContain('已删除'))
  await vi.waitFor(() => expect(page.isClosed).toBe(true))
})

test('without points nothing is sent; what was begun is there again at the next opening, and only for its user', async () => {
  const { write, field, isReady } = open()
  await isReady()
  socket.sendToApp('points_update', { points: 0 })
  await write('还没写完')
  await tapButton('发送')
  expect([socket.getSentData('chat_message'), field().value]).toEqual([[], '还没写完'])
  expect(document.body.textContent).toContain('积分不足')
  unmountAll()
  const again = open()
  await again.isReady()
  expect(again.field().value).toBe('还没写完')
  unmountAll()
  saveLoginData({ userId: 2, accessToken: 'other' })
  const others = open()
  await others.isReady()
  expect(others.field().value).toBe('')
})
