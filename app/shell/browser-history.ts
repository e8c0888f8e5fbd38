import { minimizeApp } from './app-window'

/**
 * An entry of the browser history. The history has one entry for each open page, so that the address bar shows the
 * visible page and the browser's back button works as the phone's back key. Below them is an extra entry without a
 * page. "Back" from the last page leads there first, so that the page can still stop the user from leaving the app.
 */
interface HistoryEntry {
  /** Index in the page stack, or -1 for the extra entry below all pages. */
  position: number
  /** Addresses of all open pages up to this one. After a reload they are opened again. */
  pages: string[]
}

const getCurrentHistoryEntry = (): HistoryEntry => (history.state as HistoryEntry | null) ?? { position: -1, pages: [] }

/** Callbacks for moves in the history that the app has started. The browser reports later that each is done. */
const pendingMoves: (() => void)[] = []
/** Runs changes of the history one after the other, because moves take time. */
let queue: Promise<unknown> = Promise.resolve()

/** Milliseconds to wait for a move in the history. A browser that is just loading a page may ignore the move. */
const MOVE_TIMEOUT_MS = 1000

/**
 * Goes forward in the browser history by `distance` entries, or back if the number is negative. Pages in iframes add
 * entries of their own, which are not counted in browsers with the Navigation API.
 */
function moveByHistoryEntries(distance: number): void {
  const navigation = 'navigation' in window ? window.navigation : null
  const target = navigation?.entries()[navigation.currentEntry!.index + distance]
  if (!target) return history.go(distance)
  const { committed, finished } = navigation!.traverseTo(target.key)
  // Ignores errors of an interrupted move, because `moveToHistoryPosition` tries again.
  for (const step of [committed, finished]) step?.catch(() => {})
}

async function moveToHistoryPosition(position: number): Promise<void> {
  for (let tries = 0; tries < 2 && getCurrentHistoryEntry().position !== position; tries++) {
    await new Promise<void>((resolve) => {
      function stopWaitingForHistoryMove() {
        if (pendingMoves.includes(resolve)) pendingMoves.splice(pendingMoves.indexOf(resolve), 1)
        resolve()
      }
      pendingMoves.push(resolve)
      moveByHistoryEntries(position - getCurrentHistoryEntry().position)
      setTimeout(stopWaitingForHistoryMove, MOVE_TIMEOUT_MS)
    })
  }
}

function writeHistoryEntry(method: 'pushState' | 'replaceState', pageUrls: string[]): void {
  history[method]({ position: pageUrls.length - 1, pages: pageUrls } satisfies HistoryEntry, '', pageUrls.at(-1))
}

function enqueueHistoryChange(change: () => void | Promise<void>): void {
  queue = queue.then(change)
}

/**
 * Changes the browser history so that it has one entry for each open page. `pageUrls` are the addresses of the open
 * pages. This works from any current entry, even from the extra entry below all pages.
 */
export function syncHistoryWithPages(pageUrls: string[]): void {
  const top = pageUrls.length - 1
  async function updateHistoryEntries() {
    if (getCurrentHistoryEntry().position > top) await moveToHistoryPosition(top)
    // Stores the new addresses in the current entry, even if the move has failed. It fails when the browser has removed
    // the wanted entry, because browsers keep only about 50.
    if (getCurrentHistoryEntry().position >= top) writeHistoryEntry('replaceState', pageUrls)
    while (getCurrentHistoryEntry().position < top)
      writeHistoryEntry('pushState', pageUrls.slice(0, getCurrentHistoryEntry().position + 2))
  }
  enqueueHistoryChange(updateHistoryEntries)
}

/** Moves the history back to the visible page, after the user pressed "back" or "forward" and the page stays open. */
export function restoreHistoryPosition(position: number): void {
  enqueueHistoryChange(() => moveToHistoryPosition(position))
}

/** Minimises the app when all earlier changes of the history are done. */
export const minimizeAppAfterHistoryChanges = (): void => enqueueHistoryChange(minimizeApp)

/**
 * Resolves after the first tap. In Safari, "back" skips all history entries that were added before the user's first
 * tap, and would leave the app. So entries are only added after that tap.
 */
const waitForFirstTap = () =>
  new Promise<void>((resolve) => addEventListener('click', () => resolve(), { capture: true, once: true }))

/**
 * Starts to watch the browser history. Returns the addresses of the pages to open: after a reload the pages that were
 * open before, otherwise the page in the address bar. `onBackOrForward` runs when the user goes back or forward.
 */
export function watchBrowserHistory(handlers: { onBackOrForward: (position: number) => void }): string[] {
  window.onpopstate = () => {
    const finishMove = pendingMoves.shift()
    if (finishMove) finishMove()
    else handlers.onBackOrForward(getCurrentHistoryEntry().position)
  }
  const { pages } = getCurrentHistoryEntry()
  if (pages.length) return pages
  history.replaceState(getCurrentHistoryEntry(), '')
  if (navigator.vendor.startsWith('Apple')) enqueueHistoryChange(waitForFirstTap)
  return [location.pathname + location.search]
}
