import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { storage } from '../../shell/storage'
import { stubBackend, type RecordedRequest } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import FansPage from './FansPage.vue'
import FollowingPage from './FollowingPage.vue'
import UserProfilePage from './UserProfilePage.vue'
import VisitorProfilePage from './VisitorProfilePage.vue'

beforeEach(() => saveLoginData({ userId: 1, accessToken: 'a' }))
afterEach(() => void vi.unstubAllGlobals())

const ok = (data: unknown) => ({ code: 0, data })
const REFUSED = { code: 1009, msg: '今天休息' }
const COMMUNITY = '/app-api/community'
const NO_POSTS = { [`POST ${COMMUNITY}/post/list`]: ok({ list: [], total: 0 }) }

/** Creates a backend reply with `count` people. The last one is called Lamp. */
const replyWithPeople = (count: number) => {
  const all = Array.from({ length: count }, (_, index) => ({
    id: index + 10,
    username: index === count - 1 ? 'Lamp' : `用户${index}`,
    description: '',
    hasFollowed: true,
  }))
  return ({ query }: RecordedRequest) => {
    const [current, limit] = [Number(query.current), Number(query.limit)]
    return ok(all.slice((current - 1) * limit, current * limit))
  }
}

test('also finds followers who have not been loaded yet', async () => {
  stubBackend({ [`GET ${COMMUNITY}/followers/1`]: replyWithPeople(34) })
  const { host } = mountPage(FansPage)
  await vi.waitFor(() => expect(host.textContent).toContain('用户0'))
  await tapButton('搜索')
  const field = host.querySelector('input')!
  field.value = ' lamp '
  field.dispatchEvent(new Event('input'))
  await vi.waitFor(() => expect(host.querySelectorAll('.row')).toHaveLength(1))
  expect(host.textContent).toContain('共 34 个粉丝')
  expect(host.textContent).not.toContain('未找到')
})

test('removes an unfollowed person from the list only after the backend has accepted it', async () => {
  const outcomes = [REFUSED, ok(true)]
  const requests = stubBackend({
    [`GET ${COMMUNITY}/followees/1`]: replyWithPeople(2),
    [`POST ${COMMUNITY}/unfollow`]: () => outcomes.shift(),
  })
  const { host } = mountPage(FollowingPage)
  await vi.waitFor(() => expect(host.textContent).toContain('共关注了 2 个用户'))
  await tapButton('取消关注')
  await tapButton('确定')
  await vi.waitFor(() => expect(document.body.textContent).toContain('今天休息'))
  expect(host.textContent).toContain('共关注了 2 个用户')
  await tapButton('确定')
  await vi.waitFor(() => expect(host.textContent).toContain('共关注了 1 个用户'))
  expect(requests.findLast(({ method }) => method === 'POST')?.body).toEqual({ entityType: 3, entityId: 11 })
})

test('lists the followers of another user if the query contains their id', async () => {
  const requests = stubBackend({ [`GET ${COMMUNITY}/followers/7`]: replyWithPeople(1) })
  const { host } = mountPage(FansPage, '/pages/test/test?userId=7')
  await vi.waitFor(() => expect(host.textContent).toContain('Lamp'))
  expect(host.querySelector('h1')!.textContent).toBe('TA的粉丝')
  expect(requests.map(({ path }) => path)).toEqual([`${COMMUNITY}/followers/7`])
})

test('follows a user only once after a double tap, and adds one to the number of followers', async () => {
  const requests = stubBackend({
    'GET /app-api/member/user/getbasic': ok({ id: 7, nickname: '阿树', fansCount: 4 }),
    [`GET ${COMMUNITY}/follow`]: ok(0),
    [`POST ${COMMUNITY}/follow`]: ok(true),
    ...NO_POSTS,
  })
  const { host } = mountPage(VisitorProfilePage, '/pages/test/test?userId=7')
  await vi.waitFor(() => expect(host.textContent).toContain('4粉丝'))
  await tapButton('关注')
  host.querySelector<HTMLElement>('.follow')!.click()
  await vi.waitFor(() => expect(host.textContent).toContain('5粉丝'))
  expect(host.querySelector('.follow')!.textContent).toContain('已关注')
  const sent = requests.filter(({ method, path }) => method === 'POST' && path === `${COMMUNITY}/follow`)
  expect(sent.map(({ body }) => body)).toEqual([{ targetUserId: '7', follow: true }])
})

test.each([
  [1, '小林'],
  [2, '用户昵称'],
])('shows a stored profile without a network, but only to its own user (user %i: %s)', async (userId, name) => {
  storage.set('userInfo', { userId, nickname: '小林', bio: '晒太阳' })
  stubBackend({ 'GET /app-api/member/user/get': new Error('offline'), ...NO_POSTS })
  const { host } = mountPage(UserProfilePage)
  await vi.waitFor(() => expect(host.querySelector('h1')?.textContent).toBe(name))
})

test.each([
  [190, 1],
  [210, 2],
])('after pulling the profile down by %i px, it has been requested %i times', async (travel, count) => {
  const requests = stubBackend({ 'GET /app-api/member/user/get': ok({ id: 1, nickname: '小林' }), ...NO_POSTS })
  const { host } = mountPage(UserProfilePage)
  await vi.waitFor(() => expect(host.textContent).toContain('小林'))
  const profile = host.querySelector('.profile')!
  const touch = (kind: string, pageY: number) => {
    const touches = kind === 'touchend' ? [] : [new Touch({ identifier: 1, target: profile, pageY })]
    profile.dispatchEvent(new TouchEvent(kind, { touches, bubbles: true }))
  }
  touch('touchstart', 100)
  touch('touchmove', 100 + travel)
  touch('touchend', 0)
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(requests.filter(({ path }) => path.endsWith('/user/get'))).toHaveLength(count)
})
