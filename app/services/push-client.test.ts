import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ENTRY_PAGE, HOME_PAGE } from '../first-pages'
import { allPages } from '../testing/all-pages'
import { pageStack, reLaunch, startRouter, topPage } from '../shell/page-stack'
import { simulatedPhone } from '../shell/simulated-phone'
import { storage } from '../shell/storage'
import { stubBackend } from '../testing/backend'
import { bindPushClient, initPushClient, saveLaunchLink, listenPushMessages, unbindPushClient } from './push-client'
import { clearAuthStorage, saveLoginData } from './session'

const NOTICES = '/pagesF/message/message'
const getPendingLink = () => storage.get('PUSH_REDIRECT_PATH')
const signIn = () => saveLoginData({ userId: 1, accessToken: 'a' })
const advanceTime = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds)

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterEach(() => {
  clearAuthStorage()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('registers and binds a phone once, and again after an error or for another user', async () => {
  let answer: object = {}
  const calls = stubBackend({
    'POST /app-api/member/uni/register': () => answer,
    'POST /app-api/member/uni/bind': () => answer,
    'POST /app-api/member/uni/unbind': { code: 0 },
  })
  const getSentRequests = async (act: () => unknown) => {
    calls.length = 0
    await act()
    return calls.map(({ path }) => path.split('/').at(-1))
  }
  const signInAs = async (userId: number) => {
    saveLoginData({ userId, accessToken: 'a' })
    await vi.waitFor(() => expect(storage.get('UNI_PUSH_CLIENT_ID_BOUND')).toBe(simulatedPhone.pushClientId))
  }
  expect(await getSentRequests(initPushClient)).toEqual([])
  storage.set('splash_privacy_consent_v1', 1)
  expect(await getSentRequests(initPushClient)).toEqual(['register'])
  answer = { code: 0, data: true }
  expect(await getSentRequests(() => Promise.all([initPushClient(), initPushClient()]))).toEqual(['register'])
  expect(await getSentRequests(() => signInAs(1))).toEqual(['bind'])
  expect(Object.keys(calls[0].body as object)).toHaveLength(14)
  expect(await getSentRequests(initPushClient)).toEqual([])
  expect(await getSentRequests(unbindPushClient)).toEqual(['unbind'])
  expect(calls[0]).toMatchObject({ query: { pushClientid: simulatedPhone.pushClientId }, body: {} })
  expect(await getSentRequests(() => signInAs(2))).toEqual(['bind'])
})

test('ignores the reply to a bind request that arrives after the sign-out', async () => {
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
  ['an object', { payload: { page: NOTICES } }, NOTICES],
  ['the options themselves', { page: NOTICES }, NOTICES],
  ['no page', { payload: { id: 1 } }, undefined],
  ['invalid JSON', { payload: 'hello' }, undefined],
  ['no launch options', null, undefined],
])('saves the page with which the app was launched: %s', (_, options, page) => {
  simulatedPhone.launchOptions = options
  saveLaunchLink()
  expect(getPendingLink()).toBe(page)
})

test('opens the page of a tapped push message, or stores it until the app has started and the user is signed in', async () => {
  pageStack.splice(0)
  history.replaceState(null, '', '/')
  void startRouter(allPages, { entry: ENTRY_PAGE })
  listenPushMessages()
  const tap = async (type: 'click' | 'receive' = 'click') => {
    simulatedPhone.sendPushMessage({ type, data: { payload: { page: NOTICES } } })
    await advanceTime(300)
  }
  signIn()
  await tap()
  expect(getPendingLink()).toBe(NOTICES)
  await reLaunch(HOME_PAGE)
  clearAuthStorage()
  await tap()
  expect(getPendingLink()).toBe(NOTICES)
  signIn()
  await tap('receive')
  expect(pageStack).toHaveLength(1)
  await tap()
  expect(`/${topPage()?.route}`).toBe(NOTICES)
  expect(getPendingLink()).toBeUndefined()
})
