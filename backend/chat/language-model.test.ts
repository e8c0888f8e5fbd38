import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { MessageRecord } from '../../app/data/chat/message'
import { startBackend } from '../testing'
import { languageModel, type Turn } from './language-model'
import { connectPhone } from './testing'

const event = (data: unknown) => `data: ${JSON.stringify(data)}\n\n`
const piece = (content: unknown, finish_reason: string | null = null) =>
  event({ choices: [{ index: 0, delta: { content }, finish_reason }] })
const DONE = 'data: [DONE]\n\n'

interface Request {
  body: { messages: Turn[] }
  headers: Record<string, unknown>
  response: ServerResponse
  isOver: () => boolean
}
let requests: Request[] = []
/** What the service does by itself with each request. */
let habit: (response: ServerResponse) => unknown = () => {}

const service = createServer(async (request, response) => {
  let body = ''
  for await (const part of request) body += part
  requests.push({ body: JSON.parse(body), headers: request.headers, response, isOver: () => response.closed })
  habit(response)
})
const speak = (response: ServerResponse, ...parts: string[]) => {
  if (!response.headersSent) response.writeHead(200, { 'content-type': 'text/event-stream; charset=utf-8' })
  for (const part of parts) response.write(part)
}
const nextRequest = async () => {
  await expect.poll(() => requests).not.toEqual([])
  return requests.shift()!
}

beforeAll(async () => {
  await once(service.listen(0), 'listening')
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
beforeEach(() => {
  requests = []
  habit = () => {}
  vi.stubEnv('COMPANION_SERVICE_URL', `http://localhost:${(service.address() as AddressInfo).port}/v1`)
  vi.stubEnv('COMPANION_SERVICE_MODEL', 'small')
  vi.stubEnv('COMPANION_SERVICE_KEY', 'secret')
})
afterEach(() => void vi.useRealTimers())
afterAll(() => {
  vi.unstubAllEnvs()
  service.close()
  service.closeAllConnections()
})

type Way = [way: string, habit: (response: ServerResponse) => unknown, said: string[], isAskedAgain: boolean]

test.each<Way>([
  [
    'speaks in pieces of all sizes',
    (response) => {
      const role = event({ choices: [{ delta: { role: 'assistant', content: null } }] })
      const all = `: hi\r\n\r\n${role}${piece('\n喵，')}${piece('我在。今天')}${piece('晒了太阳🐾')}${piece('', 'stop')}${event({ choices: [] })}${DONE}`
      for (const byte of Buffer.from(all)) speak(response, Buffer.from([byte]) as never)
      response.end()
    },
    ['喵，我在。', '今天晒了太阳🐾'],
    true,
  ],
  [
    'thinks aloud',
    (response) =>
      speak(response, piece('<th'), piece('ink>他想聊天。</think>\n\n'), piece('来。'), piece('', 'stop'), DONE),
    ['来。'],
    true,
  ],
  [
    'breaks off',
    (response) => speak(response, piece('我在。刚才有')) ?? response.write('\n', () => response.destroy()),
    ['我在。'],
    true,
  ],
  ['closes early', (response) => speak(response, piece('我在。刚才有')) ?? response.end(), ['我在。'], true],
  ['is cut short', (response) => speak(response, piece('我在。刚才有'), piece('', 'length'), DONE), ['我在。'], true],
  [
    'fails in between',
    (response) => speak(response, piece('我在。'), event({ error: 'overloaded' })),
    ['我在。'],
    true,
  ],
  ['hangs in between', (response) => speak(response, piece('我在。刚才有')), ['我在。'], true],
  ['talks without end', (response) => speak(response, piece('喵'.repeat(99_000))), [], false],
  ['sends one endless event', (response) => speak(response, `data: ${'喵'.repeat(200_000)}`), [], false],
  ['refuses', (response) => response.writeHead(429).end('{}'), [], false],
  ['sends a page', (response) => response.writeHead(200, { 'content-type': 'text/html' }).end('<html>'), [], false],
  ['sends nonsense', (response) => speak(response, 'data: {{{\n\n'), [], false],
  ['says nothing', () => {}, [], false],
])('of a service that %s whole sentences count', async (way, does, said, isAskedAgain) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  habit = does
  const model = languageModel()
  const heard: string[] = []
  const answer = (async () => {
    for await (const sentence of model.sentences(1, [], new AbortController().signal)) heard.push(sentence)
  })()
  const { isOver } = await nextRequest()
  if (way === 'says nothing') await vi.advanceTimersByTimeAsync(5000)
  if (way === 'hangs in between') {
    await expect.poll(() => heard).toEqual(said)
    await vi.advanceTimersByTimeAsync(30_000)
  }
  await answer
  expect(heard).toEqual(said)
  expect([model.isReady(1), model.isReady(2)]).toEqual([isAskedAgain, true])
  vi.setSystemTime(Date.now() + 60_000)
  expect(model.isReady(1)).toBe(true)
  vi.useRealTimers()
  await expect.poll(isOver).toBe(true)
})

const XIAOLIN = '13800000001'
const CHATS = '/app-api/pet/chat/conversations'
const [CAT, DOG] = [3, 7]

/** A phone in a new chat. */
async function openChat(backend: Awaited<ReturnType<typeof startBackend>>, ...petIds: number[]) {
  const { accessToken: token } = await backend.signIn(XIAOLIN)
  const call = (path: string, options = {}) => backend.call(CHATS + path, { token, ...options })
  const conversationType = petIds.length > 1 ? 'GROUP' : 'SINGLE'
  const { data: id } = await call('', { body: { petId: petIds[0], petIds, conversationType } })
  const phone = await connectPhone(backend, token)
  let count = 0
  return {
    ...phone,
    write: (text: string) => phone.write(id, `local_${id}_${++count}`, text),
    remove: () => call(`/${id}`, { method: 'DELETE' }),
    async history(from = backend): Promise<string[]> {
      const { data } = await from.call(`${CHATS}/${id}/messages?pageNo=1&pageSize=9`, { token })
      return data.list.map((one: MessageRecord) => one.content).reverse()
    },
    points: () => phone.frames.flatMap((one) => (one.type === 'points_update' ? [one.data.points] : [])),
  }
}

test('a model is told sentence by sentence, stored at its end, and hears no more than it needs', async () => {
  const backend = await startBackend()
  const chat = await openChat(backend, CAT, DOG)
  chat.write('年糕你好')
  const first = await nextRequest()
  expect(Object.keys(first.body)).toEqual(['model', 'messages', 'stream', 'max_tokens'])
  expect(first.headers.authorization).toBe('Bearer secret')
  speak(first.response, piece('嗯，看见你了。'))
  await chat.until('chat_start')
  expect(await chat.history()).toEqual(['年糕你好'])
  speak(first.response, piece('来。'), piece('', 'stop'), DONE)
  await chat.until('points_update', 2)
  expect([await chat.history(), chat.points()]).toEqual([
    ['年糕你好', '嗯，看见你了。来。'],
    [100, 99],
  ])

  // Whoever writes on interrupts: what was said stands before it.
  chat.write('可乐在干嘛')
  const second = await nextRequest()
  expect(second.body.messages.slice(1)).toEqual([
    { role: 'user', content: '年糕你好\n年糕：嗯，看见你了。来。\n可乐在干嘛' },
  ])
  speak(second.response, piece('在等你！还有'))
  await chat.until('chat_start', 2)
  chat.write('哈哈')
  const third = await nextRequest()
  expect(second.isOver()).toBe(true)
  expect((await chat.history()).slice(2)).toEqual(['可乐在干嘛', '在等你！', '哈哈'])

  await chat.remove()
  await expect.poll(third.isOver).toBe(true)
  await backend.stop()
})

test('an answer over which the backend was stopped is given anew', async () => {
  const backend = await startBackend()
  const chat = await openChat(backend, CAT)
  chat.write('你好')
  const { response, isOver } = await nextRequest()
  speak(response, piece('嗯。'))
  await chat.until('chat_start')
  await backend.stop()
  await expect.poll(isOver).toBe(true)

  habit = (next) => speak(next, piece('又见面了。'), piece('', 'stop'), DONE)
  const next = await startBackend(backend.dataDir)
  await expect.poll(async () => (await chat.history(next)).slice(-2)).toEqual(['你好', '又见面了。'])
  await next.stop()
})
