import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import WebSocket from 'ws'
import type { ConversationRecord } from '../../app/data/chat/conversation'
import type { MessageRecord } from '../../app/data/chat/message'
import { startBackend } from '../testing'
import { learnConcerns } from './companions/concerns'
import { connectPhone } from './testing'

const CONVERSATIONS = '/app-api/pet/chat/conversations'
const NIANGAO = 3

let backend: Awaited<ReturnType<typeof startBackend>>
let token: string
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  backend = await startBackend()
  await learnConcerns()
})
beforeEach(async () => {
  await backend.control('reset', {})
  token = (await backend.signIn('13800000001')).accessToken
})
afterAll(() => backend.stop())

const connect = (from = backend, as = token) => connectPhone(from, as)

const post = (path: string, body: unknown, as = token) => backend.call(path, { token: as, body })
const startWith = async (petId: number) => (await post(CONVERSATIONS, { petId, conversationType: 'SINGLE' })).data
const startGroup = async (...petIds: number[]) =>
  (await post(CONVERSATIONS, { petIds, conversationType: 'GROUP' })).data
const historyOf = async (id: number, from = backend): Promise<MessageRecord[]> =>
  (await from.call(`${CONVERSATIONS}/${id}/messages?pageNo=1&pageSize=20`, { token })).data.list
const rowOf = async (id: number) =>
  (await backend.call(CONVERSATIONS, { token })).data.find((one: ConversationRecord) => one.id === id)

test('a text is echoed, answered word by word and charged once, however often it comes', async () => {
  const id = await startWith(NIANGAO)
  const phone = await connect()
  phone.write(id, 'local_1', '你好')
  phone.write(id, 'local_1', '你好')
  await phone.until('points_update', 2)
  const [before, echo, echoAgain, ...answer] = phone.frames
  const after = answer.pop()
  expect(echo!.data).toMatchObject({ clientMessageId: 'local_1', senderType: 'USER', status: 'SUCCESS' })
  expect(echoAgain).toEqual(echo)
  expect([before, after].map((frame) => (frame!.data as { points: number }).points)).toEqual([100, 99])

  const kinds = answer.map(({ type }) => type).filter((type) => type !== 'chat_delta')
  expect(kinds).toEqual(['chat_start', 'chat_message', 'chat_complete'])
  const fragments = answer.flatMap((frame) => (frame.type === 'chat_delta' ? [frame.data] : []))
  const whole = answer.at(-2)!.data as MessageRecord
  expect(fragments.map(({ content }) => content).join('')).toBe(whole.content)
  expect(new Set(fragments.map((one) => one.id)).size).toBe(fragments.length)
  expect(new Set(answer.map(({ data }) => (data as MessageRecord).requestId)).size).toBe(1)
  expect(whole).not.toHaveProperty('clientMessageId')

  expect((await historyOf(id)).slice(0, 2)).toEqual([whole, echo!.data])
  // Somebody who missed the answer asks once more and gets the same.
  phone.write(id, 'local_1', '你好')
  await phone.until('chat_message', 5)
  expect(phone.frames.at(-1)!.data).toEqual(whole)
  phone.close()
})

test('what was not answered before the backend stopped is answered after its next start', async () => {
  const first = await startBackend()
  const { accessToken } = await first.signIn('13800000001')
  await first.control('chat', { mobile: '13800000001', next: { never: true } })
  const phone = await connect(first, accessToken)
  phone.write(1, 'local_5', '你几岁了')
  await phone.until('chat_message')
  await first.stop()

  const next = await startBackend(first.dataDir)
  token = accessToken
  await expect.poll(async () => (await historyOf(1, next))[0]).toMatchObject({ senderType: 'PET' })
  const [answer, question] = await historyOf(1, next)
  expect([question!.content, /岁/.test(answer!.content)]).toEqual(['你几岁了', true])
  await next.stop()
})

test('without points nothing is stored, and the phone is told so', async () => {
  await backend.control('chat', { mobile: '13800000001', points: 0 })
  const id = await startWith(NIANGAO)
  const before = await historyOf(id)
  const phone = await connect()
  phone.write(id, 'local_1', '你好')
  await phone.until('chat_message')
  expect(phone.frames[1]!.data).toMatchObject({ clientMessageId: 'local_1', status: 'FAILED' })
  expect(await historyOf(id)).toEqual(before)
  phone.close()
})

test('what has no readable form is refused, and the phone is told so', async () => {
  const odd = { text: '喵' }
  const phone = await connect()
  phone.write(1, 'local_1', odd as unknown as string)
  await phone.until('chat_message')
  expect(phone.frames[1]!.data).toMatchObject({ clientMessageId: 'local_1', status: 'FAILED' })
  expect((await post(CONVERSATIONS, { petIds: [3, odd], conversationType: 'GROUP' })).msg).toBe('参数 petIds 不正确')
  phone.close()
})

test('the list tells what is new, and obeys its user alone', async () => {
  const single = await startWith(NIANGAO)
  expect(await startWith(NIANGAO)).toBe(single)
  await backend.control('chat', { mobile: '13800000001', say: { petId: NIANGAO, text: '饿了', times: 2 } })
  const { unreadCount } = await rowOf(single)
  expect(await rowOf(single)).toMatchObject({ lastMessageContent: '饿了 2', name: '年糕', conversationType: 'SINGLE' })
  await post(`${CONVERSATIONS}/read`, { conversationId: single })
  await post(`${CONVERSATIONS}/mute`, { conversationId: String(single), value: true })
  await post(`${CONVERSATIONS}/pin`, { conversationId: single, value: false })
  expect([unreadCount, await rowOf(single)]).toMatchObject([4, { unreadCount: 0, mute: true, pinned: false }])

  const names = [await startGroup(7, 3), await startGroup(7, 3, 5, 4)].map(async (id) => (await rowOf(id)).name)
  expect(await Promise.all(names)).toEqual(['可乐、年糕', '可乐、年糕等4只宠物'])
  expect((await post(CONVERSATIONS, { petIds: [3], conversationType: 'GROUP' })).msg).toBe('至少选择2个宠物')

  const { accessToken: other } = await backend.signIn('13800000002')
  for (const method of ['GET', 'DELETE'])
    expect((await backend.call(`${CONVERSATIONS}/${single}`, { method, token: other })).code).toBe(404)
  expect((await post(CONVERSATIONS, { petId: NIANGAO, conversationType: 'SINGLE' }, other)).code).toBe(404)
  await backend.call(`${CONVERSATIONS}/${single}`, { method: 'DELETE', token })
  expect(await rowOf(single)).toBeUndefined()
})

test('of eleven phones the first is let go, and later whichever reads nothing', async () => {
  const phones: Awaited<ReturnType<typeof connect>>[] = []
  for (let count = 0; count < 11; count++) phones.push(await connect())
  const openOnes = () => phones.map(({ socket }) => socket.readyState === WebSocket.OPEN)
  await expect.poll(openOnes).toEqual([false, ...Array(10).fill(true)])

  const [, deaf] = phones
  deaf!.socket.pause()
  const isGone = new Promise((resolve) => deaf!.socket.on('close', resolve))
  const say = { petId: NIANGAO, text: '喵'.repeat(5000), times: 50 }
  for (let count = 1; count <= 20; count++) {
    await backend.control('chat', { mobile: '13800000001', say })
    // The others do read.
    const haveRead = () => phones.slice(2).every(({ frames }) => frames.length > 50 * count)
    await vi.waitFor(() => expect(haveRead()).toBe(true), { timeout: 10_000, interval: 10 })
  }
  deaf!.socket.resume()
  await isGone
  for (const { close } of phones) close()
})

test('hundreds of texts that were written without a network all arrive, over one connection', async () => {
  await backend.control('chat', { mobile: '13800000001', points: 1000 })
  const phone = await connect()
  for (let count = 1; count <= 700; count++) phone.write(1, `local_${count}`, '喵')
  const echoes = () => phone.frames.filter(({ type, data }) => type === 'chat_message' && data.senderType === 'USER')
  await vi.waitFor(() => expect(echoes()).toHaveLength(700), { timeout: 10_000 })
  expect(phone.socket.readyState).toBe(WebSocket.OPEN)
  phone.close()
})

test('speech becomes text only where somebody can tell what was said', async () => {
  async function recognise() {
    const form = new FormData()
    form.append('file', new Blob(['sound'], { type: 'audio/mp3' }), 'voice.mp3')
    const headers = { authorization: token, 'tenant-id': '1' }
    const path = `${backend.url}/api/app-api/chat/voice-to-text`
    return (await fetch(path, { method: 'POST', headers, body: form })).json()
  }
  expect(await recognise()).toMatchObject({ msg: '语音识别暂未开通', data: null })
  await backend.control('chat', { mobile: '13800000001', speech: '今天吃什么' })
  expect(await recognise()).toMatchObject({ code: 0, data: { text: '今天吃什么' } })
})
