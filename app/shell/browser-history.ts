/**
 * Keeps the browser's history in step with the page stack: one entry for each open page, so that the address bar
 * shows the page in front and the browser's back button is the phone's back key. One more lies below them, the
 * doorstep: without it nobody could ask a lone page before the app is left.
 */
interface Entry {
  /** Place in the stack; -1 is the doorstep. */
  position: number
  /** Addresses of all open pages up to this one, so that a reload finds them again. */
  pages: string[]
}

/** Moves that we asked for ourselves; the browser reports each later. */
const ownMoves: (() => void)[] = []
/** Changes wait for the moves before them. */
let queue: Promise<unknown> = Promise.resolve()

const write = (how: 'pushState' | 'replaceState', pages: string[]): void =>
  history[how]({ position: pages.length - 1, pages } satisfies Entry, '', pages.at(-1))

const move = (delta: number): Promise<void> =>
  new Promise((resolve) => {
    ownMoves.push(resolve)
    history.go(delta)
  })

function inTurn(change: () => void | Promise<void>): void {
  queue = queue.then(change)
}

export const push = (pages: string[]): void => inTurn(() => write('pushState', pages))
export const replace = (pages: string[]): void => inTurn(() => write('replaceState', pages))

/** The stack shrank from `before` pages to one that ends at `position`. */
export function backTo(position: number, before: number, pages: string[]): void {
  inTurn(async () => {
    if (before - 1 > position) await move(position - (before - 1))
    write('replaceState', pages)
  })
}

/** The user went back, but the page stays. */
export function restore(position: number): void {
  inTurn(async () => {
    const at = (history.state as Entry | null)?.position ?? -1
    if (at !== position) await move(position - at)
  })
}

/** Leaves the app for wherever the browser was before. */
export const leave = (): void => inTurn(() => history.back())

/** Answers the addresses of the pages to open: those from before a reload, else the one in the address bar. */
export function start(user: { moved: (position: number) => void }): string[] {
  window.onpopstate = ({ state }) => {
    const own = ownMoves.shift()
    if (own) own()
    else user.moved((state as Entry | null)?.position ?? -1)
  }
  const address = location.pathname + location.search
  const { pages } = (history.state as Entry | null) ?? {}
  if (pages?.length && pages.at(-1) === address) return pages
  history.replaceState({ position: -1, pages: [] } satisfies Entry, '')
  history.pushState(null, '')
  return [address]
}
