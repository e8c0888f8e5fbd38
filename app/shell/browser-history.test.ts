import { expect, test, vi } from 'vitest'
import { follow, start } from './browser-history'

const stands = (path: string) => vi.waitFor(() => expect(location.pathname).toBe(path), 4000)

test('in Safari the first tap makes the entries anew, which the user does not notice', async () => {
  vi.spyOn(navigator, 'vendor', 'get').mockReturnValue('Apple Computer, Inc.')
  const moved = vi.fn()
  start({ moved })
  follow(['/home', '/next'])
  await stands('/next')
  const made = vi.spyOn(history, 'pushState')
  document.body.click()
  await vi.waitFor(() => expect(made.mock.calls.map(([, , path]) => path)).toEqual(['/home', '/next']))
  expect([location.pathname, moved.mock.calls]).toEqual(['/next', []])
  history.back()
  await vi.waitFor(() => expect(moved.mock.calls).toEqual([[0]]))
})

test('the way home from deeper than a browser remembers', async () => {
  start({ moved: () => {} })
  follow(Array.from({ length: 60 }, (_, number) => `/page${number}`))
  await stands('/page59')
  follow(['/home'])
  await stands('/home')
  follow(['/home', '/next'])
  await stands('/next')
})
