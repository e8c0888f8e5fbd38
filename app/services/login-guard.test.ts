import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { HOME_PAGE } from '../first-pages'
import { allPages } from '../testing/all-pages'
import { overlays } from '../shell/overlays'
import { navigateTo, pageStack, reLaunch, startRouter, switchTab, topPage } from '../shell/page-stack'
import { stubBackend } from '../testing/backend'
import { requireLoginForFirstPage, needsLogin, startLoginGuard } from './login-guard'
import { clearAuthStorage, saveLoginData } from './session'
import { activateTracker, flushTrackQueue } from './tracker'

const DEVICES = '/pagesC/device/my-devices/my-devices'
const SPACES = '/pagesD/space/my-space/my-space'
const SIGN_IN = 'pages/login/login'
const INVITATION = '/pagesE/share/share-receive/share-receive'
const openRoutes = () => pageStack.map(({ route }) => route)
const advanceTime = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

startLoginGuard()
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  pageStack.splice(0)
  history.replaceState(null, '', '/')
  void startRouter(allPages, { entry: HOME_PAGE })
})
afterEach(async () => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  clearAuthStorage()
  await reLaunch(HOME_PAGE)
  await vi.waitFor(() => expect(history.state.position).toBe(0))
})

test('62 pages need a signed-in user', () => {
  expect(allPages.filter(({ path }) => needsLogin(`/${path}`))).toHaveLength(62)
})

test.each([
  ['/pagesB/user/settings/settings', false],
  ['/pagesB/user/visitor-profile/visitor-profile', false],
  ['/pagesE/community/detail', false],
  ['/pagesE/community/publish-article', true],
  ['/pagesB/webview/webview?url=/pagesC/device/', false],
  ['/pagesD/pet/pet-info/pet-info?from=/pages/index/index', true],
  ['../webview/webview', false],
])('%s needs a signed-in user: %s', (url, expected) => expect(needsLogin(url)).toBe(expected))

test('opens one sign-in page if several pages are refused at once, and never settles their promises', async () => {
  const onSettled = vi.fn()
  void navigateTo(DEVICES).then(onSettled, onSettled)
  await advanceTime(100)
  void navigateTo(DEVICES).then(onSettled, onSettled)
  expect(overlays.toast?.title).toBe('请先登录')
  await advanceTime(200)
  expect(openRoutes()).toEqual(['pages/index/index', SIGN_IN])
  // The sign-in page continues to the refused page.
  expect(topPage()?.query).toEqual({ redirect: DEVICES })
  await advanceTime(600)
  void navigateTo(DEVICES).then(onSettled, onSettled)
  await advanceTime(300)
  expect(openRoutes()).toEqual(['pages/index/index', SIGN_IN, SIGN_IN])
  expect(onSettled).not.toHaveBeenCalled()
})

test('opens an invitation without a signed-in user, and keeps its share code', async () => {
  await navigateTo(`${INVITATION}?shareCode=a%2Fb`)
  expect(topPage()?.query).toEqual({ shareCode: 'a/b' })
})

test.each([
  [false, `${SPACES}?id=1`, `/${SIGN_IN}?redirect=${encodeURIComponent(`${SPACES}?id=1`)}`],
  [true, `${SPACES}?id=1`, `${SPACES}?id=1`],
  [false, HOME_PAGE, HOME_PAGE],
  [false, `${INVITATION}?shareCode=a`, `${INVITATION}?shareCode=a`],
])('with a signed-in user: %s, a link from outside to %s opens %s', (isSignedIn, link, opened) => {
  if (isSignedIn) saveLoginData({ userId: 1, accessToken: 'a' })
  pageStack.splice(0)
  history.replaceState(null, '', link)
  void startRouter(allPages, { entry: HOME_PAGE })
  requireLoginForFirstPage()
  expect(pageStack.map(({ fullPath }) => fullPath)).toEqual([opened])
})

test('opens all pages for a signed-in user, and tracks them without personal data', async () => {
  saveLoginData({ userId: 1, accessToken: 'a' })
  const calls = stubBackend({ 'POST /app-api/system/user-track/send': { code: 0 } })
  activateTracker()
  await navigateTo(`${DEVICES}?id=1&data=小林&shareCode=s1`)
  await navigateTo('/pages/login/login?redirect=%2Fpages%2Fa%3FshareCode%3Ds1&b=2')
  await switchTab('/pages/profile/profile')
  expect(topPage()?.route).toBe('pages/profile/profile')
  await flushTrackQueue()
  const events = calls.map(({ body }) => body as { eventName: string; eventData: { to_page: string } })
  expect(events.map(({ eventName, eventData }) => [eventName, eventData.to_page])).toEqual([
    ['页面跳转', `${DEVICES}?id=1&data=&shareCode=`],
    ['页面跳转', '/pages/login/login?redirect=%2Fpages%2Fa&b=2'],
    ['Tab切换', '/pages/profile/profile'],
  ])
})
