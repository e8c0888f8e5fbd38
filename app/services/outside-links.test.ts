import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { HOME_PAGE } from '../first-pages'
import { allPages } from '../testing/all-pages'
import { guardNavigation, navigateTo, pageStack, reLaunch, startPages } from '../shell/page-stack'
import { storage } from '../shell/storage'
import { openPendingLinkAfterSplash, savePendingLink, openPendingLink, openLinkInRunningApp } from './outside-links'
import { saveLoginData } from './session'

const MINE = '/pages/profile/profile'
const CHATS = '/pages/chatList/chatList'
const NOTICES = '/pagesF/message/message'

const went: string[] = []
guardNavigation((type, url) => went.push(`${type} ${url}`) > 0)

async function openApp(above: string[] = []) {
  pageStack.splice(0)
  history.replaceState(null, '', '/')
  void startPages(allPages, { entry: HOME_PAGE })
  for (const url of above) await navigateTo(url)
  went.length = 0
}
const settle = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds)

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterEach(async () => {
  vi.useRealTimers()
  await reLaunch(HOME_PAGE)
  await vi.waitFor(() => expect(history.state.position).toBe(0))
})

test.each<[string, string[], string, string[]]>([
  ['a page', [], NOTICES, [`navigateTo ${NOTICES}`]],
  ['a tab', [], `${MINE}?a=1`, [`switchTab ${MINE}?a=1`]],
  ['the chat list, which is no tab', [], CHATS, [`navigateTo ${CHATS}`]],
  ['the page in front', [`${NOTICES}?id=1`], `${NOTICES}?id=1`, []],
  ['the page in front with other values', [`${NOTICES}?id=1`], `${NOTICES}?id=2`, [`redirectTo ${NOTICES}?id=2`]],
  ['no page at all', [], '/nowhere', ['navigateTo /nowhere', 'reLaunch /nowhere']],
])('a link while the app is in use: %s', async (_, above, link, expected) => {
  await openApp(above)
  openLinkInRunningApp(link)
  await settle()
  expect(went).toEqual(expected)
})

test.each<[string, boolean, string, string[]]>([
  ['a page', true, NOTICES, [`switchTab ${HOME_PAGE}`, `navigateTo ${NOTICES}`]],
  ['a tab', true, MINE, [`switchTab ${MINE}`]],
  [
    'anything, signed out',
    false,
    `${MINE}?a=1`,
    ['reLaunch /pages/login/login?redirect=%2Fpages%2Fprofile%2Fprofile%3Fa%3D1'],
  ],
])('the link that waits at the start is taken once: %s', async (_, signedIn, link, expected) => {
  await openApp()
  expect(openPendingLinkAfterSplash()).toBe(false)
  if (signedIn) saveLoginData({ userId: 1, accessToken: 'a' })
  savePendingLink(link)
  expect(openPendingLinkAfterSplash()).toBe(true)
  expect(openPendingLinkAfterSplash()).toBe(false)
  await settle(299)
  expect(went).toEqual(expected.slice(0, 1))
  await settle(1)
  expect(went).toEqual(expected)
})

test('a forgotten link waits for a signed-in user, and starts anew where many pages are open', async () => {
  await openApp(Array(8).fill(CHATS))
  savePendingLink(NOTICES)
  openPendingLink()
  expect(storage.get('PUSH_REDIRECT_PATH')).toBe(NOTICES)
  saveLoginData({ userId: 1, accessToken: 'a' })
  openPendingLink()
  await settle()
  expect(went).toEqual([`reLaunch ${NOTICES}`])
})
