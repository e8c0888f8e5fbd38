import { expect, test } from 'vitest'
import { findTarget, findPostedTitle } from './frame'

test.each([
  [
    'https://example.com/a?b=1',
    { address: 'https://example.com/a?b=1', sandbox: expect.stringContaining('same-origin'), isForeign: true },
  ],
  [
    '/agreement-view.html',
    {
      address: `${location.origin}/agreement-view.html`,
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
])('%s', (url, target) => expect(findTarget(url)).toEqual(target))

test('only a message about a title sets one, and the last one counts', () => {
  const title = (text: unknown) => ({ __type: 'title', title: text })
  expect(findPostedTitle([title('一'), { title: '二' }, title('三'), title(''), null])).toBe('三')
  expect(findPostedTitle('标题')).toBe('')
})
