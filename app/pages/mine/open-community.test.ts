import { afterEach, expect, test, vi } from 'vitest'
import { startRouter, topPage } from '../../shell/page-stack'
import { stubBackend } from '../../testing/backend'
import { blankPage } from '../../testing/mount'
import { openCommunity } from './open-community'

afterEach(() => vi.unstubAllGlobals())

const DOOR = 'pagesE/community/search'
const POSTS = 'pagesE/community/search-result'

test.each([
  ['shows posts at once', '', POSTS],
  ['leaves alone who has begun to type', 'input', DOOR],
  ['leaves alone who has touched something', 'pointerdown', DOOR],
])('the community %s', async (_, sign, expected) => {
  history.replaceState(null, '', '/')
  const pages = ['mine', DOOR, POSTS].map((path) => ({ path, title: '', loadComponent: blankPage }))
  await startRouter(pages, { entry: '/mine' })
  let answer = (_reply: object) => {}
  const calls = stubBackend({
    'GET /app-api/community/search/current-top': () => new Promise((resolve) => (answer = resolve)),
  })
  const opened = openCommunity(`/${DOOR}`)
  await vi.waitFor(() => expect(calls).toHaveLength(1))
  if (sign) document.body.dispatchEvent(new Event(sign, { bubbles: true }))
  answer({ code: 0, data: ['晒太阳'] })
  await opened
  expect(topPage()!.route).toBe(expected)
})
