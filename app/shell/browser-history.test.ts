/*
 * Runs the history changes against the browser's real history. They are queued and finish later,
 * so the tests poll the address instead of reading it right after a call.
 */
import { expect, test, vi } from 'vitest'
import { syncHistoryWithPages, watchBrowserHistory } from './browser-history'

/**
 * A move that fails twice takes 1000 ms per try, which 4000 ms outlasts.
 */
const waitForPath = (path: string) => vi.waitFor(() => expect(location.pathname).toBe(path), 4000)

test('adds no history entries in Safari before the first tap, because "back" would skip them', async () => {
  vi.spyOn(navigator, 'vendor', 'get').mockReturnValue('Apple Computer, Inc.')
  const onMove = vi.fn()
  const pushState = vi.spyOn(history, 'pushState')
  watchBrowserHistory({ onBackOrForward: onMove })
  syncHistoryWithPages(['/home'])
  syncHistoryWithPages(['/home', '/next'])
  await new Promise((done) => setTimeout(done, 50))
  expect(pushState).not.toHaveBeenCalled()
  document.body.click()
  await waitForPath('/next')
  history.back()
  await vi.waitFor(() => expect(onMove.mock.calls).toEqual([[0]]))
})

test('returns to the first page from a stack that is deeper than the browser history', async () => {
  watchBrowserHistory({ onBackOrForward: () => {} })
  syncHistoryWithPages(Array.from({ length: 60 }, (_, number) => `/page${number}`))
  await waitForPath('/page59')
  // Going from position 59 to 0 needs an entry that the browser has dropped, so the current entry
  // is rewritten as position 0 instead.
  syncHistoryWithPages(['/home'])
  await waitForPath('/home')
  syncHistoryWithPages(['/home', '/next'])
  await waitForPath('/next')
})
