import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import WebSocket from 'ws'
import type { IncomingFrame } from '../../app/data/chat/frames'
import type { MessageRecord } from '../../app/data/chat/message'
import { startBackend } from '../testing'

const CONVERSATIONS = '/app-api/pet/chat/conversations'
const NIANGAO = 3

let backend: Awaited<ReturnType<typeof startBackend>>
let token: string
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  backend = await startBackend()
})
beforeEach(async () => {
  await backend.control('reset', {})
  token = (await backend.signIn('13800000001')).accessToken
})
afterAll(() => backend.stop())

/** A phone that is connected, with all that it has been told. */
async function connect(from = backend, as = token) {
  const socket = new WebSocket(`${from.url.replace('http', 'ws')}/api/pet/chat/ws/${as}`)
  const frames: IncomingFrame[] = []
  socket.on('message', (text) => frames.push(JSON.parse(String(text))))
  await vi.waitFor(() => expect(frames.map(({ type }) => type)).toEqual(['points_update']))
  return {
    frames,
    close: () => socket.close(),
    write: (conversationId: unknown, clientMessageId: string, content: string) =>
      socket.send(JSON.stringify({ type: 'chat_message', data: { conversationId, clientMessageId, content } })),
    /** Resolves with the frames so far once there are so many of a kind. */
    until: (type: IncomingFrame['type'], count = 1) =>
      vi.waitFor(() => expect(frames.filter((one) => one.type === type)).toHaveLength(count), 10_000),
  }
}

const startWith = async (petId: number) =>
  (await backend.call(CONVERSATIONS, { token, body: { petId, conversationType: 'SINGLE' } })).data

const historyOf = async (id: number) =>
  (await backend.call(`${CONVERSATIONS}/${id}/messages?pageNo=1&pageSize=20`, { token })).data.list

test('a text is echoed, answered word by word and charged once, however often it comes', async () => {
  const id = await startWith(NIANGAO)
  const phone = await connect()
  phone.write(id, 'local_1', '你好')
  phone.write(id, 'local_1', '你好')
  await phone.until('chat_complete')
  await phone.until('points_update', 2)
  const [before, echo, ...answer] = phone.frames.filter((frame, place) => place !== 2 || frame.type !== 'chat_message')
  const after = answer.pop()
  expect(echo!.data).toMatchObject({ clientMessageId: 'local_1', senderType: 'USER', status: 'SUCCESS' })
  expect(Number((before!.data as { points: number }).points) - (after!.data as { points: number }).points).toBe(1)

  expect(answer.map(({ type }) => type).filter((type) => type !== 'chat_delta')).toEqual([
    'chat_start',
    'chat_message',
    'chat_complete',
  ])
  const fragments = answer.flatMap((frame) => (frame.type === 'chat_delta' ? [frame.data] : []))
  const whole = answer.at(-2)!.data as MessageRecord
  expect(fragments.map(({ content }) => content).join('')).toBe(whole.content)
  expect(new Set(fragments.map((one) => one.id)).size).toBe(fragments.length)
  expect(new Set(answer.map(({ data }) => (data as MessageRecord).requestId)).size).toBe(1)
  expect(whole).not.toHaveProperty('clientMessageId')

  expect(await historyOf(id)).toEqual([whole, echo!.data])
  phone.close()
})
