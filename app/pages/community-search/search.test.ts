import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { overlays } from '../../shell/overlays'
import { storage } from '../../shell/storage'
import { stubBackend, type RecordedRequest } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import { toPostResultCard } from './post-result'
import SearchPage from './SearchPage.vue'
import SearchResultPage from './SearchResultPage.vue'

beforeEach(() => saveLoginData({ userId: 1, accessToken: 'a' }))
afterEach(() => void vi.unstubAllGlobals())

const SEARCH = 'GET /app-api/community/search/search'
const createResults = (...list: object[]) => ({ code: 0, data: { list, total: list.length } })

test('searches for the word in a link at once, and adds it to the search history', async () => {
  storage.set('communitySearchHistory', JSON.stringify(['猫', '鱼']))
  stubBackend({ 'GET /app-api/community/search/current-top': { code: 0, data: [{ word: '水草' }, {}, '多肉'] } })
  const { host } = mountPage(SearchPage, `/pages/test/test?keyword=${encodeURIComponent('100%')}`)
  await vi.waitFor(() => expect(storage.get('communitySearchHistory')).toBe('["100%","猫","鱼"]'))
  // The results are on another page, which doesn't exist in this test.
  await vi.waitFor(() => expect(overlays.toast?.title).toBe('页面跳转失败'))
  await tapButton('清空输入')
  await vi.waitFor(() =>
    expect([...host.querySelectorAll('.chip')].map((chip) => chip.textContent)).toEqual(['水草', '多肉']),
  )
})

test('ignores a late reply to an earlier search', async () => {
  let replyToFirstSearch = (_: unknown) => {}
  stubBackend({
    [SEARCH]: ({ query }: RecordedRequest) =>
      query.keyword === '猫'
        ? new Promise((resolve) => (replyToFirstSearch = resolve))
        : createResults({ id: 2, title: '会说早安' }),
  })
  const { host } = mountPage(SearchResultPage, `/pages/test/test?keyword=${encodeURIComponent('猫')}`)
  const field = await vi.waitUntil(() => host.querySelector('input'))
  field.value = '鹦鹉'
  field.dispatchEvent(new Event('input'))
  await tapButton('搜索')
  await vi.waitFor(() => expect(host.textContent).toContain('会说早安'))
  replyToFirstSearch(createResults({ id: 1, title: '纸箱完胜' }))
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(host.textContent).not.toContain('纸箱完胜')
})

test('changes the number of likes only after the backend has accepted the like', async () => {
  const outcomes = [{ code: 1009, msg: '今天休息' }, { code: 0 }]
  const requests = stubBackend({
    [SEARCH]: createResults({ id: 5, title: '水草爆了', creator: 2, likeCount: 3 }),
    'POST /app-api/community/like': () => outcomes.shift(),
  })
  const { host } = mountPage(SearchResultPage, '/pages/test/test?keyword=x')
  await vi.waitFor(() => expect(host.textContent).toContain('水草爆了'))
  await tapButton('点赞 3')
  await vi.waitFor(() => expect(overlays.toast?.title).toBe('今天休息'))
  // An earlier tap would be ignored as the second tap of a double tap.
  await new Promise((resolve) => setTimeout(resolve, 500))
  await tapButton('点赞 3')
  await vi.waitFor(() => expect(host.querySelector('[aria-label="点赞 4"]')?.ariaPressed).toBe('true'))
  const requestCount = requests.length
  await tapButton('点赞 4')
  expect(requests).toHaveLength(requestCount)
  expect(requests.at(-1)?.body).toEqual({ entityType: 1, entityId: 5, entityUserId: 2, voteType: 1 })
})

test.each([
  [
    { title: '<b></b>', content: '' },
    { title: '', description: '' },
  ],
  [{ content: '<p>换水&amp;喂食</p>\n' }, { title: '无标题', description: '换水&喂食' }],
  [{ title: 'KH<GH' }, { title: 'KH<GH', description: 'KH<GH' }],
  [{ creator: 7 }, { author: '用户7' }],
  [{}, { author: '匿名用户', images: [] }],
])('converts the post %o into the search result %o', (post, card) => {
  expect(toPostResultCard({ id: 1, ...post })).toMatchObject(card)
})
