import { shallowReactive, shallowRef, type Component } from 'vue'
import { isAppInForeground, onAppHide, onAppShow } from './app-life'
import { createListeners } from './listeners'
import { loadCode, loadUnbidden } from './load-code'
import { log } from './log'
import * as browserHistory from './browser-history'
import { receiveSignal, type ShareCard } from './simulated-phone'

export interface PageRoute {
  /** Path without a leading slash. */
  path: string
  title: string
  page: () => Promise<{ default: Component }>
  /** Place in the tab bar. */
  tab?: number
  /** The phone's back key leaves the app here. */
  quitOnBack?: boolean
  /** The page itself does not scroll; its own areas do. */
  noScroll?: boolean
  noBounce?: boolean
  noSwipeBack?: boolean
  /** Follows the phone when it is turned; every other page stays upright. */
  rotates?: boolean
  keyboardResize?: boolean
  /** px before the end at which the end counts as reached. */
  reachBottom?: number
  /** On screens wider than `above` px, lengths are computed as if the screen were `width` px wide. */
  unitBase?: { width: number; above: number }
}

export interface PageHooks {
  load: ((query: Record<string, string>) => void)[]
  show: (() => void)[]
  hide: (() => void)[]
  unload: (() => void)[]
  backPress: (() => boolean | void)[]
  reachBottom: (() => void)[]
  pageScroll: ((position: { scrollTop: number }) => void)[]
  shareCard: (() => ShareCard)[]
}

export interface OpenPage {
  key: number
  definition: PageRoute
  /** Path without a leading slash. */
  route: string
  /** Path with its query, as it was opened. */
  fullPath: string
  query: Record<string, string>
  hooks: PageHooks
  /** It has been in front, so it has a screen. Pages restored after a reload wait until they are needed. */
  awake: boolean
  /** There is something to see: its content, or why it has none. */
  drawn: boolean
  loaded: boolean
  shown: boolean
  gone: boolean
}

type NavigateType = 'navigateTo' | 'redirectTo' | 'reLaunch' | 'switchTab'

const MOST_PAGES = 10

const routes = new Map<string, PageRoute>()
/** Answers the pages that did not come with the first file. */
let fetchMoreRoutes: (() => Promise<PageRoute[]>) | undefined
let home = ''
let nextKey = 1

/** Open pages, the visible one last. */
export const pageStack = shallowReactive<OpenPage[]>([])
/** Tab pages that were left for another tab; they keep their state. */
export const parkedTabs = shallowReactive<OpenPage[]>([])
/** How the last change of the stack moves the screen. */
export const transition = shallowRef<'none' | 'forward' | 'back' | 'fade'>('none')

export const topPage = (): OpenPage | undefined => pageStack[pageStack.length - 1]

/** One hook that fails keeps neither the next nor the app from going on. */
function attempt<Args extends unknown[]>(hook: (...args: Args) => unknown, ...args: Args): unknown {
  try {
    return hook(...args)
  } catch (error) {
    log('error', 'shell/page-stack', error)
  }
}

export function run<Args extends unknown[]>(hooks: ((...args: Args) => unknown)[], ...args: Args): void {
  for (const hook of [...hooks]) attempt(hook, ...args)
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/**
 * Decodes each value exactly once; one that does not decode arrives as it came. A key that stands there several times
 * is a list, and arrives as one text with commas.
 */
function parseQuery(text: string): Record<string, string> {
  const query = new Map<string, string>()
  for (const pair of text.split('&')) {
    if (!pair) continue
    const [key, ...rest] = pair.split('=')
    const value = decode(rest.join('='))
    query.set(key, query.has(key) ? `${query.get(key)},${value}` : value)
  }
  return Object.fromEntries(query)
}

/** The part of an address before its query. */
export const pathOf = (url: string): string => url.split('?')[0]

/** Fetches the code of a page that is likely to be the next; where that fails, its opening tries again. */
export const preparePage = (path: string): void =>
  void routes
    .get(path)
    ?.page()
    .catch(() => {})

/** Resolves an address such as "../webview/webview" against the page in front. */
function resolve(url: string): string {
  if (url.startsWith('/')) return url
  const base = new URL(`/${topPage()?.route ?? ''}`, 'app://pages')
  const target = new URL(pathOf(url), base)
  return target.pathname + url.slice(pathOf(url).length)
}

const routeOf = (url: string): string => pathOf(resolve(url)).slice(1)

const addRoutes = (table: PageRoute[]): void => table.forEach((route) => routes.set(route.path, route))

/** Gets the pages that did not come with the first file. Where that fails, the next one who needs them tries again. */
export async function completeRoutes(): Promise<void> {
  if (!fetchMoreRoutes) return
  addRoutes(await fetchMoreRoutes())
  fetchMoreRoutes = undefined
}

function makePage(url: string): OpenPage {
  const fullPath = resolve(url)
  const route = routeOf(url)
  const definition = routes.get(route)
  // Queries may name people and codes: no error quotes them.
  if (!definition) throw new Error(`/${route} is not a page of the app`)
  return shallowReactive<OpenPage>({
    key: nextKey++,
    definition,
    route,
    fullPath,
    query: parseQuery(fullPath.split('?').slice(1).join('?')),
    hooks: {
      load: [],
      show: [],
      hide: [],
      unload: [],
      backPress: [],
      reachBottom: [],
      pageScroll: [],
      shareCard: [],
    },
    awake: false,
    drawn: false,
    loaded: false,
    shown: false,
    gone: false,
  })
}

function hide(page: OpenPage | undefined): void {
  if (!page?.shown) return
  page.shown = false
  run(page.hooks.hide)
}

function show(page: OpenPage | undefined): void {
  if (!page) return
  page.awake = true
  // A page that has not finished its set-up shows itself as soon as it has.
  if (!page.loaded || page.shown || !isAppInForeground()) return
  page.shown = true
  run(page.hooks.show)
}

function close(pages: OpenPage[]): void {
  for (const page of pages) {
    hide(page)
    run(page.hooks.unload)
    page.gone = true
  }
}

/** Called by the page's frame when it has something to show. */
export const pageDrawn = (page: OpenPage): void => void (page.drawn = true)

/** Called by the page's frame when the page's set-up is done: load, then show. */
export function startPage(page: OpenPage): void {
  if (page.loaded || page.gone) return
  page.loaded = true
  run(page.hooks.load, page.query)
  if (page === topPage()) show(page)
}

/**
 * Called by the page's frame when the page's component goes before the page does: it crashed, or an edit during
 * `npm run dev` replaces it. Whatever follows it starts like any other.
 */
export function stopPage(page: OpenPage): void {
  if (!page.loaded || page.gone) return
  hide(page)
  run(page.hooks.unload)
  page.loaded = false
}

onAppShow(() => show(topPage()))
onAppHide(() => hide(topPage()))
receiveSignal('shareCard', () => topPage()?.hooks.shareCard[0]?.())

function changeStack(how: typeof transition.value, change: () => void): void {
  transition.value = how
  change()
  browserHistory.follow(pageStack.map(({ fullPath }) => fullPath))
  show(topPage())
}

// ---- Navigation as the app uses it -------------------------------------------------------------------------------

/** Answers false to stop the call. */
export type NavigationGuard = (type: NavigateType, url: string) => boolean
const guards: NavigationGuard[] = []

/** Every later navigation of the app asks this guard first. */
export const guardNavigation = (guard: NavigationGuard): void => void guards.push(guard)

/** A call that a guard stopped never settles, so that its caller does not go on. */
function guarded(type: NavigateType, url: string, go: () => void): Promise<void> {
  if (!guards.every((guard) => guard(type, url))) return new Promise(() => {})
  if (fetchMoreRoutes && !routes.has(routeOf(url))) return loadCode(completeRoutes).then(go)
  return new Promise((done) => {
    go()
    done()
  })
}

function makeOrdinaryPage(url: string): OpenPage {
  const page = makePage(url)
  if (page.definition.tab !== undefined) throw new Error(`/${page.route} is a tab page: use switchTab`)
  return page
}

/** Opens a page past the guards; for the guards themselves. */
export function openPage(url: string): void {
  const page = makeOrdinaryPage(url)
  changeStack('forward', () => {
    hide(topPage())
    pageStack.push(page)
    // Whoever strolls on and on finds back through the newest ones, and from there to where the way began.
    if (pageStack.length > MOST_PAGES) close(pageStack.splice(1, 1))
  })
}

/** Opens a page on top of the others. */
export const navigateTo = (url: string): Promise<void> => guarded('navigateTo', url, () => openPage(url))

/** Opens a page in place of the one in front. */
export const redirectTo = (url: string): Promise<void> =>
  guarded('redirectTo', url, () => {
    const page = makeOrdinaryPage(url)
    changeStack('fade', () => close(pageStack.splice(-1, 1, page)))
  })

/** Closes everything and opens one page, which fades in; with 'none' it is there, and takes taps, at once. */
export const reLaunch = (url: string, how: 'fade' | 'none' = 'fade'): Promise<void> =>
  guarded('reLaunch', url, () => {
    const page = makePage(url)
    changeStack(how, () => {
      close(parkedTabs.splice(0))
      close(pageStack.splice(0, pageStack.length, page))
    })
  })

/** Shows a tab and closes the pages above it. A query is dropped. */
export const switchTab = (url: string): Promise<void> =>
  guarded('switchTab', url, () => {
    const route = routeOf(url)
    if (routes.get(route)?.tab === undefined) throw new Error(`/${route} is not a tab page`)
    const [bottom, ...above] = pageStack
    const staying = bottom?.route === route
    const parked = parkedTabs.find((page) => page.route === route)
    const page = staying ? bottom : (parked ?? makePage(`/${route}`))
    changeStack(above.length ? 'back' : 'none', () => {
      close(above)
      if (!staying && bottom) {
        if (bottom.definition.tab === undefined) close([bottom])
        else {
          hide(bottom)
          parkedTabs.push(bottom)
        }
      }
      if (parked) parkedTabs.splice(parkedTabs.indexOf(parked), 1)
      pageStack.splice(0, pageStack.length, page)
    })
  })

/** Answers true when the back was used up. */
export type BackInterceptor = () => boolean
const interceptors: BackInterceptor[] = []

/** Catches every "back", newest interceptor first, until the returned function is called. */
export function interceptBack(interceptor: BackInterceptor): () => void {
  interceptors.unshift(interceptor)
  return () => {
    const place = interceptors.indexOf(interceptor)
    if (place >= 0) interceptors.splice(place, 1)
  }
}

/** The page at the bottom stays. */
function closeTop(count: number): void {
  changeStack('back', () => close(pageStack.splice(Math.max(1, pageStack.length - count))))
}

/** Goes back; rejects when there is no page to go back to. */
export async function navigateBack(delta = 1): Promise<void> {
  if (interceptors.some((intercept) => intercept())) return
  if (pageStack.length <= 1) throw new Error('there is no page to go back to')
  closeTop(delta)
}

/** One page back; from a page that stands alone, home. */
export const leavePage = (): Promise<void> => (pageStack.length > 1 ? navigateBack() : reLaunch(home))

/** Goes back to a page that is open beneath, whatever its query; only where there is none it opens the address. */
export async function returnOrOpen(url: string): Promise<void> {
  const place = pageStack.findLastIndex(({ route }) => route === routeOf(url))
  if (place < 0) return navigateTo(url)
  if (pageStack[place] !== topPage()) return navigateBack(pageStack.length - 1 - place)
}

const lateEnds = createListeners('shell/page-stack')
/** Hears when a page that the user had already left is done: what it has saved may be on show. */
export const onLateEnd = lateEnds.add

/**
 * Closes this very page once the user has had `wait` ms to read why: "saved", then back. Whoever has left it by then
 * stays where they are, and a second call closes no more than the first. A page that stands alone gives way to home.
 */
export async function closePage(page: OpenPage, wait = 0): Promise<void> {
  if (wait) await new Promise((done) => setTimeout(done, wait))
  const place = pageStack.indexOf(page)
  if (place < 0) return lateEnds.notify()
  if (pageStack.length === 1) return reLaunch(home)
  changeStack(page === topPage() ? 'back' : 'none', () => close(pageStack.splice(place, 1)))
}

/** Asks all who may use up the phone's own back: what lies on top answers first. */
const mayLeave = (): boolean =>
  !interceptors.some((intercept) => attempt(intercept)) &&
  !topPage()?.hooks.backPress.some((hook) => attempt(hook) === true)

/** The phone's back gesture. */
export function swipeBack(): void {
  if (pageStack.length > 1 && mayLeave()) closeTop(1)
}

// ---- Start -------------------------------------------------------------------------------------------------------

interface FirstPages {
  /** Opens where the address names no page. */
  entry: string
  /** From a page that stands alone "back" leads here, from here out of the app. */
  home?: string
  /** Fetches the pages that are not in the first table. */
  moreRoutes?: () => Promise<PageRoute[]>
}

/**
 * Opens the first page: the one that the address names (a link from outside, past all guards), the pages that were
 * open before a reload, or the entry page.
 */
export async function startPages(table: PageRoute[], { entry, home: homePage = entry, moreRoutes }: FirstPages) {
  routes.clear()
  addRoutes(table)
  fetchMoreRoutes = moreRoutes
  home = homePage
  const isKnown = (url: string) => routes.has(routeOf(url))
  const wanted = browserHistory.start({
    moved(position) {
      const top = pageStack.length - 1
      // There is no way forward on a phone.
      if (position >= top || !mayLeave()) browserHistory.restore(top)
      else if (position >= 0) closeTop(top - position)
      else if (topPage()?.definition.quitOnBack) browserHistory.leave()
      else {
        browserHistory.restore(top)
        void reLaunch(home)
      }
    },
  })
  // Without a network the app opens with the pages that it has.
  if (wanted.some((url) => routeOf(url) && !isKnown(url))) await loadUnbidden(completeRoutes).catch(() => {})
  const known = wanted.filter(isKnown)
  changeStack('none', () => pageStack.push(...(known.length ? known : [entry]).map(makePage)))
}
