import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ENTRY_PAGE, HOME_PAGE } from '../first-pages'
import { allPages } from '../testing/all-pages'
import { pageStack, reLaunch, startPages, topPage } from '../shell/page-stack'
import { simulatedPhone } from '../shell/simulated-phone'
import { storage } from '../shell/storage'
import { stubBackend } from '../testing/backend'
import { bindPushClient, initPushClient, saveLaunchLink, listenPushMessages, unbindPushClient } from './push-client'
import { clearAuthStorage, saveLoginData } from './session'

const NOTICES = '/pagesF/message/message'
const waiting = () => storage.get('PUSH_REDIRECT_PATH')
const signIn = () => saveLoginData({ userId: 1, accessToken: 'a' })
const settle = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds)

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterEach(() => {
  clearAuthStorage()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a phone is registered and bound once, again after a refusal and for the next user', async () => {
  let answer: object = {}
  const calls = stubBackend({
    'POST /app-api/member/uni/register': () => answer,
    'POST /app-api/member/uni/bind': () => answer,
    'POST /app-api/member/uni/unbind': { code: 0 },
  })
  const sent = async (act: () => unknown) => {
    calls.length = 0
    await act()
    return calls.map(({ path }) => path.split('/').at(-1))
  }
  const signInAs = async (userId: number) => {
    saveLoginData({ userId, accessToken: 'a' })
    await vi.waitFor(() => expect(storage.get('UNI_PUSH_CLIENT_ID_BOUND')).toBe(simulatedPhone.pushClientId))
  }
  expect(await sent(initPushClient)).toEqual([])
  storage.set('splash_privacy_consent_v1', 1)
  expect(await sent(initPushClient)).toEqual(['register'])
  answer = { code: 0, data: true }
  expect(await sent(() => Promise.all([initPushClient(), initPushClient()]))).toEqual(['register'])
  expect(await sent(() => signInAs(1))).toEqual(['bind'])
  expect(Object.keys(calls[0].body as object)).toHaveLength(14)
  expect(await sent(initPushClient)).toEqual([])
  expect(await sent(unbindPushClient)).toEqual(['unbind'])
  expect(calls[0]).toMatchObject({ query: { pushClientid: simulatedPhone.pushClientId }, body: {} })
  expect(await sent(() => signInAs(2))).toEqual(['bind'])
})

test('a bind that is answered after the sign-out does not count for the next user', async () => {
  let answerBind = (_: object) => {}
  const calls = stubBackend({ 'POST /app-api/member/uni/bind': () => new Promise((resolve) => (answerBind = resolve)) })
  signIn()
  const bound = bindPushClient('phone')
  await vi.waitFor(() => expect(calls).toHaveLength(1))
  clearAuthStorage()
  answerBind({ code: 0 })
  expect(await bound).toBe(false)
  expect(storage.get('UNI_PUSH_CLIENT_ID_BOUND')).toBeUndefined()
})

test.each<[string, unknown, string | undefined]>([
  ['JSON text', { payload: `{"page":"${NOTICES}"}` }, NOTICES],
  ['a record', { payload: { page: NOTICES } }, NOTICES],
  ['the options themselves', { page: NOTICES }, NOTICES],
  ['no page', { payload: { id: 1 } }, undefined],
  ['no JSON', { payload: 'hello' }, undefined],
  ['nothing', null, undefined],
])('what started the app: %s', (_, options, page) => {
  simulatedPhone.launchOptions = options
  saveLaunchLink()
  expect(waiting()).toBe(page)
})

test('a tapped message opens its page in the running app, and waits for a slow start or a sign-in', async () => {
  pageStack.splice(0)
  history.replaceState(null, '', '/')
  void startPages(allPages, { entry: ENTRY_PAGE })
  listenPushMessages()
  const tap = async (type: 'click' | 'receive' = 'click') => {
    simulatedPhone.push({ type, data: { payload: { page: NOTICES } } })
    await settle(300)
  }
  signIn()
  await tap()
  expect(waiting()).toBe(NOTICES)
  await reLaunch(HOME_PAGE)
  clearAuthStorage()
  await tap()
  expect(waiting()).toBe(NOTICES)
  signIn()
  await tap('receive')
  expect(pageStack).toHaveLength(1)
  await tap()
  expect(`/${topPage()?.route}`).toBe(NOTICES)
  expect(waiting()).toBeUndefined()
})
