import { shallowReactive, shallowRef, type Component } from 'vue'
import { isAppInForeground, onAppHide, onAppShow } from './app-life'
import { createListeners } from './listeners'
import { loadCode, loadInBackground } from './load-code'
import { log } from './log'
import * as browserHistory from './browser-history'
import { setSignalHandler, type ShareCard } from './simulated-phone'

export interface PageRoute {
  /** Path without a leading slash. */
  path: string
  title: string
  loadComponent: () => Promise<{ default: Component }>
  /** Index in the tab bar. Only tab pages have one. */
  tab?: number
  /** True if the phone's back key leaves the app on this page. */
  quitOnBack?: boolean
  /** True if the page as a whole does not scroll, because it has scrollable areas of its own. */
  noScroll?: boolean
  /** True if the page does not bounce when the user scrolls past its end. */
  noBounce?: boolean
  /** True if a swipe from the left edge does not close the page. */
  noSwipeBack?: boolean
  /** True if the page rotates with the phone. Other pages stay in portrait format. */
  rotates?: boolean
  /** True if the page gets shorter while the on-screen keyboard is open. */
  keyboardResize?: boolean
  /** Distance from the end of the page, in px, at which `onReachBottom` functions run. Default: 50. */
  reachBottom?: number
  /** Makes the page's texts and pictures smaller on wide screens. */
  unitBase?: WideScreenRule
}

/**
 * On screens wider than `above` px, the unit `rpx` (1/750 of the width) is calculated as if the screen were `width` px
 * wide.
 */
export interface WideScreenRule {
  width: number
  above: number
}

/** Functions that the components of a page have added with `onLoad`, `onShow` and the others in `page.ts`. */
export interface PageHooks {
  onLoad: ((query: Record<string, string>) => void)[]
  onShow: (() => void)[]
  onHide: (() => void)[]
  onUnload: (() => void)[]
  onBackPress: (() => boolean | void)[]
  onReachBottom: (() => void)[]
  onPageScroll: ((position: { scrollTop: number }) => void)[]
  onShareCard: (() => ShareCard)[]
}

export interface OpenPage {
  key: number
  definition: PageRoute
  /** Path without a leading slash. */
  route: string
  /** Path with the query. */
  fullPath: string
  query: Record<string, string>
  hooks: PageHooks
  /** True once the page has been visible. After a reload the pages below the visible one are not rendered yet. */
  isRendered: boolean
  /** True when the page can show its content or an error message. */
  isReady: boolean
  /** True when the `onLoad` functions have run. */
  isLoaded: boolean
  /** True while the page is visible and the app is in the foreground. */
  isShown: boolean
  /** True after the page was closed. */
  isClosed: boolean
}

type NavigateType = 'navigateTo' | 'redirectTo' | 'reLaunch' | 'switchTab'

const MAX_PAGES = 10

const routes = new Map<string, PageRoute>()
/** Fetches the routes that are not in the first file of the app. Undefined when they have been loaded. */
let fetchRemainingRoutes: (() => Promise<PageRoute[]>) | undefined
let homeUrl = ''
let nextKey = 1

/** Open pages, the visible one last. */
export const pageStack = shallowReactive<OpenPage[]>([])
/** Tab pages that are open but hidden, because another tab is selected. They keep their state. */
export const hiddenTabs = shallowReactive<OpenPage[]>([])
/** Animation of the last change of the page stack. */
export const transition = shallowRef<'none' | 'forward' | 'back' | 'fade'>('none')

/** Returns the visible page. */
export const topPage = (): OpenPage | undefined => pageStack[pageStack.length - 1]

/** Calls a function. If it throws, the error is logged and the result is undefined. */
function callAndLogErrors<Args extends unknown[]>(callback: (...args: Args) => unknown, ...args: Args): unknown {
  try {
    return callback(...args)
  } catch (error) {
    log('error', 'shell/page-stack', error)
  }
}

export function runHooks<Args extends unknown[]>(hooks: ((...args: Args) => unknown)[], ...args: Args): void {
  for (const hook of [...hooks]) callAndLogErrors(hook, ...args)
}

function decodeQueryValue(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/**
 * Reads the query of an address. Each value is decoded exactly once. An invalid value stays as it is. If a key occurs
 * several times, its values are joined with commas.
 */
function parseQuery(text: string): Record<string, string> {
  const query = new Map<string, string>()
  for (const pair of text.split('&')) {
    if (!pair) continue
    const [key, ...rest] = pair.split('=')
    const value = decodeQueryValue(rest.join('='))
    query.set(key, query.has(key) ? `${query.get(key)},${value}` : value)
  }
  return Object.fromEntries(query)
}

/** Returns the part of an address before the query. */
export const removeQuery = (url: string): string => url.split('?')[0]

/**
 * Loads the code of a page that the user will probably open next. Errors are ignored, because opening it tries again.
 */
export const preloadPage = (path: string): void =>
  void routes
    .get(path)
    ?.loadComponent()
    .catch(() => {})

/** Turns a relative address such as "../webview/webview" into an absolute one. It is relative to the visible page. */
function resolveUrl(url: string): string {
  if (url.startsWith('/')) return url
  const base = new URL(`/${topPage()?.route ?? ''}`, 'app://pages')
  const target = new URL(removeQuery(url), base)
  return target.pathname + url.slice(removeQuery(url).length)
}

/** Returns the path of an address, without the query and the leading slash. */
const getRoutePath = (url: string): string => removeQuery(resolveUrl(url)).slice(1)

const addRoutes = (newRoutes: PageRoute[]): void => newRoutes.forEach((route) => routes.set(route.path, route))

/** Loads the routes that are not in the first file of the app. Call it again if it fails. */
export async function loadRemainingRoutes(): Promise<void> {
  if (!fetchRemainingRoutes) return
  addRoutes(await fetchRemainingRoutes())
  fetchRemainingRoutes = undefined
}

function createPage(url: string): OpenPage {
  const fullPath = resolveUrl(url)
  const route = getRoutePath(url)
  const definition = routes.get(route)
  // The message contains no query, because queries may contain names and codes.
  if (!definition) throw new Error(`/${route} is not a page of the app`)
  return shallowReactive<OpenPage>({
    key: nextKey++,
    definition,
    route,
    fullPath,
    query: parseQuery(fullPath.split('?').slice(1).join('?')),
    hooks: {
      onLoad: [],
      onShow: [],
      onHide: [],
      onUnload: [],
      onBackPress: [],
      onReachBottom: [],
      onPageScroll: [],
      onShareCard: [],
    },
    isRendered: false,
    isReady: false,
    isLoaded: false,
    isShown: false,
    isClosed: false,
  })
}

function hidePage(page: OpenPage | undefined): void {
  if (!page?.isShown) return
  page.isShown = false
  runHooks(page.hooks.onHide)
}

function showPage(page: OpenPage | undefined): void {
  if (!page) return
  page.isRendered = true
  // If the page is not loaded yet, `runLoadHooks` calls this function again.
  if (!page.isLoaded || page.isShown || !isAppInForeground()) return
  page.isShown = true
  runHooks(page.hooks.onShow)
}

/** Runs the hide and unload hooks of pages that were removed from the page stack. */
function markPagesClosed(pages: OpenPage[]): void {
  for (const page of pages) {
    hidePage(page)
    runHooks(page.hooks.onUnload)
    page.isClosed = true
  }
}

/** `PageFrame` calls this when the page can show its content or an error message. */
export const markPageReady = (page: OpenPage): void => void (page.isReady = true)

/** Runs the load and show hooks of a page. `PageFrame` calls it after the setup of the page's components. */
export function runLoadHooks(page: OpenPage): void {
  if (page.isLoaded || page.isClosed) return
  page.isLoaded = true
  runHooks(page.hooks.onLoad, page.query)
  if (page === topPage()) showPage(page)
}

/**
 * Runs the hide and unload hooks of a page that stays open but loses its component. That happens when the component
 * crashes, or when a developer edits it while `npm run dev` is running. The next component is loaded as usual.
 */
export function runUnloadHooks(page: OpenPage): void {
  if (!page.isLoaded || page.isClosed) return
  hidePage(page)
  runHooks(page.hooks.onUnload)
  page.isLoaded = false
}

onAppShow(() => showPage(topPage()))
onAppHide(() => hidePage(topPage()))
setSignalHandler('shareCard', () => topPage()?.hooks.onShareCard[0]?.())

/** Calls `openOrClosePages`, and then updates the browser history and shows the page on top. */
function changePageStack(animation: typeof transition.value, openOrClosePages: () => void): void {
  transition.value = animation
  openOrClosePages()
  browserHistory.syncHistoryWithPages(pageStack.map(({ fullPath }) => fullPath))
  showPage(topPage())
}

// ---- Navigation --------------------------------------------------------------------------------------------------

/** Returns false to prevent a navigation. */
export type NavigationGuard = (type: NavigateType, url: string) => boolean
const guards: NavigationGuard[] = []

/** Adds a guard that is called before each navigation and can prevent it. */
export const addNavigationGuard = (guard: NavigationGuard): void => void guards.push(guard)

/**
 * Calls `navigate` unless a guard prevents it. The promise then never resolves, so that the caller does not continue.
 */
function navigateIfAllowed(type: NavigateType, url: string, navigate: () => void): Promise<void> {
  if (!guards.every((guard) => guard(type, url))) return new Promise(() => {})
  if (fetchRemainingRoutes && !routes.has(getRoutePath(url))) return loadCode(loadRemainingRoutes).then(navigate)
  return new Promise((resolve) => {
    navigate()
    resolve()
  })
}

function createNonTabPage(url: string): OpenPage {
  const page = createPage(url)
  if (page.definition.tab !== undefined) throw new Error(`/${page.route} is a tab page: use switchTab`)
  return page
}

function putPageOnTop(page: OpenPage): void {
  hidePage(topPage())
  pageStack.push(page)
  // Closes the oldest page above the first one. So "back" still leads through the latest pages and then to the first.
  if (pageStack.length > MAX_PAGES) markPagesClosed(pageStack.splice(1, 1))
}

/** Opens a page without calling the guards. A guard can use it to open another page instead. */
export function openPageUnguarded(url: string): void {
  const page = createNonTabPage(url)
  changePageStack('forward', () => putPageOnTop(page))
}

/** Opens a page above the visible one. */
export const navigateTo = (url: string): Promise<void> =>
  navigateIfAllowed('navigateTo', url, () => openPageUnguarded(url))

function replaceTopPage(url: string): void {
  const page = createNonTabPage(url)
  changePageStack('fade', () => markPagesClosed(pageStack.splice(-1, 1, page)))
}

/** Replaces the visible page by another one. */
export const redirectTo = (url: string): Promise<void> =>
  navigateIfAllowed('redirectTo', url, () => replaceTopPage(url))

function replaceAllPages(url: string, animation: 'fade' | 'none'): void {
  const page = createPage(url)
  function replacePages() {
    markPagesClosed(hiddenTabs.splice(0))
    markPagesClosed(pageStack.splice(0, pageStack.length, page))
  }
  changePageStack(animation, replacePages)
}

/** Closes all pages and opens one page. Without an animation the page accepts taps at once. */
export const reLaunch = (url: string, animation: 'fade' | 'none' = 'fade'): Promise<void> =>
  navigateIfAllowed('reLaunch', url, () => replaceAllPages(url, animation))

function showTabPage(route: string): void {
  if (routes.get(route)?.tab === undefined) throw new Error(`/${route} is not a tab page`)
  const [bottomPage, ...pagesAbove] = pageStack
  const isAlreadyOpen = bottomPage?.route === route
  const hiddenTab = hiddenTabs.find((page) => page.route === route)
  const tabPage = isAlreadyOpen ? bottomPage : (hiddenTab ?? createPage(`/${route}`))

  function replacePagesByTabPage() {
    markPagesClosed(pagesAbove)
    if (!isAlreadyOpen && bottomPage) {
      if (bottomPage.definition.tab === undefined) markPagesClosed([bottomPage])
      else {
        hidePage(bottomPage)
        hiddenTabs.push(bottomPage)
      }
    }
    if (hiddenTab) hiddenTabs.splice(hiddenTabs.indexOf(hiddenTab), 1)
    pageStack.splice(0, pageStack.length, tabPage)
  }
  changePageStack(pagesAbove.length ? 'back' : 'none', replacePagesByTabPage)
}

/** Shows a tab page and closes all pages above the tabs. The query of the address is ignored. */
export const switchTab = (url: string): Promise<void> =>
  navigateIfAllowed('switchTab', url, () => showTabPage(getRoutePath(url)))

/** Returns true if it has handled "back", so that no page is closed. */
export type BackInterceptor = () => boolean
const backInterceptors: BackInterceptor[] = []

/**
 * Adds a function that runs before "back" closes a page, and can prevent that. The latest one runs first. Call the
 * returned function to remove it.
 */
export function interceptBack(interceptor: BackInterceptor): () => void {
  backInterceptors.unshift(interceptor)
  return () => {
    const index = backInterceptors.indexOf(interceptor)
    if (index >= 0) backInterceptors.splice(index, 1)
  }
}

/** Closes a number of pages from the top, but never the lowest page. */
function closeTopPages(count: number): void {
  changePageStack('back', () => markPagesClosed(pageStack.splice(Math.max(1, pageStack.length - count))))
}

/** Goes back by `delta` pages. Rejects if only one page is open. */
export async function navigateBack(delta = 1): Promise<void> {
  if (backInterceptors.some((intercept) => intercept())) return
  if (pageStack.length <= 1) throw new Error('there is no page to go back to')
  closeTopPages(delta)
}

/** Goes back by one page, or opens the home page if only one page is open. */
export const leavePage = (): Promise<void> => (pageStack.length > 1 ? navigateBack() : reLaunch(homeUrl))

/** Goes back to an open page with the same path, whatever its query. If there is none, it opens the address. */
export async function goBackOrOpen(url: string): Promise<void> {
  const index = pageStack.findLastIndex(({ route }) => route === getRoutePath(url))
  if (index < 0) return navigateTo(url)
  if (pageStack[index] !== topPage()) return navigateBack(pageStack.length - 1 - index)
}

const leftPageListeners = createListeners('shell/page-stack')
/**
 * Adds a listener that runs when a page has finished its work, such as saving, after the user has left it. The visible
 * page may show the changed data and can then load it again.
 */
export const onLeftPageFinished = leftPageListeners.add

/**
 * Closes a page that has finished its work, after `delayMs`, so that the user can read a toast such as "Saved". Closes
 * no other page if the user has already left this one. If it is the only open page, the home page replaces it.
 */
export async function closePage(page: OpenPage, delayMs = 0): Promise<void> {
  if (delayMs) await new Promise((resolve) => setTimeout(resolve, delayMs))
  const index = pageStack.indexOf(page)
  if (index < 0) return leftPageListeners.notify()
  if (pageStack.length === 1) return reLaunch(homeUrl)
  changePageStack(page === topPage() ? 'back' : 'none', () => markPagesClosed(pageStack.splice(index, 1)))
}

/**
 * Whether the phone's back key or gesture may close the visible page. Runs the functions of `interceptBack` and
 * `onBackPress`, which can prevent it.
 */
const mayGoBack = (): boolean =>
  !backInterceptors.some((intercept) => callAndLogErrors(intercept)) &&
  !topPage()?.hooks.onBackPress.some((hook) => callAndLogErrors(hook) === true)

/** Closes the visible page after a swipe from the left edge, unless the page prevents it. */
export function closePageAfterSwipe(): void {
  if (pageStack.length > 1 && mayGoBack()) closeTopPages(1)
}

// ---- Start -------------------------------------------------------------------------------------------------------

interface RouterOptions {
  /** Address of the page that opens if the address bar names none. */
  entry: string
  /** Address of the page that opens on "back" if only one page is open. On this page, "back" leaves the app. */
  home?: string
  /** Fetches the routes that are not in `firstRoutes`. */
  fetchMoreRoutes?: () => Promise<PageRoute[]>
}

/**
 * Opens the first page, without calling the guards. It is the page in the address bar, for example after a tap on a
 * link in another app, or else the entry page. After a reload all pages open again that were open before.
 */
export async function startRouter(firstRoutes: PageRoute[], { entry, home = entry, fetchMoreRoutes }: RouterOptions) {
  routes.clear()
  addRoutes(firstRoutes)
  fetchRemainingRoutes = fetchMoreRoutes
  homeUrl = home
  const isKnownPage = (url: string) => routes.has(getRoutePath(url))
  const wantedUrls = browserHistory.watchBrowserHistory({
    onBackOrForward(position) {
      const top = pageStack.length - 1
      // Undoes the "forward" button, which phones don't have.
      if (position >= top || !mayGoBack()) browserHistory.restoreHistoryPosition(top)
      else if (position >= 0) closeTopPages(top - position)
      else if (topPage()?.definition.quitOnBack) browserHistory.minimizeAppAfterHistoryChanges()
      else {
        browserHistory.restoreHistoryPosition(top)
        void reLaunch(homeUrl)
      }
    },
  })
  // Errors are ignored: without a network the app opens a page that it knows.
  if (wantedUrls.some((url) => getRoutePath(url) && !isKnownPage(url)))
    await loadInBackground(loadRemainingRoutes).catch(() => {})
  const knownUrls = wantedUrls.filter(isKnownPage)
  changePageStack('none', () => pageStack.push(...(knownUrls.length ? knownUrls : [entry]).map(createPage)))
}
