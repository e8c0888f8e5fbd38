import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getUserInfo, saveLoginData } from '../../services/session'
import { hideToast, findVisibleLoadingMask } from '../../shell/overlays'
import { storage } from '../../shell/storage'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import PointsCenterPage from './PointsCenterPage.vue'

const SUMMARY = 'GET /app-api/member/sign-in/record/get-summary'
const CREATE = 'POST /app-api/member/sign-in/record/create'
const createSummary = (todaySignIn: boolean, continuousDay = 6) => ({
  code: 0,
  data: { todaySignIn, continuousDay, totalDay: 42 },
})

beforeEach(() => {
  hideToast()
  const userInfo = { id: 1, nickname: '小林', avatar: '', mobile: '', point: 100 }
  saveLoginData({ userId: 1, accessToken: 'a', userInfo })
})
afterEach(() => void vi.unstubAllGlobals())

function open(replies: Record<string, unknown>) {
  const calls = stubBackend(replies)
  const { host } = mountPage(PointsCenterPage)
  const waitForTexts = (...texts: string[]) =>
    vi.waitFor(() => texts.forEach((text) => expect(document.body.textContent).toContain(text)))
  return { host, calls, waitForTexts }
}

test('after the daily check-in, shows the points that the backend gives and the new number of days', async () => {
  let hasCheckedIn = false
  const { waitForTexts } = open({
    [SUMMARY]: () => createSummary(hasCheckedIn, hasCheckedIn ? 7 : 6),
    [CREATE]: () => {
      hasCheckedIn = true
      return { code: 0, data: { point: 30 } }
    },
  })
  await waitForTexts('我的积分100', '已连续签到 6 天·累计签到 42 天')
  await tapButton('立即签到')
  await waitForTexts('恭喜你获得 30 积分！已连续签到 7 天', '我的积分130', '今日已签到')
  expect(getUserInfo()).toMatchObject({ nickname: '小林', point: 130 })
})

test('ignores a balance that was requested before the daily check-in', async () => {
  storage.remove('user_info')
  const createUserReply = (point: number) => ({ code: 0, data: { id: 1, point } })
  let sendFirstReply = (_: unknown) => {}
  const replies = [new Promise((resolve) => (sendFirstReply = resolve)), createUserReply(130)]
  const { waitForTexts } = open({
    [SUMMARY]: createSummary(false),
    [CREATE]: { code: 0, data: { point: 30 } },
    'GET /app-api/member/user/get': () => replies.shift(),
  })
  await waitForTexts('已连续签到 6 天')
  await tapButton('立即签到')
  await waitForTexts('我的积分130')
  sendFirstReply(createUserReply(100))
  await new Promise(requestAnimationFrame)
  await waitForTexts('我的积分130')
})

test('if the reply to a check-in is lost, finds out at the next attempt that it was successful', async () => {
  let hasCheckedIn = false
  const { waitForTexts } = open({
    [SUMMARY]: () => (hasCheckedIn ? createSummary(true) : new TypeError('dead')),
    [CREATE]: () => {
      if (hasCheckedIn) return { code: 1004, msg: '今天已经签到过了' }
      hasCheckedIn = true
      return new TypeError('dead')
    },
    'GET /app-api/member/user/get': { code: 0, data: { id: 1, point: 110 } },
  })
  await waitForTexts('我的积分100')
  await tapButton('立即签到')
  await waitForTexts('今日已签到', '我的积分110')
})

test.each([
  { who: 'this user today', record: {}, text: '今日已签到已连续签到 5 天·累计签到 9 天' },
  { who: 'this user earlier', record: { lastSignInDate: 'Sun Dec 20 2020' }, text: '立即签到已连续签到 5 天' },
  { who: 'somebody else', record: { userId: 2 }, text: '立即签到连续签到 - 天' },
])('without a network connection, uses the data that was stored by $who', async ({ record, text }) => {
  const today = new Date().toDateString()
  const stored = { userId: 1, lastSignInDate: today, consecutiveDays: 5, totalDay: 9, todaySignIn: true }
  storage.set('sign_in_data', { ...stored, ...record })
  storage.remove('user_info')
  const { waitForTexts } = open({
    [SUMMARY]: new TypeError('dead'),
    'GET /app-api/member/user/get': new TypeError('dead'),
  })
  await waitForTexts(text, '我的积分-')
  expect(findVisibleLoadingMask()).toBeUndefined()
})
