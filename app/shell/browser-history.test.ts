import { expect, test, vi } from 'vitest'
import { follow, start } from './browser-history'

test('the way home from deeper than a browser remembers', async () => {
  const stands = (path: string) => vi.waitFor(() => expect(location.pathname).toBe(path), 4000)
  start({ moved: () => {} })
  follow(Array.from({ length: 60 }, (_, number) => `/page${number}`))
  await stands('/page59')
  follow(['/home'])
  await stands('/home')
  follow(['/home', '/next'])
  await stands('/next')
})
