import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getUserInfo, saveLoginData } from '../../services/session'
import { hideToast, findVisibleLoading } from '../../shell/overlays'
import { storage } from '../../shell/storage'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import PointsCenterPage from './PointsCenterPage.vue'

const SUMMARY = 'GET /app-api/member/sign-in/record/get-summary'
const CREATE = 'POST /app-api/member/sign-in/record/create'
const days = (todaySignIn: boolean, continuousDay = 6) => ({
  code: 0,
  data: { todaySignIn, continuousDay, totalDay: 42 },
})

beforeEach(() => {
  hideToast()
  const userInfo = { id: 1, nickname: '小林', avatar: '', mobile: '', point: 100 }
  saveLoginData({ userId: 1, accessToken: 'a', userInfo })
})
afterEach(() => void vi.unstubAllGlobals())

function open(answers: Record<string, unknown>) {
  const calls = stubBackend(answers)
  const { host } = mountPage(PointsCenterPage)
  const sees = (...texts: string[]) =>
    vi.waitFor(() => texts.forEach((text) => expect(document.body.textContent).toContain(text)))
  return { host, calls, sees }
}

test('signing in brings the points that the backend gives, and the new days', async () => {
  let isSigned = false
  const { sees } = open({
    [SUMMARY]: () => days(isSigned, isSigned ? 7 : 6),
    [CREATE]: () => {
      isSigned = true
      return { code: 0, data: { point: 30 } }
    },
  })
  await sees('我的积分100', '已连续签到 6 天·累计签到 42 天')
  await tapButton('立即签到')
  await sees('恭喜你获得 30 积分！已连续签到 7 天', '我的积分130', '今日已签到')
  expect(getUserInfo()).toMatchObject({ nickname: '小林', point: 130 })
})

test('a balance asked for before the sign-in does not take its points away', async () => {
  storage.remove('user_info')
  const balance = (point: number) => ({ code: 0, data: { id: 1, point } })
  let answerFirst = (_: unknown) => {}
  const answers = [new Promise((resolve) => (answerFirst = resolve)), balance(130)]
  const { sees } = open({
    [SUMMARY]: days(false),
    [CREATE]: { code: 0, data: { point: 30 } },
    'GET /app-api/member/user/get': () => answers.shift(),
  })
  await sees('已连续签到 6 天')
  await tapButton('立即签到')
  await sees('我的积分130')
  answerFirst(balance(100))
  await new Promise(requestAnimationFrame)
  await sees('我的积分130')
})

test('when the answer was lost, the next try finds out that it had worked', async () => {
  let isSigned = false
  const { sees } = open({
    [SUMMARY]: () => (isSigned ? days(true) : new TypeError('dead')),
    [CREATE]: () => {
      if (isSigned) return { code: 1004, msg: '今天已经签到过了' }
      isSigned = true
      return new TypeError('dead')
    },
    'GET /app-api/member/user/get': { code: 0, data: { id: 1, point: 110 } },
  })
  await sees('我的积分100')
  await tapButton('立即签到')
  await sees('今日已签到', '我的积分110')
})

test.each([
  { who: 'this user today', record: {}, text: '今日已签到已连续签到 5 天·累计签到 9 天' },
  { who: 'this user earlier', record: { lastSignInDate: 'Sun Dec 20 2020' }, text: '立即签到已连续签到 5 天' },
  { who: 'somebody else', record: { userId: 2 }, text: '立即签到连续签到 - 天' },
])('without network the page knows what was stored by $who', async ({ record, text }) => {
  const today = new Date().toDateString()
  const stored = { userId: 1, lastSignInDate: today, consecutiveDays: 5, totalDay: 9, todaySignIn: true }
  storage.set('sign_in_data', { ...stored, ...record })
  storage.remove('user_info')
  const { sees } = open({ [SUMMARY]: new TypeError('dead'), 'GET /app-api/member/user/get': new TypeError('dead') })
  await sees(text, '我的积分-')
  expect(findVisibleLoading()).toBeUndefined()
})
