import { ENTRY_PAGE, HOME_PAGE, MINE_PAGE, SIGN_IN_PAGE } from '../first-pages'
import { log } from '../shell/log'
import { showToast } from '../shell/overlays'
import { navigateTo, pageStack, pathOf, redirectTo, reLaunch, switchTab, topPage } from '../shell/page-stack'
import { storage } from '../shell/storage'
import { fillPath } from './fill-path'
import { getAccessToken } from './session'

/**
 * Pages that somebody outside the app asks for, by a push message or a link. One may wait in the storage until the app
 * can open it; whoever comes first takes it.
 */
const WAITING = 'PUSH_REDIRECT_PATH'

type Opener = (url: string) => Promise<void>

export const keepLink = (path: string): void => void storage.trySet(WAITING, path)

function takeLink(): string {
  const path = storage.get(WAITING)
  storage.remove(WAITING)
  return typeof path === 'string' ? path : ''
}

const isTab = (path: string) => [HOME_PAGE, MINE_PAGE].includes(pathOf(path))
function complain(error: unknown): void {
  log('warn', 'services/outside-links', error)
  // It may be a page that only newer versions have.
  showToast({ title: '页面打不开，请检查网络或更新 App', duration: 2500 })
}
const orRelaunch =
  (open: Opener): Opener =>
  (path) =>
    open(path).catch(() => reLaunch(path))

/** Opens a page that the app did not choose itself: a tab is switched to, without its query. Never rejects. */
export const openLink = (path: string, open: Opener = navigateTo): Promise<void> =>
  (isTab(path) ? switchTab : open)(path).catch(complain)

/** Opens a link while the app is in use; a page that is already in front is not opened twice. */
export function openLinkInUse(path: string): void {
  const top = topPage()
  const isInFront = `/${top?.route}` === pathOf(path)
  if (isInFront && top?.fullPath === path) return
  void openLink(path, orRelaunch(isInFront ? redirectTo : navigateTo))
}

/** The way back from a link that starts the app leads to the home tab. */
export function openLinkOverHome(path: string): void {
  const openIn = (wait: number) => void setTimeout(() => void openLink(path), wait)
  if (isTab(path)) void openLink(path)
  else {
    switchTab(HOME_PAGE)
      .then(
        () => openIn(300),
        () => reLaunch(HOME_PAGE).then(() => openIn(500)),
      )
      .catch(complain)
  }
}

/** The splash page's turn at the waiting link; who is signed out signs in first. False when none waits. */
export function handOffLink(): boolean {
  const path = takeLink()
  if (!path) return false
  if (getAccessToken()) openLinkOverHome(path)
  else reLaunch(fillPath(SIGN_IN_PAGE, { redirect: path })).catch(complain)
  return true
}

/**
 * The waiting link, for whoever opens it in the running app. While the splash page stands, the link is left to it: it
 * closes whatever lies there when it goes.
 */
export function takeLinkInUse(): string {
  const isStarting = pageStack.some(({ route }) => `/${route}` === ENTRY_PAGE)
  return getAccessToken() && !isStarting ? takeLink() : ''
}

/** Opens what still waits when the app did not start with the splash page. */
export function openForgottenLink(): void {
  const path = takeLinkInUse()
  if (path) void openLink(path, pageStack.length >= 9 ? reLaunch : orRelaunch(navigateTo))
}
