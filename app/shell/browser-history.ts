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

const getEntry = (): HistoryEntry => (history.state as HistoryEntry | null) ?? { position: -1, pages: [] }

/** Callbacks for moves in the history that the app has started. The browser reports later that each is done. */
const pendingMoves: (() => void)[] = []
/** Runs changes of the history one after the other, because moves take time. */
let queue: Promise<unknown> = Promise.resolve()

/** Milliseconds to wait for a move in the history. A browser that is just loading a page may ignore the move. */
const MOVE_TIMEOUT_MS = 1000

/**
 * Moves by a number of history entries. Pages in iframes add entries of their own. Browsers with the Navigation API
 * skip them.
 */
function moveByEntries(distance: number): void {
  const navigation = 'navigation' in window ? window.navigation : null
  const target = navigation?.entries()[navigation.currentEntry!.index + distance]
  if (!target) return history.go(distance)
  const { committed, finished } = navigation!.traverseTo(target.key)
  // Ignores errors of an interrupted move, because `moveToPosition` tries again.
  for (const step of [committed, finished]) step?.catch(() => {})
}

async function moveToPosition(position: number): Promise<void> {
  for (let tries = 0; tries < 2 && getEntry().position !== position; tries++) {
    await new Promise<void>((resolve) => {
      function stopWaitingForMove() {
        if (pendingMoves.includes(resolve)) pendingMoves.splice(pendingMoves.indexOf(resolve), 1)
        resolve()
      }
      pendingMoves.push(resolve)
      moveByEntries(position - getEntry().position)
      setTimeout(stopWaitingForMove, MOVE_TIMEOUT_MS)
    })
  }
}

function writeEntry(method: 'pushState' | 'replaceState', pages: string[]): void {
  history[method]({ position: pages.length - 1, pages } satisfies HistoryEntry, '', pages.at(-1))
}

function enqueueHistoryChange(change: () => void | Promise<void>): void {
  queue = queue.then(change)
}

/**
 * Changes the browser history so that it has one entry for each open page. `pages` are the addresses of the open pages.
 * This works from any current entry, even from the extra entry below all pages.
 */
export function syncEntries(pages: string[]): void {
  const top = pages.length - 1
  enqueueHistoryChange(async () => {
    if (getEntry().position > top) await moveToPosition(top)
    // Stores the new addresses in the current entry. That is a higher one than wanted if the move has failed, because
    // browsers keep only about 50 entries and may have removed the wanted one.
    if (getEntry().position >= top) writeEntry('replaceState', pages)
    while (getEntry().position < top) writeEntry('pushState', pages.slice(0, getEntry().position + 2))
  })
}

/** Moves the history back to the visible page, after the user pressed "back" or "forward" and the page stays open. */
export function restoreHistoryPosition(position: number): void {
  enqueueHistoryChange(() => moveToPosition(position))
}

/** Minimises the app when all earlier changes of the history are done. */
export const enqueueMinimizeApp = (): void => enqueueHistoryChange(minimizeApp)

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
    else handlers.onBackOrForward(getEntry().position)
  }
  const { pages } = getEntry()
  if (pages.length) return pages
  history.replaceState(getEntry(), '')
  if (navigator.vendor.startsWith('Apple')) enqueueHistoryChange(waitForFirstTap)
  return [location.pathname + location.search]
}
