import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { MessageRecord } from '../../app/data/chat/message'
import { startBackend } from '../testing'
import { createLanguageModel, type ModelMessage } from './language-model'
import { connectPhone } from './testing'

const formatEvent = (data: unknown) => `data: ${JSON.stringify(data)}\n\n`
const formatPiece = (content: unknown, finish_reason: string | null = null) =>
  formatEvent({ choices: [{ index: 0, delta: { content }, finish_reason }] })
const DONE_EVENT = 'data: [DONE]\n\n'

interface ModelRequest {
  body: { messages: ModelMessage[] }
  headers: Record<string, unknown>
  response: ServerResponse
  isClosed: () => boolean
}
let requests: ModelRequest[] = []
/** How the fake service replies to each request. */
let respond: (response: ServerResponse) => unknown = () => {}

const service = createServer(async (request, response) => {
  let body = ''
  for await (const part of request) body += part
  requests.push({ body: JSON.parse(body), headers: request.headers, response, isClosed: () => response.closed })
  respond(response)
})
const writeParts = (response: ServerResponse, ...parts: string[]) => {
  if (!response.headersSent) response.writeHead(200, { 'content-type': 'text/event-stream; charset=utf-8' })
  for (const part of parts) response.write(part)
}
const takeNextRequest = async () => {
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
  respond = () => {}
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

type ServiceCase = [
  behaviour: string,
  respond: (response: ServerResponse) => unknown,
  expectedSentences: string[],
  isStillReady: boolean,
]

test.each<ServiceCase>([
  [
    'sends single bytes',
    (response) => {
      const role = formatEvent({ choices: [{ delta: { role: 'assistant', content: null } }] })
      const all = `: hi\r\n\r\n${role}${formatPiece('\n喵，')}${formatPiece('我在。今天')}${formatPiece('晒了太阳🐾')}${formatPiece('', 'stop')}${formatEvent({ choices: [] })}${DONE_EVENT}`
      for (const byte of Buffer.from(all)) writeParts(response, Buffer.from([byte]) as never)
      response.end()
    },
    ['喵，我在。', '今天晒了太阳🐾'],
    true,
  ],
  [
    'sends its reasoning first',
    (response) =>
      writeParts(
        response,
        formatPiece('<th'),
        formatPiece('ink>他想聊天。</think>\n\n'),
        formatPiece('来。'),
        formatPiece('', 'stop'),
        DONE_EVENT,
      ),
    ['来。'],
    true,
  ],
  [
    'loses the connection',
    (response) => writeParts(response, formatPiece('我在。刚才有')) ?? response.write('\n', () => response.destroy()),
    ['我在。'],
    true,
  ],
  [
    'ends without a finish reason',
    (response) => writeParts(response, formatPiece('我在。刚才有')) ?? response.end(),
    ['我在。'],
    true,
  ],
  [
    'reaches its length limit',
    (response) => writeParts(response, formatPiece('我在。刚才有'), formatPiece('', 'length'), DONE_EVENT),
    ['我在。'],
    true,
  ],
  [
    'sends an error after a sentence',
    (response) => writeParts(response, formatPiece('我在。'), formatEvent({ error: 'overloaded' })),
    ['我在。'],
    true,
  ],
  ['stops sending in the middle', (response) => writeParts(response, formatPiece('我在。刚才有')), ['我在。'], true],
  ['sends an endless sentence', (response) => writeParts(response, formatPiece('喵'.repeat(99_000))), [], false],
  ['sends one endless event', (response) => writeParts(response, `data: ${'喵'.repeat(200_000)}`), [], false],
  ['refuses the request', (response) => response.writeHead(429).end('{}'), [], false],
  [
    'sends an HTML page',
    (response) => response.writeHead(200, { 'content-type': 'text/html' }).end('<html>'),
    [],
    false,
  ],
  ['sends invalid JSON', (response) => writeParts(response, 'data: {{{\n\n'), [], false],
  ['sends nothing', () => {}, [], false],
])(
  'keeps only the complete sentences of a service that %s',
  async (behaviour, respondLikeThis, expectedSentences, isStillReady) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
    respond = respondLikeThis
    const model = createLanguageModel()
    const sentences: string[] = []
    const answer = (async () => {
      for await (const sentence of model.generateSentences(1, [], new AbortController().signal))
        sentences.push(sentence)
    })()
    const { isClosed } = await takeNextRequest()
    if (behaviour === 'sends nothing') await vi.advanceTimersByTimeAsync(5000)
    if (behaviour === 'stops sending in the middle') {
      await expect.poll(() => sentences).toEqual(expectedSentences)
      await vi.advanceTimersByTimeAsync(30_000)
    }
    await answer
    expect(sentences).toEqual(expectedSentences)
    expect([model.isReadyForUser(1), model.isReadyForUser(2)]).toEqual([isStillReady, true])
    vi.setSystemTime(Date.now() + 60_000)
    expect(model.isReadyForUser(1)).toBe(true)
    vi.useRealTimers()
    await expect.poll(isClosed).toBe(true)
  },
)

const XIAOLIN = '13800000001'
const CHATS = '/app-api/pet/chat/conversations'
const [CAT, DOG] = [3, 7]

/** Starts a conversation with these pets and connects a phone. */
async function openChat(backend: Awaited<ReturnType<typeof startBackend>>, ...petIds: number[]) {
  const { accessToken: token } = await backend.signIn(XIAOLIN)
  const call = (path: string, options = {}) => backend.call(CHATS + path, { token, ...options })
  const conversationType = petIds.length > 1 ? 'GROUP' : 'SINGLE'
  const { data: id } = await call('', { body: { petId: petIds[0], petIds, conversationType } })
  const phone = await connectPhone(backend, token)
  let count = 0
  return {
    ...phone,
    sendText: (text: string) => phone.sendText(id, `local_${id}_${++count}`, text),
    remove: () => call(`/${id}`, { method: 'DELETE' }),
    async getHistory(from = backend): Promise<string[]> {
      const { data } = await from.call(`${CHATS}/${id}/messages?pageNo=1&pageSize=9`, { token })
      return data.list.map((item: MessageRecord) => item.content).reverse()
    },
    getReceivedPoints: () => phone.frames.flatMap((item) => (item.type === 'points_update' ? [item.data.points] : [])),
  }
}

test('sends an answer of the model sentence by sentence, and saves it at its end or when the user writes again', async () => {
  const backend = await startBackend()
  const chat = await openChat(backend, CAT, DOG)
  chat.sendText('年糕你好')
  const first = await takeNextRequest()
  expect(Object.keys(first.body)).toEqual(['model', 'messages', 'stream', 'max_tokens'])
  expect(first.headers.authorization).toBe('Bearer secret')
  writeParts(first.response, formatPiece('嗯，看见你了。'))
  await chat.waitForFrames('chat_start')
  expect(await chat.getHistory()).toEqual(['年糕你好'])
  writeParts(first.response, formatPiece('来。'), formatPiece('', 'stop'), DONE_EVENT)
  await chat.waitForFrames('points_update', 2)
  expect([await chat.getHistory(), chat.getReceivedPoints()]).toEqual([
    ['年糕你好', '嗯，看见你了。来。'],
    [100, 99],
  ])

  // A new message ends the running answer. Its complete sentences are saved before the message.
  chat.sendText('可乐在干嘛')
  const second = await takeNextRequest()
  expect(second.body.messages.slice(1)).toEqual([
    { role: 'user', content: '年糕你好\n年糕：嗯，看见你了。来。\n可乐在干嘛' },
  ])
  writeParts(second.response, formatPiece('在等你！还有'))
  await chat.waitForFrames('chat_start', 2)
  chat.sendText('哈哈')
  const third = await takeNextRequest()
  expect(second.isClosed()).toBe(true)
  expect((await chat.getHistory()).slice(2)).toEqual(['可乐在干嘛', '在等你！', '哈哈'])

  await chat.remove()
  await expect.poll(third.isClosed).toBe(true)
  await backend.stop()
})

test('requests an answer again if the backend stopped in the middle of it', async () => {
  const backend = await startBackend()
  const chat = await openChat(backend, CAT)
  chat.sendText('你好')
  const { response, isClosed } = await takeNextRequest()
  writeParts(response, formatPiece('嗯。'))
  await chat.waitForFrames('chat_start')
  await backend.stop()
  await expect.poll(isClosed).toBe(true)

  respond = (next) => writeParts(next, formatPiece('又见面了。'), formatPiece('', 'stop'), DONE_EVENT)
  const next = await startBackend(backend.dataDir)
  await expect.poll(async () => (await chat.getHistory(next)).slice(-2)).toEqual(['你好', '又见面了。'])
  await next.stop()
})
