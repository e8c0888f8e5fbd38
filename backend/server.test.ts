import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { connect } from 'node:net'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import WebSocket from 'ws'
import { ACCOUNTS, XIAOLIN } from './users/accounts'
import { buildServer } from './server'
import { MAIN_TANK } from './spaces/sample-spaces'
import { Store } from './core/store'
import { createClient, createDataDir, startBackend } from './testing'

const USER = '/app-api/member/user/get'
const UNREAD = '/app-api/system/notify-message/get-unread-count'
const refreshPath = (token: string) => `/app-api/member/auth/refresh-token?refreshToken=${encodeURIComponent(token)}`

let backend: Awaited<ReturnType<typeof startBackend>>
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  backend = await startBackend()
})
beforeEach(() => backend.callTestRoute('reset', {}))
afterAll(() => backend.stop())

test('keeps everything that it has confirmed when the process is killed', async () => {
  const dataDir = createDataDir()
  const child = spawn(process.execPath, ['--import', 'tsx', 'main.ts'], {
    cwd: fileURLToPath(new URL('.', import.meta.url)),
    env: { ...process.env, DATA_DIR: dataDir, PORT: '0', CONTROL: '1' },
  })
  const address = await new Promise<string>((resolve) =>
    child.stdout.on('data', (text) => {
      const found = /http:\S+/.exec(String(text))
      if (found) resolve(found[0])
    }),
  )
  const running = createClient(address)
  const { accessToken: token } = await running.signIn('13800000002')
  const form = new FormData()
  form.append('file', new Blob(['sound'], { type: 'audio/mpeg' }), 'a.mp3')
  const upload = await fetch(`${address}/api/app-api/infra/file/upload`, {
    method: 'POST',
    headers: { authorization: token },
    body: form,
  })
  const file = new URL(((await upload.json()) as { data: string }).data)

  const created: number[] = []
  async function goOnCreating() {
    for (;;) {
      const reply = await running.call('/app-api/pet/space/create', { token, body: { name: '新空间', catatoryId: 1 } })
      created.push(reply.data)
      if (created.length === 300) child.kill('SIGKILL')
    }
  }
  await Promise.allSettled(Array.from({ length: 10 }, goOnCreating))

  const next = await startBackend(dataDir)
  const savedIds = (await next.call('/app-api/pet/space/get-for-bind', { token })).data.map(
    (one: { id: number }) => one.id,
  )
  expect(created.length).toBeGreaterThanOrEqual(300)
  expect(created.filter((id) => !savedIds.includes(id))).toEqual([])
  const served = await next.send(file.pathname)
  expect([
    served.headers.get('content-type'),
    served.headers.get('access-control-allow-origin'),
    await served.text(),
  ]).toEqual(['audio/mpeg', '*', 'sound'])
  await next.stop()
}, 30_000)

test('returns URLs of pictures with the host name that the client has used, also behind a proxy', async () => {
  const dataDir = createDataDir()
  const store = new Store(dataDir)
  const picture = '/api/files/0b5d9f0e-3c5b-4f0e-9d57-1f6f2d1c7a11.png'
  store
    .open(ACCOUNTS)
    .update(XIAOLIN, { avatar: `http://192.168.1.5:8080${picture}`, signature: 'http://a.example/b.png' })
  await store.close()
  const moved = await startBackend(dataDir)
  const { accessToken: token } = await moved.signIn('13800000001')
  const { avatar, signature } = (await moved.call(USER, { token })).data
  expect([avatar, signature]).toEqual([moved.url + picture, 'http://a.example/b.png'])
  const headers = { 'x-forwarded-proto': 'https', 'x-forwarded-host': 'pets.example' }
  expect((await moved.call(USER, { token, headers })).data.avatar).toBe(`https://pets.example${picture}`)
  await moved.stop()
})

test('refuses a request with a reason if the disk is full', async () => {
  const open = vi.spyOn(Store.prototype, 'open')
  const full = await startBackend()
  const store = open.mock.contexts[0] as Store
  const { accessToken: token } = await full.signIn('13800000001')
  store['database'].exec('PRAGMA max_page_count = 1')
  const article = { title: '年糕', content: '长'.repeat(80_000), media: '', type: 2, categoryPath: 501 }
  expect((await full.call('/app-api/community/post/add', { token, body: article })).msg).toBe(
    '服务器空间已满，内容没有保存',
  )
  await full.stop()
})

describe('sessions', () => {
  test('a refresh token returns new tokens once and makes the old ones invalid', async () => {
    const old = await backend.signIn('13800000001')
    const renewed = await backend.call(refreshPath(old.refreshToken), { body: {}, token: old.accessToken })
    expect((await backend.call(USER, { token: renewed.data.accessToken })).data.nickname).toBe('小林')
    expect((await backend.call(USER, { token: `Bearer ${renewed.data.accessToken}` })).code).toBe(0)
    expect((await backend.call(USER, { token: old.accessToken })).code).toBe(401)
    const next = await backend.call(refreshPath(renewed.data.refreshToken), { body: {} })
    expect(next.code).toBe(0)
    expect((await backend.call(refreshPath(old.refreshToken), { body: {} })).code).toBe(401)
  })

  test('renews an expired access token, but not a revoked session', async () => {
    const { accessToken, refreshToken } = await backend.signIn('13800000001')
    await backend.callTestRoute('tokens', { mobile: '13800000001', expire: true })
    expect((await backend.call(USER, { token: accessToken })).code).toBe(401)
    const renewed = await backend.call(refreshPath(refreshToken), { body: {} })
    expect(renewed.code).toBe(0)
    await backend.callTestRoute('tokens', { mobile: '13800000001', revoke: true })
    expect((await backend.call(refreshPath(renewed.data.refreshToken), { body: {} })).code).toBe(401)
  })

  test('limits how often an SMS code is sent, how many tries it allows and how long it is valid', async () => {
    const mobile = '13811112222'
    const send = () => backend.call('/app-api/member/auth/send-sms-code', { body: { mobile, scene: 1 } })
    const use = async (code: string) =>
      (await backend.call('/app-api/member/auth/sms-login', { body: { mobile, code } })).msg
    const sentCode = async () => (await backend.callTestRoute(`sms?mobile=${mobile}`)).code as string

    // Noon, because the limits end at midnight.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date().setHours(12) })
    expect((await send()).code).toBe(0)
    expect((await send()).msg).toBe('验证码发送过于频繁，请稍后再试')
    for (let i = 0; i < 5; i++) expect(await use('wrong')).toBe('验证码不正确')
    expect(await use(await sentCode())).toBe('验证码错误次数过多，请重新获取')

    vi.setSystemTime(Date.now() + 61_000)
    expect((await send()).code).toBe(0)
    vi.setSystemTime(Date.now() + 301_000)
    expect(await use(await sentCode())).toBe('验证码已失效，请重新获取')

    // The daily limit also counts wrong tries for earlier codes.
    for (let i = 0; i < 15; i++) {
      if (i % 5 === 0) vi.setSystemTime(Date.now() + 61_000)
      await send()
      expect(await use('wrong')).toBe('验证码不正确')
    }
    vi.setSystemTime(Date.now() + 61_000)
    await send()
    expect(await use(await sentCode())).toBe('验证码错误次数过多，请明天再试')
    vi.setSystemTime(Date.now() + 86_400_000)
    await send()
    expect(await use(await sentCode())).toBe('')
    vi.useRealTimers()
  })

  test('a WeChat account signs in the user who has linked it, and no other user can link it', async () => {
    const social = () =>
      backend.call('/app-api/member/auth/social-login-for-bind', { body: { type: 32, code: 'c', state: 's' } })
    const bind = (token: string, userId: unknown) =>
      backend.call('/app-api/member/auth/social-login-and-bind', {
        headers: { authorization: `Bearer ${token}` },
        body: { type: 32, code: 'c', state: 's', openId: '', userId },
      })
    const first = await backend.signIn('13800000001')
    const second = await backend.signIn('13800000002')
    expect((await social()).data).toEqual({ openid: 'openid-c' })
    expect((await bind(second.accessToken, first.userId)).code).not.toBe(0)
    expect((await bind(first.accessToken, first.userId)).code).toBe(0)
    expect((await bind(second.accessToken, second.userId)).code).not.toBe(0)
    expect((await social()).data).toMatchObject({ userId: first.userId, accessToken: expect.any(String) })
  })
})

test('users can read and change only their own notices', async () => {
  const [xiaolin, friend] = [await backend.signIn('13800000001'), await backend.signIn('13800000003')]
  const unread = async (token: string) => (await backend.call(UNREAD, { token })).data
  expect([await unread(xiaolin.accessToken), await unread(friend.accessToken)]).toEqual([3, 0])

  const read = (token: string) =>
    backend.call('/app-api/system/notify-message/update-read', { method: 'PUT', token, body: [2] })
  await read(friend.accessToken)
  expect(await unread(xiaolin.accessToken)).toBe(3)
  await read(xiaolin.accessToken)
  expect(await unread(xiaolin.accessToken)).toBe(2)
})

test('limits how much data a user can send in a day, and how many SMS codes a phone can request', async () => {
  const { owner, stranger } = await backend.signInSampleUsers()
  const create = (token: string, feature: string) =>
    backend.call('/app-api/pet/pet/create', { token, body: { name: '年糕', catatoryId: 5, feature } })
  const markRead = () =>
    backend.call('/app-api/system/notify-message/update-all-read', { token: stranger, method: 'PUT' })
  for (let count = 0; count < 250; count++) expect((await markRead()).code).toBe(0)
  const long = '长'.repeat(80_000)
  for (let count = 0; count < 220; count++) await create(stranger, long)
  expect((await create(stranger, '')).msg).toBe('今天的操作太多了，请明天再来')
  expect((await create(owner, '')).code).toBe(0)

  const askForCode = (mobile: number) =>
    backend.call('/app-api/member/auth/send-sms-code', { body: { mobile: String(mobile), scene: 1 } })
  for (let count = 0; count < 1000; count++) await askForCode(13900000000 + count)
  expect((await askForCode(13900001000)).msg).toBe('验证码发送过于频繁，请明天再试')
})

test('counts URLs, fields next to a file and empty records towards the daily limit', async () => {
  const { owner, stranger: token } = await backend.signInSampleUsers()
  const path = `/app-api/system/notify-message/update-all-read?note=${'a'.repeat(14_000)}`
  const headers = { 'content-type': 'multipart/form-data; boundary=line' }
  const markRead = () => backend.call(path, { token, method: 'PUT', headers })
  for (let count = 0; count < 3700; count += 100) await Promise.all(Array.from({ length: 100 }, markRead))
  expect((await markRead()).msg).toBe('今天的操作太多了，请明天再来')
  // This request doesn't count. The space page sends it every three seconds, on some tablets all day long.
  expect((await backend.call('/app-api/iot/device/instance/state-detail', { token, body: [] })).code).toBe(0)

  // Each value needs three bytes in the request, but many more in memory.
  const body = Array(4900).fill({})
  const create = () => backend.call('/app-api/pet/pet/create', { token: owner, body })
  for (let count = 0; count < 110; count++) await create()
  expect((await create()).msg).toBe('今天的操作太多了，请明天再来')

  const form = new FormData()
  for (let count = 0; count < 20; count++) form.append('note', 'c')
  form.append('file', new Blob(['d']), 'a.png')
  const reply = await fetch(`${backend.url}/api/app-api/pet/coze/get-agent`, { method: 'POST', body: form })
  expect(((await reply.json()) as { msg: string }).msg).toBe('内容过长，请删减后再试')
})

test("a user who sends hundreds of requests at once doesn't delay the others", async () => {
  const { owner, stranger } = await backend.signInSampleUsers()
  let answered = 0
  const many = Array.from({ length: 300 }, () => backend.call(UNREAD, { token: stranger }).then(() => answered++))
  await Promise.race(many)
  await backend.call(UNREAD, { token: owner })
  expect(answered).toBeLessThan(150)
  await Promise.all(many)
})

test('limits the size of the requests that one user sends at the same time, until the phones disconnect', async () => {
  const { owner, stranger } = await backend.signInSampleUsers()
  const create = async (token: string) => (await backend.call('/app-api/pet/pet/create', { token, body: {} })).msg
  const phones = Array.from({ length: 25 }, () => {
    const phone = connect(Number(new URL(backend.url).port), 'localhost').on('error', () => {})
    const headers = [
      'host: a',
      `authorization: ${stranger}`,
      'content-type: application/json',
      'content-length: 250000',
    ]
    phone.write(`POST /api/app-api/pet/pet/create HTTP/1.1\r\n${headers.join('\r\n')}\r\n\r\n[`)
    return phone
  })
  await expect.poll(() => create(stranger)).toBe('操作太频繁，请稍后再试')
  expect(await create(owner)).toBe('请填写昵称并选择种类')
  for (const phone of phones) phone.destroy()
  await expect.poll(() => create(stranger)).toBe('请填写昵称并选择种类')
})

test('closes a connection that sends thousands of requests without waiting for replies, but no other', async () => {
  const { port } = new URL(backend.url)
  const sendRequests = (count: number) => {
    const socket = connect(Number(port), 'localhost').on('error', () => {})
    socket.write(`GET /api/app-api/pet/ad/list HTTP/1.1\r\nhost: a\r\n\r\n`.repeat(count))
    return socket
  }
  const politeClient = sendRequests(5)
  await new Promise((resolve) => sendRequests(50_000).once('close', resolve))
  let replies = ''
  politeClient.on('data', (text) => (replies += text))
  await expect.poll(() => replies.match(/HTTP\/1.1 200/g)?.length).toBe(5)
  politeClient.destroy()
})

test('accepts a thousand connections from one address, and new ones after these are closed', async () => {
  const open = () => {
    const socket = connect(Number(new URL(backend.url).port), '127.0.0.1').on('error', () => {})
    return { socket, ended: new Promise((resolve) => socket.once('close', resolve)) }
  }
  const many = Array.from({ length: 1000 }, open)
  await Promise.all(many.map(({ socket }) => once(socket, 'connect')))
  await open().ended
  for (const { socket } of many) socket.destroy()
  await expect.poll(() => backend.call(UNREAD).catch(() => undefined)).toMatchObject({ code: 401 })
})

test('requires consent again after a new version of an agreement', async () => {
  const { accessToken: token } = await backend.signIn('13800000001')
  const path = '/app-api/member/app/agreement'
  const consented = async () => (await backend.call(`${path}/check?type=user_agreement`, { token })).data
  const consent = async () => {
    const { data } = await backend.call(`${path}/latest?type=user_agreement`)
    await backend.call(`${path}/consent?agreementId=${data.id}&deviceType=iOS`, { token, body: {} })
  }
  expect(await consented()).toBe(false)
  await consent()
  expect(await consented()).toBe(true)
  await backend.callTestRoute('agreement', { type: 'user_agreement' })
  expect(await consented()).toBe(false)
  await consent()
  expect(await consented()).toBe(true)
})

test.each([
  ['not signed in', USER, {}, 200, { code: 401, msg: '账号未登录', data: null }],
  ['unknown path', '/app-api/nothing', {}, 200, { code: 1004003005, msg: '该功能暂未开放', data: null }],
  [
    'not allowed',
    '/app-api/member/auth/sms-login',
    { body: {} },
    200,
    { code: 1004003005, msg: '验证码已失效，请重新获取', data: null },
  ],
  [
    'a GET request that was sent as POST because of its body',
    USER,
    { body: {}, headers: { 'x-http-method-override': 'GET' } },
    200,
    { code: 401, msg: '账号未登录', data: null },
  ],
  [
    'sent by a page of another website',
    '/app-api/member/auth/send-sms-code',
    { body: { mobile: '13800000001' }, headers: { origin: 'http://elsewhere.example' } },
    200,
    { code: 403, msg: '不接受其他网站的请求', data: null },
  ],
  [
    'with too many levels',
    '/app-api/member/auth/send-sms-code',
    { body: JSON.parse('['.repeat(1000) + ']'.repeat(1000)) },
    200,
    { code: 400, msg: '内容过于复杂，无法保存', data: null },
  ],
  [
    'with too many values',
    '/app-api/member/auth/send-sms-code',
    { body: Array(5000).fill(0) },
    200,
    { code: 400, msg: '内容过于复杂，无法保存', data: null },
  ],
  [
    'with its own "toString"',
    '/app-api/member/auth/send-sms-code',
    { body: [{ mobile: { toString: 1 } }] },
    200,
    { code: 400, msg: '内容过于复杂，无法保存', data: null },
  ],
  [
    'with a body that is too long',
    '/app-api/member/auth/send-sms-code',
    { body: { mobile: '1'.repeat(300_000) } },
    200,
    { code: 1004003005, msg: '内容过长，请删减后再试', data: null },
  ],
])('refuses a request in the expected format: %s', async (_, path, options, status, body) => {
  const reply = await backend.send(`/api${path}`, options)
  expect([reply.status, await reply.json()]).toEqual([status, body])
})

test.each([
  ['/app-api/product/spu/page?sortField=__proto__', undefined, 400],
  [`/app-api/iot/device/${MAIN_TANK}/logs/aggquery`, { reqType: '__proto__', reqDate: '2027-03-10' }, 0],
])('treats "__proto__" like any other parameter: %s', async (path, body, code) => {
  const { accessToken: token } = await backend.signIn('13800000001')
  expect((await backend.call(path, { token, body })).code).toBe(code)
})

test.each([
  ['https://localhost', true, 200],
  ['capacitor://localhost', true, 200],
  ['https://localhost', false, 403],
  ['https://localhost:5173', true, 403],
  ['https://localhost.example', true, 403],
])('answers a request from a page at %s, with packaged apps allowed: %s', async (origin, packagedApp, code) => {
  const server = await buildServer({ dataDir: createDataDir(), packagedApp })
  const url = '/api/app-api/member/auth/send-sms-code'
  const preflight = await server.inject({
    method: 'OPTIONS',
    url,
    headers: { origin, 'access-control-request-method': 'POST', 'access-control-request-headers': 'authorization' },
  })
  const reply = await server.inject({
    method: 'POST',
    url,
    headers: { origin, 'sec-fetch-site': 'cross-site' },
    payload: { mobile: '13800000001', scene: 1 },
  })
  const isAllowed = code === 200
  expect(reply.json().code).toBe(isAllowed ? 0 : code)
  for (const { headers } of [preflight, reply])
    expect(headers['access-control-allow-origin']).toBe(isAllowed ? origin : undefined)
  expect(preflight.headers['access-control-allow-headers']).toBe(isAllowed ? 'authorization' : undefined)
  await server.close()
})

describe('the routes for tests', () => {
  test('exist only with the option `control`', async () => {
    const plain = await buildServer({ dataDir: createDataDir() })
    expect((await plain.inject('/control/requests')).statusCode).toBe(404)
    await plain.close()
  })

  test('change the reply to the next request to a path, once', async () => {
    const path = '/app-api/pet/ad/list'
    await backend.callTestRoute('next', { path, code: 500 })
    await backend.callTestRoute('next', { path, status: 502 })
    await backend.callTestRoute('next', { path, delay: 300 })
    await backend.callTestRoute('next', { path, drop: true })
    expect((await backend.call(path)).code).toBe(500)
    expect((await backend.send(`/api${path}`)).status).toBe(502)
    const start = performance.now()
    expect((await backend.call(path)).code).toBe(0)
    expect(performance.now() - start).toBeGreaterThan(290)
    await expect(backend.call(path)).rejects.toThrow()
    expect((await backend.call(path)).code).toBe(0)
  })

  test('return the received requests without their tokens', async () => {
    const { accessToken, refreshToken } = await backend.signIn('13800000001')
    await backend.call(refreshPath(refreshToken), { body: { accessToken }, token: `Bearer ${accessToken}` })
    const calls = await backend.callTestRoute('requests')
    expect(calls.at(-1)).toMatchObject({
      method: 'POST',
      path: '/api/app-api/member/auth/refresh-token',
      query: { refreshToken: `rt_***${refreshToken.slice(-4)}` },
      headers: { authorization: `Bearer at_***${accessToken.slice(-4)}` },
    })
    expect(JSON.stringify(calls)).not.toContain(accessToken)
  })

  test('close all websockets', async () => {
    const { accessToken } = await backend.signIn('13800000001')
    const connect = (token: string) => {
      const socket = new WebSocket(`${backend.url.replace('http', 'ws')}/api/pet/chat/ws/${token}`)
      return {
        opened: new Promise((resolve) => (socket.onopen = resolve)),
        closed: new Promise((resolve) => (socket.onclose = resolve)),
      }
    }
    const { opened, closed } = connect(accessToken)
    await opened
    await connect('unknown').closed
    await backend.callTestRoute('sockets', { drop: true })
    await closed
  })
})
