import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { formatCount, formatPublicationTime } from './labels'
import { getPictureUrls } from './post-pictures'
import { toArticleHtml } from './rich-content'

const A = '/static/cat/1.png'
const B = 'https://example.com/b.jpg'
const list = JSON.stringify([
  { type: 'image', url: A },
  { type: 'video', url: B },
  { type: 'image', url: '/a.png' },
])

test.each([
  [undefined, []],
  [list, [A]],
  [list.replaceAll('"', '&quot;'), [A]],
  [`${A} , ${B}`, [A, B]],
  [B, [B]],
  ['5', []],
  ['[null]', []],
  ['no address at all', []],
])('finds in the media text %s the pictures %o', (media, pictures) => expect(getPictureUrls(media)).toEqual(pictures))

test.each([
  ['&lt;p&gt;第一段&lt;/p&gt;', '<p>第一段</p>'],
  ['<p>KH<GH 时加盐</p>', '<p>KH&lt;GH 时加盐</p>'],
  ['KH<GH，先别加盐', 'KH&lt;GH，先别加盐'],
  ['<p>写作 &lt;b&gt;</p>', '<p>写作 &lt;b&gt;</p>'],
  ['第一行\n第二行', '第一行<br/>第二行'],
  ['<ul>\n  <li>一\n二</li>\n</ul>\n<p>完</p>', '<ul><li>一<br/>二</li></ul><p>完</p>'],
  ['', ''],
])('converts the article %s into the HTML %s', (content, html) => expect(toArticleHtml(content)).toBe(html))

test.each([
  [0, ''],
  [999, '999'],
  [1000, '1k'],
  [1500, '1.5k'],
  [9999, '10k'],
  [12_000, '1.2w'],
  [99_999, '10w'],
])('formats the count %i as "%s"', (count, label) => expect(formatCount(count)).toBe(label))

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const now = new Date(2024, 2, 12, 12).getTime()
beforeEach(() => void vi.useFakeTimers({ now }))
afterEach(() => void vi.useRealTimers())

test.each([
  ['post', null, '刚刚'],
  ['article', null, ''],
  ['post', now + MINUTE, '刚刚'],
  ['post', now - 60 * MINUTE, '1小时前'],
  ['post', now - 7 * DAY, '3-5'],
  ['article', now - 7 * DAY, '2024-3-5'],
  ['question', now - 7 * DAY, '2024-03-05'],
  ['search', now - 29 * DAY, '29天前'],
  ['search', now - 30 * DAY, '2024-02-11'],
  ['search', '昨天下午', '昨天下午'],
] as const)('formats the time of a %s, %s, as "%s"', (kind, time, label) =>
  expect(formatPublicationTime(time, kind)).toBe(label),
)
