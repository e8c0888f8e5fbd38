import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import WebSocket from 'ws'
import type { ConversationRecord } from '../../app/data/chat/conversation'
import type { MessageRecord } from '../../app/data/chat/message'
import { startBackend } from '../testing'
import { trainTopicClassifiers } from './companions/help-topics'
import { connectPhone } from './testing'

const CONVERSATIONS = '/app-api/pet/chat/conversations'
const NIANGAO = 3

let backend: Awaited<ReturnType<typeof startBackend>>
let token: string
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  backend = await startBackend()
  await trainTopicClassifiers()
})
beforeEach(async () => {
  await backend.callTestRoute('reset', {})
  token = (await backend.signIn('13800000001')).accessToken
})
afterAll(() => backend.stop())

const connect = (toBackend = backend, accessToken = token) => connectPhone(toBackend, accessToken)

const post = (path: string, body: unknown, accessToken = token) => backend.call(path, { token: accessToken, body })
const startChatWith = async (petId: number) => (await post(CONVERSATIONS, { petId, conversationType: 'SINGLE' })).data
const startGroup = async (...petIds: number[]) =>
  (await post(CONVERSATIONS, { petIds, conversationType: 'GROUP' })).data
const getHistory = async (id: number, fromBackend = backend): Promise<MessageRecord[]> =>
  (await fromBackend.call(`${CONVERSATIONS}/${id}/messages?pageNo=1&pageSize=20`, { token })).data.list
const findChat = async (id: number) =>
  (await backend.call(CONVERSATIONS, { token })).data.find((conversation: ConversationRecord) => conversation.id === id)

test('echoes a text, answers it word by word and charges one point, even if it is sent twice', async () => {
  const id = await startChatWith(NIANGAO)
  const phone = await connect()
  phone.sendText(id, 'local_1', '你好')
  phone.sendText(id, 'local_1', '你好')
  await phone.waitForFrames('points_update', 2)
  const [before, echo, echoAgain, ...answer] = phone.frames
  const after = answer.pop()
  expect(echo!.data).toMatchObject({ clientMessageId: 'local_1', senderType: 'USER', status: 'SUCCESS' })
  expect(echoAgain).toEqual(echo)
  expect([before, after].map((frame) => (frame!.data as { points: number }).points)).toEqual([100, 99])

  const frameTypes = answer.map(({ type }) => type).filter((type) => type !== 'chat_delta')
  expect(frameTypes).toEqual(['chat_start', 'chat_message', 'chat_complete'])
  const textParts = answer.flatMap((frame) => (frame.type === 'chat_delta' ? [frame.data] : []))
  const completeMessage = answer.at(-2)!.data as MessageRecord
  expect(textParts.map(({ content }) => content).join('')).toBe(completeMessage.content)
  expect(new Set(textParts.map((part) => part.id)).size).toBe(textParts.length)
  expect(new Set(answer.map(({ data }) => (data as MessageRecord).requestId)).size).toBe(1)
  expect(completeMessage).not.toHaveProperty('clientMessageId')

  expect((await getHistory(id)).slice(0, 2)).toEqual([completeMessage, echo!.data])
  // A phone that has missed the answer sends its message again and gets the same answer.
  phone.sendText(id, 'local_1', '你好')
  await phone.waitForFrames('chat_message', 5)
  expect(phone.frames.at(-1)!.data).toEqual(completeMessage)
  phone.close()
})

test('answers a message after a restart if the backend stopped before the answer', async () => {
  const first = await startBackend()
  const { accessToken } = await first.signIn('13800000001')
  await first.callTestRoute('chat', { mobile: '13800000001', next: { never: true } })
  const phone = await connect(first, accessToken)
  phone.sendText(1, 'local_5', '你几岁了')
  await phone.waitForFrames('chat_message')
  await first.stop()

  const next = await startBackend(first.dataDir)
  token = accessToken
  await expect.poll(async () => (await getHistory(1, next))[0]).toMatchObject({ senderType: 'PET' })
  const [answer, question] = await getHistory(1, next)
  expect([question!.content, /岁/.test(answer!.content)]).toEqual(['你几岁了', true])
  await next.stop()
})

test('saves no message of a user without points and reports it as failed', async () => {
  await backend.callTestRoute('chat', { mobile: '13800000001', points: 0 })
  const id = await startChatWith(NIANGAO)
  const before = await getHistory(id)
  const phone = await connect()
  phone.sendText(id, 'local_1', '你好')
  await phone.waitForFrames('chat_message')
  expect(phone.frames[1]!.data).toMatchObject({ clientMessageId: 'local_1', status: 'FAILED' })
  expect(await getHistory(id)).toEqual(before)
  phone.close()
})

test('refuses objects in place of texts and ids', async () => {
  const invalidValue = { text: '喵' }
  const phone = await connect()
  phone.sendText(1, 'local_1', invalidValue as unknown as string)
  await phone.waitForFrames('chat_message')
  expect(phone.frames[1]!.data).toMatchObject({ clientMessageId: 'local_1', status: 'FAILED' })
  expect((await post(CONVERSATIONS, { petIds: [3, invalidValue], conversationType: 'GROUP' })).msg).toBe(
    '参数 petIds 不正确',
  )
  phone.close()
})

test('lists conversations with their unread messages, and only their owner can change them', async () => {
  const chatId = await startChatWith(NIANGAO)
  expect(await startChatWith(NIANGAO)).toBe(chatId)
  await backend.callTestRoute('chat', { mobile: '13800000001', say: { petId: NIANGAO, text: '饿了', times: 2 } })
  const { unreadCount } = await findChat(chatId)
  expect(await findChat(chatId)).toMatchObject({
    lastMessageContent: '饿了 2',
    name: '年糕',
    conversationType: 'SINGLE',
  })
  await post(`${CONVERSATIONS}/read`, { conversationId: chatId })
  await post(`${CONVERSATIONS}/mute`, { conversationId: String(chatId), value: true })
  await post(`${CONVERSATIONS}/pin`, { conversationId: chatId, value: false })
  expect([unreadCount, await findChat(chatId)]).toMatchObject([4, { unreadCount: 0, mute: true, pinned: false }])

  const names = [await startGroup(7, 3), await startGroup(7, 3, 5, 4)].map(async (id) => (await findChat(id)).name)
  expect(await Promise.all(names)).toEqual(['可乐、年糕', '可乐、年糕等4只宠物'])
  expect((await post(CONVERSATIONS, { petIds: [3], conversationType: 'GROUP' })).msg).toBe('至少选择2个宠物')

  const { accessToken: otherToken } = await backend.signIn('13800000002')
  for (const method of ['GET', 'DELETE'])
    expect((await backend.call(`${CONVERSATIONS}/${chatId}`, { method, token: otherToken })).code).toBe(404)
  expect((await post(CONVERSATIONS, { petId: NIANGAO, conversationType: 'SINGLE' }, otherToken)).code).toBe(404)
  await backend.call(`${CONVERSATIONS}/${chatId}`, { method: 'DELETE', token })
  expect(await findChat(chatId)).toBeUndefined()
})

test('disconnects the oldest of eleven phones, and later one that reads no messages', async () => {
  const phones: Awaited<ReturnType<typeof connect>>[] = []
  for (let count = 0; count < 11; count++) phones.push(await connect())
  const getOpenStates = () => phones.map(({ socket }) => socket.readyState === WebSocket.OPEN)
  await expect.poll(getOpenStates).toEqual([false, ...Array(10).fill(true)])

  const [, silentPhone] = phones
  silentPhone!.socket.pause()
  const hasClosed = new Promise((resolve) => silentPhone!.socket.on('close', resolve))
  const say = { petId: NIANGAO, text: '喵'.repeat(5000), times: 50 }
  for (let count = 1; count <= 20; count++) {
    await backend.callTestRoute('chat', { mobile: '13800000001', say })
    // The other phones read their messages.
    const haveOthersRead = () => phones.slice(2).every(({ frames }) => frames.length > 50 * count)
    await vi.waitFor(() => expect(haveOthersRead()).toBe(true), { timeout: 10_000, interval: 10 })
  }
  silentPhone!.socket.resume()
  await hasClosed
  for (const { close } of phones) close()
})

test('receives 700 messages at once over one connection, as from a phone that was offline', async () => {
  await backend.callTestRoute('chat', { mobile: '13800000001', points: 1000 })
  const phone = await connect()
  for (let count = 1; count <= 700; count++) phone.sendText(1, `local_${count}`, '喵')
  const getEchoes = () => phone.frames.filter(({ type, data }) => type === 'chat_message' && data.senderType === 'USER')
  await vi.waitFor(() => expect(getEchoes()).toHaveLength(700), { timeout: 10_000 })
  expect(phone.socket.readyState).toBe(WebSocket.OPEN)
  phone.close()
})

test('refuses recordings without speech recognition, and otherwise returns their text', async () => {
  async function sendRecording() {
    const form = new FormData()
    form.append('file', new Blob(['sound'], { type: 'audio/mp3' }), 'voice.mp3')
    const headers = { authorization: token, 'tenant-id': '1' }
    const path = `${backend.url}/api/app-api/chat/voice-to-text`
    return (await fetch(path, { method: 'POST', headers, body: form })).json()
  }
  expect(await sendRecording()).toMatchObject({ msg: '语音识别暂未开通', data: null })
  await backend.callTestRoute('chat', { mobile: '13800000001', speech: '今天吃什么' })
  expect(await sendRecording()).toMatchObject({ code: 0, data: { text: '今天吃什么' } })
})
