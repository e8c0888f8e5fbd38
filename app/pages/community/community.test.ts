import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import { saveLoginData } from '../../services/session'
import { hideToast, overlays } from '../../shell/overlays'
import { simulatedPhone } from '../../shell/simulated-phone'
import { stubBackend, type RecordedRequest } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import ActivityPage from './activity/ActivityPage.vue'
import ArticlePage from './ArticlePage.vue'
import PostPage from './PostPage.vue'
import QuestionPage from './question/QuestionPage.vue'

beforeEach(() => saveLoginData({ userId: 1, accessToken: 'a' }))
afterEach(() => void vi.unstubAllGlobals())

const ok = (data: unknown) => ({ code: 0, data })
const REFUSED = { code: 1009, msg: '今天休息' }
const COMMUNITY = '/app-api/community'

const comment = { id: 7, commentUserId: 2, commentUserName: '青苔', commentContent: '什么草？', childCommentCount: 7 }
const replies = Array.from({ length: 7 }, (_, index) => ({ id: 70 + index, commentContent: `第${index + 1}句` }))
const pageOf = (list: unknown[]) => ok({ list, total: list.length })

function open(page: Component, overrides: Record<string, unknown> = {}) {
  const requests = stubBackend({
    [`GET ${COMMUNITY}/post/detail/5`]: ok({
      post: { id: 5, title: '水草爆了', creator: 2, commentCount: 8 },
      user: { id: 2, username: '阿树' },
      likeCount: 3,
      followStatus: 0,
    }),
    [`GET ${COMMUNITY}/favourite/status`]: ok(0),
    [`GET ${COMMUNITY}/favourite/count`]: ok(4),
    [`GET ${COMMUNITY}/comment/listTopLevelByPost`]: pageOf([comment]),
    [`GET ${COMMUNITY}/comment/listSubByTopLevel`]: ({ query }: RecordedRequest) => {
      const [no, size] = [Number(query.pageNo), Number(query.pageSize)]
      return ok({ list: replies.slice((no - 1) * size, no * size), total: 7 })
    },
    ...overrides,
  })
  const { host } = mountPage(page, '/pages/test/test?id=5')
  const shows = (text: string) => vi.waitFor(() => expect(host.textContent).toContain(text))
  const sent = (path: string) =>
    requests.filter((request) => request.method === 'POST' && request.path === `${COMMUNITY}/${path}`)
  return { host, requests, shows, sent }
}

async function type(text: string) {
  const field = await vi.waitUntil(() => document.querySelector('textarea'))
  field.value = text
  field.dispatchEvent(new Event('input'))
}

test('loads a post of an unknown type once, and shows its text with a hint to update the app', async () => {
  const content = '<p>去看水草展吗？</p>'
  const { requests, shows } = open(PostPage, {
    [`GET ${COMMUNITY}/post/detail/5`]: ok({ post: { id: 5, type: 9, title: '投票', content } }),
  })
  await shows('投票去看水草展吗？这篇内容用到了新功能')
  await shows('什么草？')
  expect(requests.filter(({ path }) => path.endsWith('/post/detail/5'))).toHaveLength(1)
})

test('removes the favourite mark again if the backend rejects it', async () => {
  const { host, shows } = open(PostPage, { [`POST ${COMMUNITY}/favourite/toggle`]: REFUSED })
  await shows('水草爆了')
  await tapButton('收藏 4')
  const star = () => host.querySelector('.favourite')!
  expect([star().ariaPressed, star().textContent]).toEqual(['true', '5'])
  await vi.waitFor(() => expect([star().ariaPressed, star().textContent]).toEqual(['false', '4']))
  expect(overlays.toast?.title).toBe('今天休息')
})

test('does not undo a favourite or a like that the user has already added on another phone', async () => {
  const hearts = [ok({ likedStatus: 0 }), ok({ likedStatus: 1 })]
  let star = 0
  const { host, shows, sent } = open(PostPage, {
    [`GET ${COMMUNITY}/favourite/status`]: () => ok(star),
    [`POST ${COMMUNITY}/like`]: () => hearts.shift(),
  })
  await shows('什么草？')
  star = 1
  await tapButton('收藏 4')
  await vi.waitFor(() => expect(overlays.toast?.title).toBe('收藏成功'))
  expect(sent('favourite/toggle')).toHaveLength(0)

  host.querySelector<HTMLElement>('.comment .like')!.click()
  await vi.waitFor(() => expect(host.querySelector('.comment .like')!.ariaPressed).toBe('true'))
  expect(hearts).toHaveLength(0)
})

test('keeps a comment after closing the field and after an error, until it has been sent', async () => {
  const outcomes = [REFUSED, ok(99)]
  const { shows, sent } = open(PostPage, { [`POST ${COMMUNITY}/comment/add`]: () => outcomes.shift() })
  await shows('什么草？')
  await tapButton('说点什么...')
  await type('红蝴蝶')
  document.querySelector('.modal-layer')!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  await vi.waitFor(() => expect(document.querySelector('textarea')).toBeNull())

  // The text of a comment does not appear in a reply.
  await tapButton('回复 青苔')
  await vi.waitFor(() => expect(document.querySelector('textarea')!.value).toBe(''))
  document.querySelector('.modal-layer')!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  await vi.waitFor(() => expect(document.querySelector('textarea')).toBeNull())

  await tapButton('说点什么...')
  await vi.waitFor(() => expect(document.querySelector('textarea')!.value).toBe('红蝴蝶'))
  await tapButton('发送')
  await vi.waitFor(() => expect(overlays.toast?.title).toBe('今天休息'))
  await new Promise((resolve) => setTimeout(resolve, 500))
  await vi.waitFor(() => tapButton('发送'))
  await vi.waitFor(() => expect(document.querySelector('textarea')).toBeNull())
  expect(sent('comment/add').map(({ body }) => body)).toEqual(
    Array(2).fill({ type: 1, postId: '5', content: '红蝴蝶' }),
  )
})

test('does not complain about an empty comment after a double tap on "发送" (send)', async () => {
  const { shows } = open(ArticlePage, { [`POST ${COMMUNITY}/comment/add`]: ok(99) })
  await shows('什么草？')
  await type('红蝴蝶')
  await tapButton('发送')
  await vi.waitFor(() => expect(overlays.toast?.title).toBe('评论成功'))
  await vi.waitFor(() => tapButton('发送'))
  expect(overlays.toast?.title).toBe('评论成功')
})

test.each([
  ['a post, which loads them step by step', PostPage, ['展开 4 条回复', '展开 1 条回复']],
  ['an article, which loads them all at once', ArticlePage, ['加载更多回复 (4)', '加载更多回复 (1)']],
])('shows three replies, then three more with each tap: %s', async (_, page, links) => {
  const { host, shows } = open(page)
  const countReplies = () => host.querySelectorAll('.reply').length
  for (const [index, link] of links.entries()) {
    await shows(link)
    expect(countReplies()).toBe(3 * (index + 1))
    await tapButton(link)
  }
  await vi.waitFor(() => expect(countReplies()).toBe(7))
})

test('shows a reply that has moved to an earlier page because another one was deleted', async () => {
  let remainingReplies = replies.slice(0, 5)
  const { host, shows } = open(PostPage, {
    [`GET ${COMMUNITY}/comment/listTopLevelByPost`]: pageOf([{ ...comment, childCommentCount: 5 }]),
    [`GET ${COMMUNITY}/comment/listSubByTopLevel`]: ({ query }: RecordedRequest) => {
      const [no, size] = [Number(query.pageNo), Number(query.pageSize)]
      return ok({ list: remainingReplies.slice((no - 1) * size, no * size), total: remainingReplies.length })
    },
  })
  await shows('展开 2 条回复')
  remainingReplies = remainingReplies.slice(1)
  await tapButton('展开 2 条回复')
  await shows('第5句')
  await shows('第4句')
  expect(host.textContent).not.toContain('展开')
})

test('shows a sample, which cannot be liked, only until the question has been loaded once', async () => {
  const question = vi
    .fn()
    .mockReturnValueOnce(REFUSED)
    .mockReturnValueOnce(ok({ id: 5, title: '病了吗？' }))
  question.mockReturnValue(REFUSED)
  const { host, shows, sent } = open(QuestionPage, {
    [`GET ${COMMUNITY}/question/detail/5`]: question,
    [`POST ${COMMUNITY}/question/5/answers`]: pageOf([]),
  })
  await shows('躲在床底下')
  expect(overlays.toast?.title).toBe('加载失败，显示演示数据')
  await tapButton('点赞 23')
  expect(sent('like')).toHaveLength(0)

  await tapButton('今天休息 刷新重试')
  await shows('病了吗？')
  simulatedPhone.hideApp()
  simulatedPhone.showApp()
  await shows('今天休息')
  expect(host.textContent).toContain('病了吗？')
})

const HOUR = 3_600_000
test.each([
  ['立即报名', { maxParticipants: 9 }, null],
  ['已满员', { maxParticipants: 8 }, '活动已满员'],
  ['已满员', {}, '活动已满员'],
  ['已报名', { maxParticipants: 8, hasRegistered: true }, null],
  ['已结束', { maxParticipants: 9, endTime: Date.now() - HOUR }, '活动已结束'],
  ['已取消', { maxParticipants: 9, status: 4, hasRegistered: true }, '活动已取消'],
])('shows the button "%s" for an activity with %o', async (button, activity, toastText) => {
  const { shows, sent } = open(ActivityPage, {
    [`GET ${COMMUNITY}/activity/get`]: ok({ id: 5, title: '换盆', currentParticipants: 8, status: 1, ...activity }),
  })
  await shows('换盆')
  hideToast()
  await tapButton(button)
  expect(overlays.toast?.title ?? null).toBe(toastText)
  expect(sent('activity/register')).toHaveLength(0)
})
