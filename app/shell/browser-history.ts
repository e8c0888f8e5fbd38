import { leaveApp } from './frame'

/**
 * Keeps the browser's history in step with the page stack: one entry for each open page, so that the address bar
 * shows the page in front and the browser's back button is the phone's back key. One more entry lies below them, the
 * doorstep: "back" from the last page arrives there, and the page can still keep the user from leaving the app.
 */
interface Entry {
  /** Place in the stack; -1 is the doorstep. */
  position: number
  /** Addresses of all open pages up to this one, so that a reload finds them again. */
  pages: string[]
}

const entry = (): Entry => (history.state as Entry | null) ?? { position: -1, pages: [] }

/** Moves that we asked for ourselves; the browser reports each later. */
const ownMoves: (() => void)[] = []
/** Changes wait for the moves before them. */
let queue: Promise<unknown> = Promise.resolve()

/** How long the browser may take for a move before it counts as lost: a page that was about to load swallows it. */
const LOST_AFTER = 1000

/** A page in a frame leaves steps of its own among the entries; browsers that can jump to an entry pass them by. */
function go(distance: number): void {
  const navigation = 'navigation' in window ? window.navigation : null
  const target = navigation?.entries()[navigation.currentEntry!.index + distance]
  if (!target) return history.go(distance)
  const { committed, finished } = navigation!.traverseTo(target.key)
  // One that was overtaken is tried again.
  for (const step of [committed, finished]) step?.catch(() => {})
}

async function moveTo(position: number): Promise<void> {
  for (let tries = 0; tries < 2 && entry().position !== position; tries++) {
    await new Promise<void>((resolve) => {
      ownMoves.push(resolve)
      go(position - entry().position)
      setTimeout(() => {
        if (ownMoves.includes(resolve)) ownMoves.splice(ownMoves.indexOf(resolve), 1)
        resolve()
      }, LOST_AFTER)
    })
  }
}

function write(how: 'pushState' | 'replaceState', pages: string[]): void {
  history[how]({ position: pages.length - 1, pages } satisfies Entry, '', pages.at(-1))
}

function inTurn(change: () => void | Promise<void>): void {
  queue = queue.then(change)
}

/** Makes the history that of these open pages, wherever it stands: after a "back" out of the app on the doorstep. */
export function follow(pages: string[]): void {
  const top = pages.length - 1
  inTurn(async () => {
    if (entry().position > top) await moveTo(top)
    // A browser keeps some fifty entries: of a deep stack the lowest ones may be gone.
    if (entry().position >= top) write('replaceState', pages)
    while (entry().position < top) write('pushState', pages.slice(0, entry().position + 2))
  })
}

/** The user moved, but the page at `position` stays in front. */
export function restore(position: number): void {
  inTurn(() => moveTo(position))
}

/** Leaves the app for wherever the browser was before. */
export const leave = (): void => inTurn(leaveApp)

/**
 * Safari's "back" passes by all entries that were made before the user touched the page: it would leave the app, with
 * whatever sheet is open there. So none is made before.
 */
const firstTap = () =>
  new Promise<void>((done) => addEventListener('click', () => done(), { capture: true, once: true }))

/** Answers the addresses of the pages to open: those from before a reload, else the one in the address bar. */
export function start(user: { moved: (position: number) => void }): string[] {
  window.onpopstate = () => {
    const own = ownMoves.shift()
    if (own) own()
    else user.moved(entry().position)
  }
  const { pages } = entry()
  if (pages.length) return pages
  history.replaceState(entry(), '')
  if (navigator.vendor.startsWith('Apple')) inTurn(firstTap)
  return [location.pathname + location.search]
}
