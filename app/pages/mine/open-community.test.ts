import { afterEach, expect, test, vi } from 'vitest'
import { startRouter, topPage } from '../../shell/page-stack'
import { stubBackend } from '../../testing/backend'
import { loadBlankPage } from '../../testing/mount'
import { openCommunitySearch } from './open-community'

afterEach(() => vi.unstubAllGlobals())

const SEARCH_PAGE = 'pagesE/community/search'
const POSTS_PAGE = 'pagesE/community/search-result'

test.each([
  ['the posts for a popular search word', '', POSTS_PAGE],
  ['only the search page if the user has started to type', 'input', SEARCH_PAGE],
  ['only the search page if the user has touched the screen', 'pointerdown', SEARCH_PAGE],
])('opens %s', async (_, eventName, expectedPage) => {
  history.replaceState(null, '', '/')
  const pages = ['mine', SEARCH_PAGE, POSTS_PAGE].map((path) => ({ path, title: '', loadComponent: loadBlankPage }))
  await startRouter(pages, { entry: '/mine' })
  let sendReply = (_reply: object) => {}
  const calls = stubBackend({
    'GET /app-api/community/search/current-top': () => new Promise((resolve) => (sendReply = resolve)),
  })
  const opened = openCommunitySearch(`/${SEARCH_PAGE}`)
  await vi.waitFor(() => expect(calls).toHaveLength(1))
  if (eventName) document.body.dispatchEvent(new Event(eventName, { bubbles: true }))
  sendReply({ code: 0, data: ['晒太阳'] })
  await opened
  expect(topPage()!.route).toBe(expectedPage)
})
