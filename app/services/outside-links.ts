import { ENTRY_PAGE, HOME_PAGE, MINE_PAGE, SIGN_IN_PAGE } from '../first-pages'
import { log } from '../shell/log'
import { showToast } from '../shell/overlays'
import { navigateTo, pageStack, removeQuery, redirectTo, reLaunch, switchTab, topPage } from '../shell/page-stack'
import { storage } from '../shell/storage'
import { fillPath } from './fill-path'
import { getAccessToken } from './session'

/**
 * Storage key of the pending link: the path of a page that a push message or a link from outside wants to open. The
 * path is stored until the app is ready to open it, and removed when it is read, so that the page is opened only once.
 */
const PENDING_LINK = 'PUSH_REDIRECT_PATH'

type OpenPage = (url: string) => Promise<void>

export const savePendingLink = (path: string): void => void storage.trySet(PENDING_LINK, path)

function popPendingLink(): string {
  const path = storage.get(PENDING_LINK)
  storage.remove(PENDING_LINK)
  return typeof path === 'string' ? path : ''
}

const isTabPath = (path: string) => [HOME_PAGE, MINE_PAGE].includes(removeQuery(path))
function showLinkError(error: unknown): void {
  log('warn', 'services/outside-links', error)
  // The link may lead to a page that this version of the app doesn't have yet.
  showToast({ title: '页面打不开，请检查网络或更新 App', duration: 2500 })
}
const withRelaunchFallback =
  (openPage: OpenPage): OpenPage =>
  (path) =>
    openPage(path).catch(() => reLaunch(path))

/** Opens the page of a link. For a tab, the query is ignored. Shows a toast if that fails, and never rejects. */
export const openLink = (path: string, openPage: OpenPage = navigateTo): Promise<void> =>
  (isTabPath(path) ? switchTab : openPage)(path).catch(showLinkError)

/** Opens a link while the app is running. Does nothing if its page is already shown. */
export function openLinkInRunningApp(path: string): void {
  const top = topPage()
  const isInFront = `/${top?.route}` === removeQuery(path)
  if (isInFront && top?.fullPath === path) return
  void openLink(path, withRelaunchFallback(isInFront ? redirectTo : navigateTo))
}

/** Opens the home tab and then the link, so that the back button leads to the home tab. */
export function openHomeThenLink(path: string): void {
  const openLinkAfter = (milliseconds: number) => void setTimeout(() => void openLink(path), milliseconds)
  if (isTabPath(path)) void openLink(path)
  else {
    switchTab(HOME_PAGE)
      .then(
        () => openLinkAfter(300),
        () => reLaunch(HOME_PAGE).then(() => openLinkAfter(500)),
      )
      .catch(showLinkError)
  }
}

/**
 * Called by the splash page when it closes: opens the pending link, after the sign-in page if necessary. Returns false
 * if there is no pending link.
 */
export function openPendingLinkAfterSplash(): boolean {
  const path = popPendingLink()
  if (!path) return false
  if (getAccessToken()) openHomeThenLink(path)
  else reLaunch(fillPath(SIGN_IN_PAGE, { redirect: path })).catch(showLinkError)
  return true
}

/**
 * Returns and removes the pending link. Returns "" while the splash page is open: it opens the link itself, and would
 * close a page that was opened before.
 */
export function popPendingLinkIfAppIsReady(): string {
  const isStarting = pageStack.some(({ route }) => `/${route}` === ENTRY_PAGE)
  return getAccessToken() && !isStarting ? popPendingLink() : ''
}

/** Opens the pending link if the app was started without the splash page. */
export function openPendingLink(): void {
  const path = popPendingLinkIfAppIsReady()
  if (path) void openLink(path, pageStack.length >= 9 ? reLaunch : withRelaunchFallback(navigateTo))
}
