import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { HOME_PAGE } from '../first-pages'
import { allPages } from '../testing/all-pages'
import { addNavigationGuard, navigateTo, pageStack, reLaunch, startRouter } from '../shell/page-stack'
import { storage } from '../shell/storage'
import { openPendingLinkAfterSplash, savePendingLink, openPendingLink, openLinkInRunningApp } from './outside-links'
import { saveLoginData } from './session'

const MINE = '/pages/profile/profile'
const CHATS = '/pages/chatList/chatList'
const NOTICES = '/pagesF/message/message'

const navigations: string[] = []
addNavigationGuard((type, url) => navigations.push(`${type} ${url}`) > 0)

async function openApp(above: string[] = []) {
  pageStack.splice(0)
  history.replaceState(null, '', '/')
  void startRouter(allPages, { entry: HOME_PAGE })
  for (const url of above) await navigateTo(url)
  navigations.length = 0
}
const advanceTime = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds)

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterEach(async () => {
  vi.useRealTimers()
  await reLaunch(HOME_PAGE)
  await vi.waitFor(() => expect(history.state.position).toBe(0))
})

test.each<[string, string[], string, string[]]>([
  ['a page', [], NOTICES, [`navigateTo ${NOTICES}`]],
  ['a tab', [], `${MINE}?a=1`, [`switchTab ${MINE}?a=1`]],
  ['the chat list, which is not a tab', [], CHATS, [`navigateTo ${CHATS}`]],
  ['the current page', [`${NOTICES}?id=1`], `${NOTICES}?id=1`, []],
  ['the current page with another query', [`${NOTICES}?id=1`], `${NOTICES}?id=2`, [`redirectTo ${NOTICES}?id=2`]],
  ['an unknown page', [], '/nowhere', ['navigateTo /nowhere', 'reLaunch /nowhere']],
])('opens a link while the app is running: %s', async (_, above, link, expected) => {
  await openApp(above)
  openLinkInRunningApp(link)
  await advanceTime()
  expect(navigations).toEqual(expected)
})

test.each<[string, boolean, string, string[]]>([
  ['a page', true, NOTICES, [`switchTab ${HOME_PAGE}`, `navigateTo ${NOTICES}`]],
  ['a tab', true, MINE, [`switchTab ${MINE}`]],
  [
    'the sign-in page first',
    false,
    `${MINE}?a=1`,
    ['reLaunch /pages/login/login?redirect=%2Fpages%2Fprofile%2Fprofile%3Fa%3D1'],
  ],
])('opens the pending link once after the splash page: %s', async (_, signedIn, link, expected) => {
  await openApp()
  expect(openPendingLinkAfterSplash()).toBe(false)
  if (signedIn) saveLoginData({ userId: 1, accessToken: 'a' })
  savePendingLink(link)
  expect(openPendingLinkAfterSplash()).toBe(true)
  expect(openPendingLinkAfterSplash()).toBe(false)
  await advanceTime(299)
  expect(navigations).toEqual(expected.slice(0, 1))
  await advanceTime(1)
  expect(navigations).toEqual(expected)
})

test('opens a pending link only for a signed-in user, and closes the other pages if many are open', async () => {
  await openApp(Array(8).fill(CHATS))
  savePendingLink(NOTICES)
  openPendingLink()
  expect(storage.get('PUSH_REDIRECT_PATH')).toBe(NOTICES)
  saveLoginData({ userId: 1, accessToken: 'a' })
  openPendingLink()
  await advanceTime()
  expect(navigations).toEqual([`reLaunch ${NOTICES}`])
})
