import { expect, test, vi } from 'vitest'
import { follow, start } from './browser-history'

const stands = (path: string) => vi.waitFor(() => expect(location.pathname).toBe(path), 4000)

test('in Safari the first tap makes the entries: "back" would pass by earlier ones', async () => {
  vi.spyOn(navigator, 'vendor', 'get').mockReturnValue('Apple Computer, Inc.')
  const moved = vi.fn()
  const made = vi.spyOn(history, 'pushState')
  start({ moved })
  follow(['/home'])
  follow(['/home', '/next'])
  await new Promise((done) => setTimeout(done, 50))
  expect(made).not.toHaveBeenCalled()
  document.body.click()
  await stands('/next')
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
