import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { overlays, hideToast } from '../shell/overlays'
import { clearSecrets } from '../shell/secrets'
import { stubBackend, type RecordedRequest } from '../testing/backend'
import { DEVICE } from './endpoints/devices'
import { AUTH } from './endpoints/users'
import { fillPath } from './fill-path'
import { setErrorReporter } from './read-reply'
import { refreshAccessToken, request, requestWithoutDuplicates } from './request'
import { isLoggedIn, saveLoginData } from './session'

const PATH = '/app-api/pet/pet/get'
const REFRESH = `POST ${AUTH.REFRESH_TOKEN}`
const hour = 3_600_000

const signIn = (expiresIn = hour) =>
  saveLoginData({ userId: 1, accessToken: 'old', refreshToken: 'once', expiresTime: Date.now() + expiresIn })
const createRenewalReply = () => ({
  code: 0,
  data: { accessToken: 'new', refreshToken: 'next', expiresTime: Date.now() + hour },
})
/** Replies with a 401, unless the request has the createRenewalReply token. */
const replyToNewToken = ({ headers }: { headers: Record<string, string> }) =>
  headers.authorization === 'new' ? { code: 0, data: 'ok' } : { code: 401, msg: '请登录' }

const countRenewals = (calls: RecordedRequest[]) => calls.filter(({ path }) => path === AUTH.REFRESH_TOKEN).length

let now = Date.now()
beforeEach(async () => {
  await clearSecrets()
  // Error toasts are shown at most once in 30 seconds, so each test starts an hour after the previous one.
  now += hour
  vi.useFakeTimers({ now, toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  hideToast()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const html = (status: number) => new Response('<html>', { status })

describe('handles a reply', () => {
  test.each<[string, unknown, { resolves?: unknown; fails?: unknown; toast?: string }]>([
    ['success', { code: 0, data: 1 }, { resolves: { code: 0, data: 1 } }],
    ['the text "success" as code', { code: 'success' }, { resolves: { code: 'success' } }],
    ['the text "0" as code, which is an error', { code: '0', msg: '不行' }, { fails: { code: '0', message: '不行' } }],
    ['a result with code 10000', { code: 10000, result: 1 }, { fails: { code: 10000, message: '请求失败' } }],
    ['code 400, which is shown in a toast', { code: 400, msg: '名字太长' }, { resolves: {}, toast: '名字太长' }],
    ['code 503', { code: 503 }, { resolves: {}, toast: '服务器开小差了,小的正在紧急抢修中！' }],
    [
      'an error that the page must show',
      { code: 1004003005, msg: '验证码不正确' },
      { fails: { message: '验证码不正确' } },
    ],
    ['an HTML page', () => html(200), { fails: { message: '请求失败' } }],
    ['HTTP 400', () => Response.json({ message: '缺少名字' }, { status: 400 }), { fails: { message: '缺少名字' } }],
    ['HTTP 502', () => html(502), { fails: { status: 502 }, toast: '服务器开小差了！' }],
    ['a network error', new TypeError('Failed to fetch'), { fails: { message: '' }, toast: '网络开小差了！' }],
  ])('%s', async (_, answer, { resolves, fails, toast }) => {
    stubBackend({ [`GET ${PATH}`]: answer })
    const outcome = request({ url: PATH })
    if (fails) await expect(outcome).rejects.toMatchObject(fails as object)
    else await expect(outcome).resolves.toEqual(resolves)
    expect(overlays.toast?.title).toBe(toast)
  })

  test('shows error toasts at most once in 30 seconds, and never for requests that poll a device', async () => {
    const poll = fillPath(DEVICE.PROPERTIES, { deviceId: 'a' })
    stubBackend({ [`GET ${PATH}`]: { code: 500 }, [`GET ${poll}`]: new TypeError('dead') })
    await expect(request({ url: poll })).rejects.toThrow()
    expect(overlays.toast).toBeNull()
    for (const [wait, shows] of [
      [0, true],
      [29_000, false],
      [2_000, true],
    ] as const) {
      vi.setSystemTime(Date.now() + wait)
      hideToast()
      await request({ url: PATH })
      expect(!!overlays.toast).toBe(shows)
    }
  })

  test.each([`${PATH}?token=secret`, '/app-api/pet/space/share/accept/secret'])(
    'reports an error of %s without the secret part',
    async (url) => {
      const reporter = vi.fn()
      setErrorReporter(reporter)
      stubBackend({ [`GET ${url.split('?')[0]}`]: { code: 7, msg: '不行' } })
      await expect(request({ url })).rejects.toThrow()
      expect(reporter.mock.calls[0][0]).toBe('服务器异常-200-*')
      expect(JSON.stringify(reporter.mock.calls)).not.toContain('secret')
    },
  )
})

test('omits null and undefined from the query, but sends 0 and false; sends a body instead with forceBody', async () => {
  const calls = stubBackend({ [`GET ${PATH}`]: { code: 0 }, [`POST ${PATH}`]: { code: 0 } })
  const data = { id: 0, open: false, name: undefined, kind: null, text: 'a&b=猫' }
  await request({ url: PATH, data })
  expect(calls[0].query).toEqual({ id: '0', open: 'false', text: 'a&b=猫' })
  await request({ url: PATH, data: { id: 1 }, forceBody: true })
  expect(calls[1]).toMatchObject({ query: {}, body: { id: 1 }, headers: { 'x-http-method-override': 'GET' } })
})

test('sends a new idempotency key with each request that changes data', async () => {
  const calls = stubBackend({ [`GET ${PATH}`]: { code: 0 }, [`POST ${PATH}`]: { code: 0 } })
  await request({ url: PATH })
  await request({ url: PATH, method: 'POST' })
  await request({ url: PATH, method: 'POST' })
  const [read, first, second] = calls.map(({ headers }) => headers['idempotency-key'])
  expect([read, !!first, !!second, first === second]).toEqual([undefined, true, true, false])
})

test('requestOnce reuses its idempotency key until it gets a reply', async () => {
  let answer: unknown = new Error()
  const calls = stubBackend({ [`POST ${PATH}`]: () => answer })
  const send = (code: string) => requestWithoutDuplicates({ url: PATH, method: 'POST', data: { code } }).catch(() => {})
  await send('1')
  answer = { code: 0 }
  for (const code of ['1', '1', '2']) await send(code)
  const keys = calls.map(({ headers }) => headers['idempotency-key'])
  expect(keys.map((key) => keys.indexOf(key))).toEqual([0, 0, 2, 3])
})

describe('token renewal', () => {
  test('renews the token once for several requests, and repeats each of them', async () => {
    signIn()
    const calls = stubBackend({ [`GET ${PATH}`]: replyToNewToken, [REFRESH]: createRenewalReply })
    const replies = await Promise.all([request({ url: PATH }), request({ url: PATH }), refreshAccessToken()])
    expect(replies.slice(0, 2)).toEqual([
      { code: 0, data: 'ok' },
      { code: 0, data: 'ok' },
    ])
    expect(countRenewals(calls)).toBe(1)
  })

  test.each([
    [299_000, 2],
    [301_000, 1],
  ])('if the token expires in %i ms, one call of request() sends %i', async (left, count) => {
    signIn(left)
    const calls = stubBackend({ [`GET ${PATH}`]: { code: 0 }, [REFRESH]: createRenewalReply })
    await request({ url: PATH })
    expect(calls).toHaveLength(count)
  })

  test('does not renew the token again for a request that was sent before the renewal', async () => {
    signIn()
    let refuse = (_: object) => {}
    const slow = new Promise((resolve) => (refuse = resolve))
    const calls = stubBackend({
      [`GET ${PATH}`]: (call: RecordedRequest) => (call.headers.authorization === 'old' ? slow : replyToNewToken(call)),
      [REFRESH]: createRenewalReply,
    })
    const reply = request({ url: PATH })
    await vi.waitFor(() => expect(calls).toHaveLength(1))
    await refreshAccessToken()
    refuse({ code: 401 })
    expect(await reply).toEqual({ code: 0, data: 'ok' })
    expect(countRenewals(calls)).toBe(1)
  })

  test('uses the tokens that another browser window has createRenewalReply', async () => {
    signIn()
    const calls = stubBackend({ [`GET ${PATH}`]: replyToNewToken, [REFRESH]: createRenewalReply })
    let reply: Promise<unknown>
    await navigator.locks.request('renew-tokens', async () => {
      reply = request({ url: PATH })
      await vi.waitFor(async () => expect((await navigator.locks.query()).pending).toHaveLength(1))
      saveLoginData(createRenewalReply().data)
    })
    expect(await reply!).toEqual({ code: 0, data: 'ok' })
    expect(countRenewals(calls)).toBe(0)
  })

  test('does not use a refresh token twice, even if a browser window still reads the old tokens', async () => {
    signIn()
    const old = { ...localStorage }
    const calls = stubBackend({ [REFRESH]: createRenewalReply })
    await refreshAccessToken()
    Object.assign(localStorage, old)
    expect(await refreshAccessToken()).toBe(true)
    expect(countRenewals(calls)).toBe(1)
    expect(localStorage.getItem('access_token')).toBe('"new"')
  })

  test('does not renew the token before each request if the clock of the phone is hours ahead', async () => {
    const ended = { accessToken: 'new', refreshToken: 'next', expiresTime: Date.now() - hour }
    signIn(-hour)
    const calls = stubBackend({ [`GET ${PATH}`]: { code: 0 }, [REFRESH]: { code: 0, data: ended } })
    for (let i = 0; i < 3; i++) await request({ url: PATH })
    expect(countRenewals(calls)).toBe(1)
    stubBackend({ [REFRESH]: createRenewalReply })
    await refreshAccessToken()
  })

  test.each([
    ['a 401', hour, { code: 401 }],
    ['a success', hour, { code: 0 }],
    ['new tokens', 60_000, { code: 0 }],
  ])('rejects a request if another user signs in before the reply: %s', async (...row) => {
    const [, timeLeft, answer] = row
    const answerLate = (reply: object) => () => {
      saveLoginData({ userId: 2, accessToken: 'theirs', refreshToken: 'theirs' })
      return reply
    }
    signIn(timeLeft)
    const calls = stubBackend({ [`POST ${PATH}`]: answerLate(answer), [REFRESH]: answerLate(createRenewalReply()) })
    await expect(request({ url: PATH, method: 'POST' })).rejects.toMatchObject({ statusCode: 401 })
    expect(calls.map(({ headers }) => headers.authorization)).toEqual(['old'])
    expect(isLoggedIn()).toBe(true)
  })

  test('a background request neither renews the token nor signs the user out', async () => {
    signIn(60_000)
    const calls = stubBackend({ [`GET ${PATH}`]: { code: 401 } })
    for (let i = 0; i < 3; i++) await expect(request({ url: PATH, isBackground: true })).rejects.toThrow()
    expect(calls).toHaveLength(3)
    expect(isLoggedIn()).toBe(true)
    expect(overlays.toast).toBeNull()
  })

  test('signs the user out after two requests that get a 401 with a new token', async () => {
    signIn()
    stubBackend({ [`GET ${PATH}`]: { code: 401, msg: '请登录' }, [REFRESH]: createRenewalReply })
    await expect(request({ url: PATH })).rejects.toMatchObject({ statusCode: 401, message: '请登录' })
    expect(isLoggedIn()).toBe(true)
    await Promise.allSettled([request({ url: PATH }), request({ url: PATH })])
    expect(isLoggedIn()).toBe(false)
    expect(overlays.toast?.title).toBe('登录已过期，请重新登录')
  })

  test('signs the user out if the refresh token is refused, but not after a server error', async () => {
    signIn()
    stubBackend({ [`GET ${PATH}`]: { code: 401 }, [REFRESH]: { code: 500 } })
    // Not a 401, because pages would treat the user as signed out.
    await expect(request({ url: PATH })).rejects.toMatchObject({ message: 'Token刷新失败', statusCode: 0 })
    expect(isLoggedIn()).toBe(true)
    stubBackend({ [`GET ${PATH}`]: { code: 401 }, [REFRESH]: { code: 401 } })
    await expect(request({ url: PATH })).rejects.toThrow()
    expect(isLoggedIn()).toBe(false)
  })

  test.each([
    ['successful', createRenewalReply],
    ['refused', () => ({ code: 401 })],
  ])('ignores a %s renewal if another user has signed in meanwhile', async (_, answer) => {
    signIn()
    stubBackend({
      [REFRESH]: () => {
        saveLoginData({ userId: 2, accessToken: 'theirs', refreshToken: 'theirs' })
        return answer()
      },
    })
    expect(await refreshAccessToken()).toBe(false)
    expect(localStorage.getItem('access_token')).toBe('"theirs"')
  })
})
