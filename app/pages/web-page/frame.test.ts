import { expect, test } from 'vitest'
import { findLinkTarget, findPostedTitle } from './frame'

test.each([
  [
    'https://example.com/a?b=1',
    { url: 'https://example.com/a?b=1', sandbox: expect.stringContaining('same-origin'), isForeign: true },
  ],
  [
    '/agreement-view.html',
    {
      url: `${location.origin}/agreement-view.html`,
      sandbox: expect.not.stringContaining('same-origin'),
      isForeign: false,
    },
  ],
  ['/pagesD/space/my-space/my-space?a=1', { page: '/pagesD/space/my-space/my-space?a=1' }],
  [location.origin, { page: '/pages/index/index' }],
  ['javascript:alert(1)', null],
  ['data:text/html,x', null],
  ['https://', null],
  ['%E4%BD', null],
  ['', null],
])('finds out how to open "%s"', (url, target) => expect(findLinkTarget(url)).toEqual(target))

test('returns the last title and ignores other messages', () => {
  const createTitleMessage = (text: unknown) => ({ __type: 'title', title: text })
  expect(
    findPostedTitle([
      createTitleMessage('一'),
      { title: '二' },
      createTitleMessage('三'),
      createTitleMessage(''),
      null,
    ]),
  ).toBe('三')
  expect(findPostedTitle('标题')).toBe('')
})
